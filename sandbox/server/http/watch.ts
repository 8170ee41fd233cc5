/*
 * Writes each request that passes into the journal and applies the fault, if one is due for its
 * method and path. A fault strikes either before the handlers run, so that they never see the
 * request, or after them, so that their work is done although the caller is told of a failure. In
 * both cases the same function waits, cuts the connection or builds the failing answer.
 */
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import type { MiddlewareHandler } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import type { Fault, Faults } from '../control/faults'
import type { Journal, Received } from '../control/journal'
import type { Environment, Request } from './answers'

const later = (milliseconds: number) => new Promise(done => setTimeout(done, milliseconds))

/** Ends the connection under the request; without a connection the answer is that of a network failure. */
function cut(request: Request): Response {
  const { incoming } = (request.env ?? {}) as { incoming?: { socket: { destroy(): void } } }
  if (!incoming) return Response.error()
  incoming.socket.destroy()
  return RESPONSE_ALREADY_SENT
}

/**
 * Waits out the delay first and then the promise. Undefined means that the fault only held the
 * request up, and the normal answer stands.
 */
async function suffer(request: Request, fault: Fault): Promise<Response | undefined> {
  if (fault.delay) await later(fault.delay)
  await fault.until
  if (fault.cut) return cut(request)
  if (!fault.status) return undefined
  const body = fault.body ?? { error: { message: `Refused with ${fault.status}`, detail: '' } }
  const text = typeof body === 'string' ? body : JSON.stringify(body)
  // A Response with status 204 or 304 must have a null body, or its constructor throws.
  const empty = fault.status === 204 || fault.status === 304
  return new Response(empty ? null : text, {
    status: fault.status,
    headers: { 'Content-Type': 'application/json', ...fault.headers },
  })
}

async function note(request: Request, journal: Journal): Promise<Received> {
  const text = request.req.method === 'GET' ? '' : await request.req.text()
  return journal.add(request.req, text)
}

/** Keeps the journal, and brings the trouble that was ordered. */
export const watch =
  (journal: Journal, faults: Faults): MiddlewareHandler<Environment> =>
  async (request, next) => {
    const entry = await note(request, journal)
    const fault = faults.next(request.req.method, request.req.path)
    const refused = fault && !fault.afterStoring ? await suffer(request, fault) : undefined
    if (refused) return refused
    await next()
    entry.status = request.res.status as ContentfulStatusCode
    // Reads a clone, because a body can be read only once and the caller still needs it.
    if (request.req.method !== 'GET' && request.res.headers.get('Content-Type')?.includes('json'))
      entry.answer = await request.res.clone().json()
    const late = fault?.afterStoring ? await suffer(request, fault) : undefined
    if (late) request.res = late
  }
