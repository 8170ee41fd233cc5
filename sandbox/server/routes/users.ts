import { providerOf, userOf } from '../hospital/accounts'
import type { Hospital } from '../hospital/hospital'
import { listed, type Routes } from '../http/answers'
import { V1 } from '../http/paths'

export const userRoutes = ({ accounts }: Hospital): Routes => ({
  [`GET ${V1}/user`]: request => {
    const name = request.req.query('username')?.toLowerCase()
    return listed(request, accounts.filter(person => !name || person.username === name).map(userOf))
  },
  [`POST ${V1}/user/:uuid`]: async request => {
    const person = accounts.find(({ uuid }) => uuid === request.req.param('uuid'))
    if (!person) return undefined
    const { userProperties } = await request.req.json<{ userProperties?: Record<string, string> }>()
    Object.assign(person.userProperties, userProperties)
    return userOf(person)
  },
  [`GET ${V1}/provider`]: request => {
    const { user, q = '' } = request.req.query()
    const found = accounts.filter(({ uuid, name, username }) =>
      user ? uuid === user : `${username} ${name}`.toLowerCase().includes(q.toLowerCase()),
    )
    return listed(request, found.map(providerOf))
  },
})
