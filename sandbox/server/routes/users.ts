/*
 * Serves accounts in three views, as users, providers and the privileges they hold, and lets user
 * properties be changed. The lists are worked out from the accounts on each request, so a changed
 * property shows in the next answer.
 */
import { accountNamed, privilegesOf, providerOf, userOf } from '../hospital/accounts'
import type { Hospital } from '../hospital/hospital'
import { uuidOf } from '../hospital/seed'
import { listed, Refusal, type Routes } from '../http/answers'
import { V1 } from '../http/paths'

const EDIT_USERS = 'Edit Users'

export const userRoutes = ({ accounts, habits }: Hospital): Routes => ({
  [`GET ${V1}/user`]: request => {
    const name = request.req.query('username')
    // An unknown user name gives an empty list, while no name gives everybody.
    const found = name ? [accountNamed(accounts, name)].filter(person => person !== undefined) : accounts
    return listed(request, found.map(userOf))
  },
  [`GET ${V1}/privilege`]: request =>
    listed(
      request,
      privilegesOf(accounts).map(name => ({ uuid: uuidOf('privilege', name), name })),
    ),
  [`POST ${V1}/user/:uuid`]: async request => {
    const person = accounts.find(({ uuid }) => uuid === request.req.param('uuid'))
    // Comes before the check of rights, so an unknown uuid gives the same result whoever asks.
    if (!person) return undefined
    // Relies on requireSession having stored the user for this request.
    if (!request.get('user').privileges.includes(EDIT_USERS))
      throw new Refusal(habits.refusesMissingRightWith, `Privileges required: ${EDIT_USERS}`)
    const { userProperties } = await request.req.json<{ userProperties?: Record<string, string> }>()
    // Merges into the stored account: sent keys are overwritten, others stay, and a body without
    // userProperties changes nothing.
    Object.assign(person.userProperties, userProperties)
    return userOf(person)
  },
  [`GET ${V1}/provider`]: request => {
    const { user, q = '' } = request.req.query()
    // A user uuid takes precedence over the search text. Without either, the empty text is
    // contained in every name and all accounts match.
    const found = accounts.filter(({ uuid, name, username }) =>
      user ? uuid === user : `${username} ${name}`.toLowerCase().includes(q.toLowerCase()),
    )
    return listed(request, found.map(providerOf))
  },
})
