/*
 * Plays the first minutes of a new tablet: a host with a port is refused, a plain one is stored
 * and leads on to the set-up. The built page is also opened straight from disk, where it must
 * raise no page error. The last test counts requests for the script engine up to the login.
 */
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { builtFolder } from './buildFirst'
import { expect, test } from './sandbox'
import { enterHost } from './steps'

test('a new tablet asks for the hospital, refuses what is no host, and goes on to set itself up', async ({
  page,
  sandbox,
}) => {
  await page.goto(sandbox.tablet)
  const host = page.getByLabel('Hostname / IP Address')
  await host.fill('clinic.example:8080')
  await host.press('Enter')
  await expect(page.getByText('Invalid IP address or hostname')).toBeVisible()
  await host.fill('clinic.example')
  // Playwright dismisses a dialog that has no listener, so the one that accepts must be in place
  // before the click that may bring the question up.
  page.once('dialog', dialog => dialog.accept())
  await page.getByRole('button', { name: 'Enter' }).click()
  await expect(page).toHaveURL(/offline\/index\.html#/)
  expect(await page.evaluate(() => localStorage.getItem('host'))).toBe('clinic.example')
})

test('the packaged first screen opens from a file', async ({ page }) => {
  const failures: Error[] = []
  page.on('pageerror', failure => failures.push(failure))
  await page.goto(pathToFileURL(resolve(builtFolder(), 'device/index.html')).href)
  await page.getByLabel('Hostname / IP Address').fill('my_server')
  await page.getByRole('button', { name: 'Enter' }).click()
  await expect(page.getByText('Invalid IP address or hostname')).toBeVisible()
  expect(failures).toEqual([])
})

test('the login stands without the script engine, which is loaded when a script is to run', async ({
  page,
  sandbox,
}) => {
  const engine: string[] = []
  page.on('request', request => request.url().includes('scriptEngine') && engine.push(request.url()))
  await page.goto(sandbox.tablet)
  await enterHost(page)
  await expect(page.getByLabel('User name')).toBeVisible()
  expect(engine).toEqual([])
})
