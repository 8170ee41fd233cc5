/** Builds the app for one platform or all, or the form library for other pages: `npm run build -- device`. */
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, posix } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Plugin } from 'vite'
import type { Platform } from '../app/common/util/platform'
import { writeFileList } from './appFiles'
import { APP, bundle, PIECES, pageFolders } from './buildSettings'
import { classicScripts } from './classicScripts'
import { earlyStore } from './earlyStore'
import { buildFormLibrary, reactOfPage } from './formLibrary'
import { laterPieces } from './laterPieces'
import { copyLayoutFiles } from './layoutFiles'
import { IMPLEMENTATION_TEXTS, OWN_TEXTS, packTexts, textsScript } from './packedTexts'

/** Each page is built alone: it gets what it uses in a few files, and its styles in one. */
async function buildPages(platform: Platform, outDir: string, plugins: readonly Plugin[] = []): Promise<void> {
  rmSync(outDir, { recursive: true, force: true })
  const buildPage = (folder: string) => {
    const rolldownOptions = { input: join(APP, folder, 'index.html'), output: { codeSplitting: PIECES } }
    return bundle({ platform, outDir, plugins, rolldownOptions, emptyOutDir: false, cssCodeSplit: false })
  }
  await Promise.all(pageFolders(platform).map(buildPage))
  cpSync(join(APP, 'images'), join(outDir, 'images'), { recursive: true })
  cpSync(join(APP, 'clinical/config'), join(outDir, 'clinical/config'), { recursive: true })
  cpSync(OWN_TEXTS, join(outDir, 'i18n'), { recursive: true, filter: source => !source.endsWith('.ts') })
  cpSync(IMPLEMENTATION_TEXTS, join(outDir, IMPLEMENTATION_TEXTS), { recursive: true })
}

/** It lies above all pages that it serves, and knows their files. Cut short, a script in one piece doesn't run at all. */
async function buildServiceWorker(outDir: string): Promise<void> {
  const input = join(APP, 'serviceWorker/service-worker.ts')
  await bundle({
    platform: 'browser',
    outDir,
    emptyOutDir: false,
    rolldownOptions: { input, output: { entryFileNames: '[name].js', format: 'iife' } },
  })
  writeFileList(outDir)
}

const MANIFEST = 'manifest.json'

/** The browser offers to install the app on whichever of its pages is open. */
const installable: Plugin = {
  name: 'installable',
  transformIndexHtml: (_, { path }) => [
    {
      tag: 'link',
      attrs: { rel: 'manifest', href: posix.relative(posix.dirname(path), `/${MANIFEST}`) },
      injectTo: 'head',
    },
  ],
}

const BUILDS = {
  async device(outDir: string) {
    await buildPages('device', outDir, [classicScripts(page => [textsScript(page)])])
    for (const page of pageFolders('device')) packTexts(page, outDir)
  },
  async browser(outDir: string) {
    await buildPages('browser', outDir, [classicScripts(), earlyStore, installable])
    cpSync(join(APP, MANIFEST), join(outDir, MANIFEST))
    copyLayoutFiles(outDir)
    await buildServiceWorker(outDir)
  },
  web: (outDir: string) => buildPages('web', outDir, [laterPieces]),
  forms: buildFormLibrary,
} satisfies Record<Platform | 'forms', unknown>

type Build = keyof typeof BUILDS
const isBuild = (name: string): name is Build => Object.hasOwn(BUILDS, name)

/** Pages for people who build the app: the plain set in its states, any form, and the form designer. */
async function buildSandboxPages(outDir: string): Promise<void> {
  const build = (plugins: readonly Plugin[], ...folders: string[]) => {
    const input = folders.map(folder => join('sandbox', folder, 'index.html'))
    return bundle({
      platform: 'browser',
      root: 'sandbox',
      outDir,
      emptyOutDir: false,
      chunkSizeWarningLimit: 1000,
      plugins,
      rolldownOptions: { input },
    })
  }
  rmSync(outDir, { recursive: true, force: true })
  await Promise.all([build([], 'gallery'), build([reactOfPage], 'forms', 'designer')])
}

export const buildApp = (name: Build, outDir = join('dist', name)): Promise<void> => BUILDS[name](outDir)

export async function buildAll(folder = 'dist'): Promise<void> {
  const builds = Object.keys(BUILDS)
    .filter(isBuild)
    .map(name => buildApp(name, join(folder, name)))
  await Promise.all([...builds, buildSandboxPages(join(folder, 'sandbox'))])
}

/**
 * Builds everything into a folder that goes with this process: tests and measurements leave alone what `npm start`
 * serves. A build that is there already is copied instead.
 */
export async function buildAside(ready?: string): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'zanvik-'))
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
  if (ready) cpSync(ready, folder, { recursive: true })
  else await buildAll(folder)
  return folder
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const asked = process.argv.slice(2)
  const unknown = asked.find(name => !isBuild(name))
  if (unknown) {
    console.error(`There is no build "${unknown}". There are: ${Object.keys(BUILDS).join(', ')}.`)
    process.exit(1)
  }
  if (asked.length === 0) await buildAll()
  for (const name of asked) if (isBuild(name)) await buildApp(name)
}
