import type { ContentfulStatusCode } from 'hono/utils/http-status'

/** A request turned down, in the form in which the server words its failures. */
export class Refusal extends Error {
  constructor(
    readonly status: ContentfulStatusCode,
    message: string,
  ) {
    super(message)
  }

  /** Only an administrator can have the details told. */
  get body() {
    return { error: { message: this.message, code: '', detail: '' } }
  }
}
