/** What people do again and again on their way through the app. */
import { expect, type Page } from '@playwright/test'
import type { SandboxServer } from '../sandbox/server'

export async function logIn(page: Page, username: string, password: string) {
  await page.getByLabel('User name').fill(username)
  await page.getByLabel('Password').fill(password)
  const location = page.getByRole('combobox', { name: 'Location' })
  if ((await location.inputValue()) !== 'OPD') {
    await location.fill('OPD')
    await page.getByRole('option', { name: 'OPD' }).click()
  }
  await page.getByRole('button', { name: 'Log in' }).click()
}

/** The first synchronisation ends with a word of its own. */
export async function reachLauncher(page: Page) {
  await page.getByRole('button', { name: 'OK' }).click({ timeout: 40_000 })
  await expect(page.getByRole('link', { name: 'Clinical' })).toBeVisible()
}

export async function logOut(page: Page) {
  await page.getByRole('button', { name: 'Account' }).click()
  await page.getByRole('button', { name: 'Log out' }).click()
  await expect(page).toHaveURL(/#\/login$/)
}

/** The app's own files still come; nothing else does. */
export const loseServer = ({ faults }: SandboxServer) =>
  ['/openmrs', '/event-log-service', '/zanvik_config'].map(path => faults.add({ request: `*${path}*`, cut: true }))
