/** What each page of each build weighs, and how soon it shows its first screen on a slow device that is set up. */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Page } from '@playwright/test'
import { pause } from '../../app/common/util/calls/pause'
import type { Platform } from '../../app/common/util/platform'
import { createServer, type SandboxServer } from '../../sandbox/server'
import { expectPatientList } from '../../tests/clinicalSteps'
import { PATIENCE } from '../../tests/expect'
import { enterHost, logIn, reachLauncher } from '../../tests/steps'
import { digestOf, WORKER } from '../../tools/appFiles'
import { buildAside } from '../../tools/build'
import { pageFolders } from '../../tools/buildSettings'
import { servedFolders } from '../../tools/servedFolders'
import { median, report } from '../measuring/figures'
import { sized } from '../measuring/size'
import { SETTLING, withUnwatchedBrowser } from '../measuring/unwatched'

const ROUNDS = sized(5, 1)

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

/** In the address of a page that is measured, and where it then tells the server of its first screen. */
const MEASURED = 'first-screen'

/**
 * Runs in the page, before anything else. Some pages only lead to the next one: they are kept from leaving before they
 * are painted.
 */
function tellFirstScreen(selector: string, measured: string): void {
  if (location.search !== `?${measured}`) return
  navigation.addEventListener('navigate', event => event.destination.sameDocument || event.preventDefault())
  new MutationObserver((_, observer) => {
    if (!document.querySelector(selector)) return
    observer.disconnect()
    requestAnimationFrame(() =>
      setTimeout(() => {
        const all = performance.now()
        const calls = performance.getEntriesByType('resource').filter(({ name }) => name.endsWith('/native'))
        const inShell = calls.reduce((sum, { duration }) => sum + duration, 0)
        navigator.sendBeacon(`/${measured}`, JSON.stringify({ all, inShell }))
      }),
    )
  }).observe(document, { childList: true, subtree: true })
}

function firstScreenOf(folder: string) {
  const first = FIRST_SCREENS[folder]
  if (!first) throw new Error(`The page "${folder}" needs an entry in FIRST_SCREENS`)
  return first
}

/** A new window opens with this, and then goes on to the page that is measured with nothing of the app in its memory. */
const BEFORE = 'before.html'
const GO_ON = `<script>setTimeout(() => location.replace(decodeURIComponent(location.search.slice(1))), ${SETTLING + 100})</script>`

function change(file: string, edit: (text: string) => string): string {
  const text = edit(readFileSync(file, 'utf8'))
  writeFileSync(file, text)
  return text
}

/** The browser app keeps only files that it knows the digests of. */
function makeTell(built: string, platform: Platform): void {
  const root = join(built, platform)
  writeFileSync(join(root, BEFORE), GO_ON)
  for (const folder of pageFolders(platform)) {
    const file = join(root, folder, 'index.html')
    const call = `(${tellFirstScreen})(${JSON.stringify(firstScreenOf(folder).shows)}, ${JSON.stringify(MEASURED)})`
    const digest = digestOf(readFileSync(file))
    const text = change(file, page => page.replace('<head>', () => `<head><script>${call}</script>`))
    if (platform === 'browser') change(join(root, WORKER), worker => worker.replace(digest, digestOf(text)))
  }
}

/** In milliseconds, from the request for the page until its first screen is painted. */
interface FirstScreen {
  readonly all: number
  /**
   * What of it the sandbox's shell has taken. That is another process, and the slowed browser hears each of its answers
   * only at its next turn; in a tablet the shell answers within the page's own process.
   */
  readonly inShell: number
}

async function firstScreenTold({ journal }: SandboxServer): Promise<FirstScreen> {
  const patience = AbortSignal.timeout(PATIENCE)
  for (;;) {
    const [told] = journal.sentTo(MEASURED)
    if (told) return told.body as FirstScreen
    patience.throwIfAborted()
    await pause(10)
  }
}

const measure = ({ platform, path, setUp }: Build, built: string, server: SandboxServer, origin: string) =>
  withUnwatchedBrowser(async ({ drive, open }) => {
    if (setUp) await drive(page => page.goto(origin + path).then(() => setUp(page)))
    const folders = pageFolders(platform)
    for (const folder of sized(folders, folders.slice(-1))) {
      const file = join(folder, 'index.html')
      const times: FirstScreen[] = []
      while (times.length < ROUNDS) {
        server.journal.clear()
        const page = `${file}?${MEASURED}${firstScreenOf(folder).state}`
        times.push(await open(`${origin}${path}${BEFORE}?${encodeURIComponent(page)}`, () => firstScreenTold(server)))
      }
      const name = `${platform}/${folder || 'start'}`
      report(`${name} script`, compressed(scriptsOf(join(built, platform, file))), 'KB')
      const seconds = (part: keyof FirstScreen) => median(times.map(time => time[part])) / 1000
      report(`${name} first screen`, seconds('all'), 's')
      if (seconds('inShell')) report(`${name} first screen, in the sandbox's shell`, seconds('inShell'), 's')
    }
  })

export async function run(): Promise<void> {
  const built = await buildAside(process.env.ZANVIK_BUILT)
  for (const { platform } of BUILDS) makeTell(built, platform)
  const server = createServer({ patients: 20, ...servedFolders(built) })
  const origin = await server.listen()
  for (const build of BUILDS) await measure(build, built, server, origin)
  await server.close()
  // The browser app's store is no page: it runs beside them, in a worker.
  const assets = join(built, 'browser/assets')
  const store = readdirSync(assets).filter(name => /^(worker|sqlite3)-/.test(name))
  report('browser store worker, with SQLite', compressed(store.map(name => join(assets, name))), 'KB')
}
