import { test as base } from '@playwright/test'
import { createServer, type SandboxServer } from '../sandbox/server'
import { servedFolders } from '../tools/servedFolders'
import { builtFolder } from './buildFirst'

export interface Sandbox {
  readonly server: SandboxServer
  /** Address of the browser app's first page, without a final slash. */
  readonly address: string
  /** Address of the packaged first page on the tablet. */
  readonly tablet: string
}

/** Each test has a hospital of its own, with the built app in front of it. */
export const test = base.extend<{ sandbox: Sandbox; configuration: string | undefined; patients: number }>({
  /** The folder of another configuration than the sample. */
  configuration: [undefined, { option: true }],
  patients: [60, { option: true }],
  sandbox: async ({ configuration, patients }, use) => {
    const server = createServer({ patients, configuration, ...servedFolders(builtFolder()) })
    const address = await server.listen()
    await use({
      server,
      address,
      tablet: `${address.replace('localhost', 'tablet.localhost')}/android_asset/www/index.html`,
    })
    await server.close()
  },
})

export { expect } from '@playwright/test'
