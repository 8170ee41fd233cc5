/*
 * Lets a test steer the faults and read the journal over HTTP, through the same two objects that
 * the server is given. The middleware throws before the handler is reached, so a refused order
 * changes nothing.
 */
import { getConnInfo } from '@hono/node-server/conninfo'
import type { MiddlewareHandler } from 'hono'
import { type Environment, Refusal, type Routes } from '../http/answers'
import type { Fault, Faults } from './faults'
import type { Journal } from './journal'

const loopback = /^(127\.|::1$|::ffff:127\.)/

/** Only this machine gives orders. */
export const fromThisMachine: MiddlewareHandler<Environment> = async (request, next) => {
  const inProcess = !(request.env as { incoming?: unknown } | undefined)?.incoming
  // A request in process has no connection to ask about, so that is checked first. An unknown
  // address becomes empty text and is refused.
  if (!inProcess && !loopback.test(getConnInfo(request).remote.address ?? ''))
    throw new Refusal(403, 'Orders are taken from this machine only')
  await next()
}

/** Orders to the server for tests in another process. */
export const controlRoutes = (faults: Faults, journal: Journal): Routes => ({
  'POST /sandbox/faults': async request => {
    // The function that takes the fault back is dropped here, so over HTTP only the DELETE below
    // withdraws it.
    faults.add(await request.req.json<Fault>())
    return request.body(null, 204)
  },
  'DELETE /sandbox/faults': request => {
    faults.clear()
    return request.body(null, 204)
  },
  'GET /sandbox/requests': () => journal.requests,
  'GET /sandbox/records': () => journal.records,
  'DELETE /sandbox/requests': request => {
    journal.clear()
    return request.body(null, 204)
  },
})
