/*
 * Publishes the password policy and lets the signed-in user change their password under it.
 */
import type { Account } from '../hospital/accounts'
import { passwordPolicy } from '../hospital/properties'
import type { Routes } from '../http/answers'
import { core, V1 } from '../http/paths'

/**
 * The minimum length is read from the published policy, while the kinds of characters are fixed
 * here. With a minimum of 8, 'Abcdefg1' passes and 'abcdefg1' fails for want of a capital.
 */
const followsPolicy = (password: string, { username }: Account): boolean =>
  password.toLowerCase() !== username &&
  password.length >= Number(passwordPolicy['security.passwordMinimumLength']) &&
  [/[a-z]/, /[A-Z]/, /\d/, /\D/].every(rule => rule.test(password))

export const passwordRoutes = (): Routes => ({
  [`GET ${core}/globalProperty/passwordPolicyProperties`]: () => passwordPolicy,
  [`POST ${V1}/password`]: async request => {
    const { oldPassword, newPassword = '' } = await request.req.json<{ oldPassword?: string; newPassword?: string }>()
    const account = request.get('user')
    // The server gives no reason, whatever it is.
    if (oldPassword !== account.password || !followsPolicy(newPassword, account))
      return request.html('<!doctype html><h1>HTTP Status 500 – Internal Server Error</h1>', 500)
    // Reached only after both checks, so a refused change leaves the account as it was.
    account.password = newPassword
    return request.body(null, 200)
  },
})
