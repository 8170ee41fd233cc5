import type { Context, Hono } from 'hono'
import type { Account } from '../hospital/accounts'
import { Refusal } from './refusal'
import { represent } from './representation'

export { Refusal }

export type Environment = { Variables: { user: Account } }
export type Request = Context<Environment>

/** A handler answers a `Response`, or a value that is sent as JSON; undefined means that there is no such record. */
export type Routes = Readonly<Record<string, (request: Request) => unknown>>

/** A record that breaks a rule. What is wrong is told by field; without one it concerns the whole record. */
export class InvalidSubmission extends Refusal {
  constructor(
    private readonly reason: string,
    private readonly field?: string,
  ) {
    super(400, 'Invalid Submission')
  }

  override get body() {
    const reasons = [{ code: '', message: this.reason }]
    const told = this.field
      ? { globalErrors: [], fieldErrors: { [this.field]: reasons } }
      : { globalErrors: reasons, fieldErrors: {} }
    return { error: { ...super.body.error, ...told } }
  }
}

/** The columns of names, identifiers and attributes. */
export function withinLimit(text: unknown, field: string, limit = 50): void {
  if (typeof text === 'string' && text.length > limit)
    throw new InvalidSubmission(`Cannot be longer than ${limit} characters`, field)
}

const notFound = new Refusal(404, "Object with given uuid doesn't exist")

/** Adds a table of routes, each named by method and path. */
export function mount(app: Hono<Environment>, routes: Routes): void {
  for (const [name, handler] of Object.entries(routes)) {
    const [method = 'GET', path = '/'] = name.split(' ')
    app.on(method, path, async request => {
      const answer = await handler(request)
      if (answer instanceof Response) return answer
      if (answer === undefined) throw notFound
      return request.json(answer)
    })
  }
}

/** The record in the representation asked for with "v". */
export const represented = (request: Request, record: unknown): unknown => represent(record, request.req.query('v'))

const PAGE = 50

/** A list of records, as the server's searches answer it: so many at a time, with a link to the next ones. */
export function listed(request: Request, records: readonly unknown[]) {
  const start = Number(request.req.query('startIndex') ?? 0)
  const hasMore = records.length > start + PAGE
  const results = represented(request, records.slice(start, start + PAGE))
  return { results, ...(hasMore && { links: [{ rel: 'next' }] }) }
}
