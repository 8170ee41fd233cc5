/** The way to a patient, for the journeys through the clinical page. */
import type { Page } from '@playwright/test'
import { expect } from './expect'
import type { DevicePlatform } from './platforms'
import type { Sandbox } from './sandbox'
import { logIn, reachLauncher } from './steps'

const PASSWORDS = { nurse: 'Nurse123', doctor: 'Doctor123' }

interface Login {
  readonly user?: keyof typeof PASSWORDS
  readonly place?: string
}

export const expectPatientList = (page: Page) => expect(page.locator('#patientIdentifier')).toBeVisible()

/** From a new device, or from the online client's login, to the list of patients. */
export async function reachPatientList(
  page: Page,
  sandbox: Sandbox,
  platform: DevicePlatform | 'online',
  { user = 'doctor', place }: Login = {},
) {
  await page.goto(platform === 'online' ? `${sandbox.address}/online/home/index.html` : platform.firstPage(sandbox))
  if (platform !== 'online') await platform.unpack(page)
  await logIn(page, user, PASSWORDS[user], place)
  if (platform !== 'online') {
    await reachLauncher(page)
    await page.getByRole('link', { name: 'Clinical' }).click()
  }
  // Waits as long as the page is told to: a measurement with many patients needs more than an expectation has.
  await page.locator('#patientIdentifier').waitFor()
}

export const expectPatient = (page: Page, nameOrNumber: string) =>
  expect(page.getByRole('banner').getByRole('heading', { level: 1 })).toContainText(nameOrNumber)

/** From the list of patients, or from a patient's screen, to the dashboard of the only one of this name or number. */
export async function openPatient(page: Page, nameOrNumber: string, typed = nameOrNumber) {
  if (await page.locator('#patients-link').isVisible()) await page.locator('#patients-link').click()
  await page.getByRole('button', { name: 'All patients' }).click()
  await page.locator('#patientIdentifier').fill(typed)
  await page.getByRole('button', { name: 'Search' }).click()
  await expectPatient(page, nameOrNumber)
}

/** One of the tabs behind the "+" of a dashboard or a visit. */
export async function openTab(page: Page, title: string) {
  await page.getByRole('button', { name: 'More tabs' }).click()
  await page.getByRole('button', { name: title, exact: true }).click()
}
