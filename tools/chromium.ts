/**
 * Where the browser for tests and measurements is: the variable CHROMIUM, else on the PATH, else where the test tool has
 * put its own.
 */
import { spawnSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import { chromium } from '@playwright/test'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome']

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

export function findChromium(): string | undefined {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  const folders = (process.env.PATH ?? '').split(delimiter)
  return [...folders.flatMap(folder => NAMES.map(name => join(folder, name))), chromium.executablePath()].find(
    isProgram,
  )
}

const succeeds = (command: string, options: readonly string[]) =>
  spawnSync(command, options, { stdio: 'inherit', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } })
    .status === 0

/** From the system's packages, where this process may install them. */
function installPackage(): boolean {
  if (process.platform !== 'linux') return false
  const [command = '', ...asRoot] = process.getuid?.() === 0 ? ['apt-get'] : ['sudo', '-n', 'apt-get']
  return (
    succeeds(command, [...asRoot, '-qq', 'update']) &&
    succeeds(command, [...asRoot, '-qq', 'install', '-y', 'chromium'])
  )
}

/** Brings the browser where it is missing, with the test tool's own installer if there is no package. */
export function ensureChromium(): void {
  if (findChromium()) return
  console.log('Installing Chromium …')
  if (installPackage() && findChromium()) return
  if (!succeeds(process.execPath, ['node_modules/@playwright/test/cli.js', 'install', 'chromium']))
    throw new Error('Chromium could not be installed. Install it, or name it in the variable CHROMIUM.')
}

/** Keeps the browser from calling its maker's services, which closed networks refuse. */
export const QUIET = [
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--no-first-run',
]

/** What a window holds beside its page. Journeys don't look at it, and it costs as much as a start of the app. */
export const UNSEEN_PARTS = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'InitialWebUI',
  'SpareRendererForSitePerProcess',
  'PreloadTopChromeWebUI',
  'OptimizationHints',
]

/** The test tool turns them off too, but of several such options the browser heeds only the last. */
const DISTURBING = [
  'AimEnabled',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'LensOverlay',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'PaintHolding',
  'PreconnectToSearch',
  'SuppressFullscreenFromUnfocusedView',
  'TcpPortRandomizationWin',
  'ThirdPartyStoragePartitioning',
]

/**
 * While a debugger is attached, as the driving tool is, each `new Error` makes Chromium read its script again to learn
 * the line: 100 ms at every page start, which no device pays. Noting the lines from the beginning costs a few.
 */
export const KNOWN_LINES = '--no-enable-lazy-source-positions'

/** No page of a test is open long enough to gain from scripts and store that are compiled a second time. */
export const FOR_SHORT_LIVES = `--js-flags=${[KNOWN_LINES, '--liftoff-only', '--no-maglev', '--no-opt'].join()}`

export const FOR_JOURNEYS = [
  ...QUIET,
  FOR_SHORT_LIVES,
  '--disable-gpu',
  `--disable-features=${[...UNSEEN_PARTS, ...DISTURBING].join()}`,
]
