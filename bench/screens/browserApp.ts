import type { Page } from '@playwright/test'
import { createServer, type SandboxServer } from '../../sandbox/server'
import { logIn, reachLauncher } from '../../tests/steps'
import { buildAside } from '../../tools/build'
import { servedFolders } from '../../tools/servedFolders'
import { type Slowly, withSlowProfile } from '../measuring/slow'

const FIRST_SYNCHRONISATION = 1_200_000

/** A hospital of so many patients, which serves a new build of the app. */
export async function builtServer(patients: number, configurationIn?: (folder: string) => string) {
  const built = await buildAside(process.env.ZANVIK_BUILT)
  return createServer({ patients, configuration: configurationIn?.(built), ...servedFolders(built) })
}

/** Sets a new browser app up as the doctor, and does the work in the page behind this tile of the launcher. */
export async function withBrowserApp(
  server: SandboxServer,
  tile: 'Clinical' | 'Registration',
  work: (page: Page, slowly: Slowly) => Promise<void>,
): Promise<void> {
  const address = await server.listen()
  await withSlowProfile(async (profile, slowly) => {
    const page = await profile.newPage()
    await page.goto(address)
    await logIn(page, 'doctor', 'Doctor123')
    await page.getByText('Data Sync Complete').waitFor({ timeout: FIRST_SYNCHRONISATION })
    await reachLauncher(page)
    await page.getByRole('link', { name: tile }).click()
    await page.locator('#patientIdentifier, #registrationNumber').waitFor()
    await work(page, slowly)
  })
  await server.close()
}
