import type { MiddlewareHandler } from 'hono'
import type { Habits } from '../hospital/habits'

/** The lists within a record. What a search answers is always a list. */
const LISTS = new Set([
  ...['observations', 'groupMembers', 'orders', 'drugOrders', 'zanvikDiagnoses', 'providers', 'additionalObs'],
  ...['addresses', 'identifiers', 'attributes'],
])

const withNullLists = (_: string, value: unknown) => {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return value
  const isEmptyList = ([name, member]: [string, unknown]) =>
    LISTS.has(name) && Array.isArray(member) && member.length === 0
  return Object.fromEntries(Object.entries(value).map(entry => (isEmptyList(entry) ? [entry[0], null] : entry)))
}

/** What a module in front makes of the answers of the standard parts. */
export const nullLists =
  ({ answersNullForEmptyLists }: Habits): MiddlewareHandler =>
  async (request, next) => {
    await next()
    const { res } = request
    if (!answersNullForEmptyLists || !res.headers.get('Content-Type')?.includes('json')) return
    const text = await res.text()
    // Settings are answered as bare text under the same type, whatever an administrator has typed.
    const isRecord = /^[[{]/.test(text) && !request.req.path.endsWith('/globalproperty')
    request.res = new Response(isRecord ? JSON.stringify(JSON.parse(text), withNullLists) : text, res)
  }
