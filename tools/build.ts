/** Builds the app for one platform or all: `npm run build -- device`. */
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Platform } from '../app/common/util/platform'
import { writeFileList } from './appFiles'
import { buildPackaged, IMPLEMENTATION_TEXTS } from './buildPackaged'
import { APP, bundle, PIECES, pageFolders } from './buildSettings'

const PLATFORMS: readonly Platform[] = ['device', 'browser', 'web']

/** Module scripts, split into shared pieces: for pages that come over http. */
async function buildModules(platform: Platform, outDir: string): Promise<void> {
  const pages = pageFolders(platform).map(folder => join(APP, folder, 'index.html'))
  const worker = platform === 'browser' ? [join(APP, 'serviceWorker/service-worker.ts')] : []
  const entryFileNames = ({ name }: { name: string }) => (name === 'service-worker' ? '[name].js' : 'assets/[name]-[hash].js')
  await bundle({ platform, outDir, rolldownOptions: { input: [...pages, ...worker], output: { entryFileNames, codeSplitting: PIECES } } })
}

/** Pages for people who build the app: the plain set in its states, and any form. */
async function buildSandboxPages(outDir: string): Promise<void> {
  const pages = ['gallery', 'forms'].map(folder => join('sandbox', folder, 'index.html'))
  await bundle({ platform: 'browser', root: 'sandbox', outDir, rolldownOptions: { input: pages } })
}

/** What pages ask for by its address: pictures, their texts, and those of the implementation. */
function copyFiles(outDir: string): void {
  cpSync(join(APP, 'images'), join(outDir, 'images'), { recursive: true })
  cpSync(join(APP, 'i18n'), join(outDir, 'i18n'), { recursive: true, filter: source => !/\.tsx?$/.test(basename(source)) })
  cpSync(IMPLEMENTATION_TEXTS, join(outDir, IMPLEMENTATION_TEXTS), { recursive: true })
}

export async function buildApp(platform: Platform, outDir = join('dist', platform)): Promise<void> {
  await (platform === 'device' ? buildPackaged(outDir) : buildModules(platform, outDir))
  copyFiles(outDir)
  if (platform === 'browser') writeFileList(outDir)
}

export async function buildAll(folder = 'dist'): Promise<void> {
  const apps = PLATFORMS.map(platform => buildApp(platform, join(folder, platform)))
  await Promise.all([...apps, buildSandboxPages(join(folder, 'sandbox'))])
}

/** Builds everything into a folder that goes with this process: tests and measurements leave alone what `npm start` serves. */
export async function buildAside(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'zanvik-'))
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
  await buildAll(folder)
  return folder
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const asked = process.argv.slice(2)
  const unknown = asked.find(name => !PLATFORMS.some(platform => platform === name))
  if (unknown) {
    console.error(`There is no build "${unknown}". There are: ${PLATFORMS.join(', ')}.`)
    process.exit(1)
  }
  if (asked.length === 0) await buildAll()
  for (const platform of PLATFORMS) if (asked.includes(platform)) await buildApp(platform)
}
