/** What people do again and again on their way through the app. */
import type { Page } from '@playwright/test'
import type { SandboxServer } from '../sandbox/server'
import { expect } from './expect'

/** On a new tablet's first page. */
export async function enterHost(page: Page) {
  await page.getByLabel('Hostname / IP Address').fill('clinic.example')
  page.once('dialog', question => question.accept())
  await page.getByRole('button', { name: 'Enter' }).click()
}

export async function fillInLogin(page: Page, username: string, password: string, place = 'OPD') {
  await page.getByLabel('User name').fill(username)
  await page.getByLabel('Password').fill(password)
  const location = page.getByRole('combobox', { name: 'Location' })
  if ((await location.inputValue()) !== place) {
    await location.fill(place)
    await page.getByRole('option', { name: place }).click()
  }
}

export async function logIn(page: Page, username: string, password: string, place?: string) {
  await fillInLogin(page, username, password, place)
  await page.getByRole('button', { name: 'Log in' }).click()
}

export const expectLauncher = (page: Page) => expect(page.getByRole('link', { name: 'Clinical' })).toBeVisible()

/** The first synchronisation ends with a word of its own. */
export async function reachLauncher(page: Page) {
  await page
    .getByRole('dialog')
    .filter({ hasText: 'Data Sync Complete' })
    .getByRole('button', { name: 'OK' })
    .click({ timeout: 120_000 })
  await expectLauncher(page)
}

export async function expectStatus(page: Page, text: string | RegExp) {
  await expect(page.getByRole('status').filter({ hasText: 'Sync' })).toContainText(text)
}

/** Presses the launcher's button and sees how the run ends. */
export async function synchronise(page: Page, endsWith: string) {
  await page.getByRole('button', { name: 'Sync' }).click()
  await expectStatus(page, endsWith)
}

export async function changePassword(page: Page, old: string, next: string) {
  await page.getByLabel('Old password').fill(old)
  await page.getByPlaceholder('Enter a new password').fill(next)
  await page.getByLabel('New password again').fill(next)
  await page.getByRole('button', { name: 'Change password' }).click()
}

export async function logOut(page: Page) {
  await page.getByRole('button', { name: 'Account' }).click()
  await page.getByRole('button', { name: 'Log out' }).click()
  await expect(page).toHaveURL(/#\/login$/)
}

/** All but the app's own files. */
export const SERVER_PATHS = ['/openmrs', '/event-log-service', '/zanvik_config', '/offlineMetadata'].map(
  path => `*${path}*`,
)

/** The app's own files still come; nothing else does. */
export const loseServer = ({ faults }: SandboxServer) => SERVER_PATHS.map(request => faults.add({ request, cut: true }))
