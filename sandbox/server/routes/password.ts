import type { Account } from '../hospital/accounts'
import { passwordPolicy } from '../hospital/properties'
import { Refusal, type Routes } from '../http/answers'
import { core, V1 } from '../http/paths'

/** What a new password lacks, in the server's words. */
function objectionTo(password: string, { username }: Account): string | undefined {
  const checks: [isMet: boolean, objection: string][] = [
    [password.toLowerCase() !== username, 'Passwords cannot match your username'],
    [
      password.length >= Number(passwordPolicy['security.passwordMinimumLength']),
      'Password must be at least 8 characters long',
    ],
    [/[a-z]/.test(password) && /[A-Z]/.test(password), 'Password must have both upper and lower case'],
    [/\d/.test(password), 'Password must have at least one digit'],
    [/\D/.test(password), 'Password must have at least one non digit'],
  ]
  return checks.find(([isMet]) => !isMet)?.[1]
}

export const passwordRoutes = (): Routes => ({
  [`GET ${core}/globalProperty/passwordPolicyProperties`]: () => passwordPolicy,
  [`POST ${V1}/password`]: async request => {
    const { oldPassword, newPassword = '' } = await request.req.json<{ oldPassword?: string; newPassword?: string }>()
    const account = request.get('user')
    // The server gives no reason for this one.
    if (oldPassword !== account.password) return request.body(null, 400)
    const objection = objectionTo(newPassword, account)
    if (objection) throw new Refusal(400, objection)
    account.password = newPassword
    return request.body(null, 200)
  },
})
