/** What a clerk does at the registration desk. */
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { MergeService } from '../../app/common/appFramework/mergeService'
import { expect } from '../expect'
import type { DevicePlatform } from '../platforms'
import type { Sandbox } from '../sandbox'
import { logIn, reachLauncher } from '../steps'

/** A camera that shows a test picture, and asks nobody. */
export const CAMERA = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream']

/** A copy of the sample configuration with changes to the files of one app. Answers its folder. */
export function configurationWith(changes: Readonly<Record<string, object>>, app = 'registration'): string {
  const folder = mkdtempSync(join(tmpdir(), 'zanvik-configuration-'))
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
  cpSync('zanvik_config', folder, { recursive: true })
  for (const [name, change] of Object.entries(changes)) {
    const file = join(folder, 'openmrs/apps', app, name)
    writeFileSync(file, JSON.stringify(new MergeService().merge(JSON.parse(readFileSync(file, 'utf8')), change)))
  }
  return folder
}

export async function setUp(page: Page, sandbox: Sandbox, platform: DevicePlatform) {
  await page.goto(platform.firstPage(sandbox))
  await platform.unpack(page)
  await logIn(page, 'nurse', 'Nurse123')
  await reachLauncher(page)
}

export async function openRegistration(page: Page) {
  await page.getByRole('link', { name: 'Registration' }).click()
  await expect(page.getByLabel('Patient ID')).toBeFocused()
}

export async function openNewPatient(page: Page) {
  await page.getByRole('link', { name: 'New patient' }).click()
  await expect(page.locator('#givenNameLocal')).toBeFocused()
}

export async function fillInPatient(page: Page, givenName: string) {
  await page.locator('#givenName').fill(givenName)
  await page.getByLabel('Gender').selectOption('Female')
  await page.getByLabel('Years').fill('34')
  await page.locator('#cityVillage').fill('A hamlet')
  await page.getByLabel("Father's or husband's name").fill('Mohan')
}

export const save = (page: Page) => page.getByRole('button', { name: 'Save', exact: true }).click()

export const expectMessage = (page: Page, text: string) => expect(page.locator('.messages')).toContainText(text)

export async function search(page: Page, label: string, text: string) {
  for (const input of await page.locator('.search-forms input').all()) await input.clear()
  await page.getByLabel(label, { exact: true }).fill(text)
  await page.keyboard.press('Enter')
}

/** A scanner waits for nothing between its keys. */
export const scan = (page: Page, code: string) => Promise.all([...code, 'Enter'].map(key => page.keyboard.press(key)))

export async function print(page: Page, option: string) {
  const button = page.getByRole('button', { name: option, exact: true })
  if (!(await button.isVisible())) await page.getByRole('button', { name: 'More choices' }).click()
  await button.click()
}
