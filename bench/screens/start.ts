/** A morning on a slow device that is set up: how soon the login can be used, and how soon after it the launcher. */
import type { BrowserContext, Page } from '@playwright/test'
import type { SandboxServer } from '../../sandbox/server'
import { enterHost, fillInLogin, logIn, reachLauncher } from '../../tests/steps'
import { median, report } from '../measuring/figures'
import { sized } from '../measuring/size'
import { type Slowly, withSlowProfile } from '../measuring/slow'
import { builtServer } from './browserApp'

const PATIENTS = sized(200, 20)
const MORNINGS = sized(5, 1)
const PLATFORMS = { tablet: '/android_asset/www/', 'browser app': '/' }
/** What stands in a screen once it can be used: the login has the location of the day before in it. */
const SCREENS = { login: 'input[role=combobox][value=OPD]', launcher: '.tile' }

/** Runs in every page, before anything else: names each of these elements on the console once it has been painted. */
function announce(selectors: readonly string[]): void {
  for (const selector of selectors) {
    const observer = new MutationObserver(() => {
      if (!document.querySelector(selector)) return
      observer.disconnect()
      requestAnimationFrame(() => setTimeout(() => console.debug(selector)))
    })
    observer.observe(document, { childList: true, subtree: true })
  }
}

async function secondsUntil(page: Page, selector: string, action: () => Promise<unknown>): Promise<number> {
  const begin = performance.now()
  await Promise.all([page.waitForEvent('console', message => message.text() === selector), action()])
  return (performance.now() - begin) / 1000
}

async function setUp(profile: BrowserContext, root: string): Promise<void> {
  const page = await profile.newPage()
  await page.goto(root)
  if (root.endsWith(PLATFORMS.tablet)) await enterHost(page)
  await logIn(page, 'nurse', 'Nurse123')
  await reachLauncher(page)
  await page.close()
}

/** In a new window, which has nothing of the app in its memory. */
async function morning(server: SandboxServer, profile: BrowserContext, slowly: Slowly, root: string) {
  const page = await profile.newPage()
  await page.addInitScript(announce, Object.values(SCREENS))
  server.hospital.sessions.clear()
  const login = await slowly(() =>
    secondsUntil(page, SCREENS.login, () => page.goto(`${root}home/index.html#/login`, { waitUntil: 'commit' })),
  )
  await fillInLogin(page, 'nurse', 'Nurse123')
  await page.getByRole('button', { name: 'Log in' }).focus()
  const launcher = await slowly(() => secondsUntil(page, SCREENS.launcher, () => page.keyboard.press('Enter')))
  if (server.hospital.sessions.size !== 1) throw new Error('The login did not reach the server')
  await page.close()
  return { login, launcher }
}

const measure = (server: SandboxServer, root: string) =>
  withSlowProfile(async (profile, slowly) => {
    await setUp(profile, root)
    const mornings = []
    while (mornings.length < MORNINGS) mornings.push(await morning(server, profile, slowly, root))
    return {
      login: median(mornings.map(({ login }) => login)),
      launcher: median(mornings.map(({ launcher }) => launcher)),
    }
  })

/** The first two lines are those of the slower platform. */
export async function run(): Promise<void> {
  const server = await builtServer(PATIENTS)
  const origin = await server.listen()
  const results = []
  for (const [name, path] of Object.entries(PLATFORMS))
    results.push({ name, ...(await measure(server, origin + path)) })
  await server.close()
  report('login screen', Math.max(...results.map(({ login }) => login)), 's')
  report('launcher', Math.max(...results.map(({ launcher }) => launcher)), 's')
  for (const { name, login, launcher } of results) {
    report(`login screen, ${name}`, login, 's')
    report(`launcher, ${name}`, launcher, 's')
  }
}
