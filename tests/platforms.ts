import type { Page } from '@playwright/test'
import type { Sandbox } from './sandbox'
import { enterHost, loseServer } from './steps'

/** What differs, for a person, between the two ways of having the app on a device. */
export interface DevicePlatform {
  readonly name: string
  firstPage(sandbox: Sandbox): string
  /** What a new device asks on its first page. */
  unpack(page: Page): Promise<void>
  leaveHospital(sandbox: Sandbox): unknown
}

export const platforms: readonly DevicePlatform[] = [
  // The sandbox's server also stands in for the tablet's own files and its shell.
  {
    name: 'tablet',
    firstPage: ({ tablet }) => tablet,
    unpack: enterHost,
    leaveHospital: ({ server }) => loseServer(server),
  },
  {
    name: 'browser app',
    firstPage: ({ address }) => address,
    unpack: async () => {},
    leaveHospital: ({ server }) => server.close(),
  },
]
