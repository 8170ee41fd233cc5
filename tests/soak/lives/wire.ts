import type { SandboxServer } from '../../../sandbox/server'
import type { NearServer } from '../../../sandbox/server/adapter'

type Fetch = NearServer['app']['fetch']

/** The way to the server. A browser may send a post again by itself when its connection broke. */
export class Wire {
  repeatsPosts = false

  constructor(private readonly server: SandboxServer) {}

  readonly fetch: Fetch = async (request, connection) => {
    const { app } = this.server
    if (this.repeatsPosts && request.method === 'POST') await app.fetch(request.clone(), connection)
    return app.fetch(request, connection)
  }
}
