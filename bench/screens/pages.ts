/** What each page of each build weighs, and how soon it shows its first screen on a slow device that is set up. */
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { BrowserContext, Page } from '@playwright/test'
import type { Platform } from '../../app/common/util/platform'
import { createServer } from '../../sandbox/server'
import { expectPatientList } from '../../tests/clinicalSteps'
import { enterHost, logIn, reachLauncher } from '../../tests/steps'
import { buildAside } from '../../tools/build'
import { pageFolders } from '../../tools/buildSettings'
import { servedFolders } from '../../tools/servedFolders'
import { median, report } from '../measuring/figures'
import { type Slowly, withSlowProfile } from '../measuring/slow'

declare const firstScreen: Promise<number>

const ROUNDS = 5

interface Build {
  readonly platform: Platform
  /** Where the sandbox serves it. */
  readonly path: string
  readonly setUp?: (page: Page) => Promise<void>
}

async function firstLogin(page: Page): Promise<void> {
  await logIn(page, 'nurse', 'Nurse123')
  await reachLauncher(page)
}

async function onlineLogin(page: Page): Promise<void> {
  await page.goto(new URL('home/index.html', page.url()).href)
  await logIn(page, 'nurse', 'Nurse123')
  await expectPatientList(page)
}

const BUILDS: readonly Build[] = [
  { platform: 'device', path: '/android_asset/www/', setUp: page => enterHost(page).then(() => firstLogin(page)) },
  { platform: 'browser', path: '/', setUp: firstLogin },
  { platform: 'web', path: '/online/', setUp: onlineLogin },
]

/** By the page's folder: where it opens, and an element of its first screen. */
const FIRST_SCREENS: Readonly<Record<string, { readonly state: string; readonly shows: string }>> = {
  '': { state: '', shows: 'main' },
  offline: { state: '#/initScheduler', shows: '.busy-page' },
  home: { state: '#/login', shows: 'input[type=password]' },
  clinical: { state: '#/default/patient/search', shows: '#patientIdentifier' },
  registration: { state: '#/search', shows: '#registrationNumber' },
}

const compressed = (files: Iterable<string>) =>
  [...files].reduce((sum, file) => sum + gzipSync(readFileSync(file)).length, 0) / 1024

/** The scripts that a page names and those that they name in turn, whether they are loaded at once or when needed. */
function scriptsOf(file: string, found = new Set<string>()): Set<string> {
  for (const [, name = ''] of readFileSync(file, 'utf8').matchAll(
    /(?:src=|from|import|import\(|require\()["`]([\w./-]+\.js)["`]/g,
  )) {
    const script = join(dirname(file), name)
    if (!found.has(script)) scriptsOf(script, found.add(script))
  }
  return found
}

/**
 * Runs in the page, before anything else. Some pages only lead to the next one: they are kept from leaving before they
 * are painted.
 */
function watchFirstScreen(selector: string): void {
  navigation.addEventListener('navigate', event => event.destination.sameDocument || event.preventDefault())
  const painted = new Promise<number>(done => {
    const observer = new MutationObserver(() => {
      if (!document.querySelector(selector)) return
      observer.disconnect()
      requestAnimationFrame(() => setTimeout(() => done(performance.now())))
    })
    observer.observe(document, { childList: true, subtree: true })
  })
  Object.assign(window, { firstScreen: painted })
}

/**
 * From the request for the page until its first screen is painted, in a new window, which has nothing of the app in its
 * memory.
 */
async function secondsToOpen(profile: BrowserContext, slowly: Slowly, address: string, shows: string): Promise<number> {
  const page = await profile.newPage()
  await page.addInitScript(watchFirstScreen, shows)
  const milliseconds = await slowly(async () => {
    await page.goto(address, { waitUntil: 'commit' })
    return page.evaluate(() => firstScreen)
  })
  await page.close()
  return milliseconds / 1000
}

const measure = ({ platform, path, setUp }: Build, built: string, origin: string) =>
  withSlowProfile(async (profile, slowly) => {
    if (setUp) {
      const page = await profile.newPage()
      await page.goto(origin + path)
      await setUp(page)
      await page.close()
    }
    for (const folder of pageFolders(platform)) {
      const first = FIRST_SCREENS[folder]
      if (!first) throw new Error(`The page "${folder}" needs an entry in FIRST_SCREENS`)
      const file = join(folder, 'index.html')
      const times = []
      while (times.length < ROUNDS)
        times.push(await secondsToOpen(profile, slowly, origin + path + file + first.state, first.shows))
      const name = `${platform}/${folder || 'start'}`
      report(`${name} script`, compressed(scriptsOf(join(built, platform, file))), 'KB')
      report(`${name} first screen`, median(times), 's')
    }
  })

export async function run(): Promise<void> {
  const built = await buildAside()
  const server = createServer({ patients: 20, ...servedFolders(built) })
  const origin = await server.listen()
  for (const build of BUILDS) await measure(build, built, origin)
  await server.close()
  // The browser app's store is no page: it runs beside them, in a worker.
  const assets = join(built, 'browser/assets')
  const store = readdirSync(assets).filter(name => /^(worker|sqlite3)-/.test(name))
  report('browser store worker, with SQLite', compressed(store.map(name => join(assets, name))), 'KB')
}
