/** Builds the app for one platform or all: `npm run build -- device`. */
import { cpSync, existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import { pathToFileURL } from 'node:url'
import react from '@vitejs/plugin-react'
import { build, type InlineConfig } from 'vite'
import type { PackedTexts } from '../app/common/i18n/mergeLocaleFilesService'
import type { Platform } from '../app/common/util/platform'
import { writeFileList } from './appFiles'

const APP = 'app'
const BROWSERS = 'chrome109'
/** The online client has only the pages whose services can answer from the server. */
const ONLINE_PAGES = ['home', 'clinical']

/** Folders below `app` that hold a page, the first page being `app` itself. */
function pageFolders(platform: Platform): string[] {
  const folders = readdirSync(APP, { withFileTypes: true }).filter(entry => entry.isDirectory() && existsSync(join(APP, entry.name, 'index.html')))
  const names = folders.map(folder => folder.name)
  return platform === 'web' ? names.filter(name => ONLINE_PAGES.includes(name)) : ['', ...names]
}

const common = (platform: Platform): InlineConfig => ({
  root: APP,
  base: './',
  configFile: false,
  logLevel: 'warn',
  plugins: [react()],
  define: { __PLATFORM__: JSON.stringify(platform), 'process.env.NODE_ENV': '"production"' },
  worker: { format: 'es' },
})

/** Module scripts, split into shared pieces: for pages that come over http. */
async function buildModules(platform: Platform, outDir: string): Promise<void> {
  const pages = pageFolders(platform).map(folder => join(APP, folder, 'index.html'))
  if (!pages.length) return
  const worker = platform === 'browser' ? ['app/serviceWorker/service-worker.ts'].filter(existsSync) : []
  const entryFileNames = ({ name }: { name: string }) => (name === 'service-worker' ? '[name].js' : 'assets/[name]-[hash].js')
  await build({
    ...common(platform),
    build: {
      outDir: relative(APP, outDir),
      emptyOutDir: true,
      target: BROWSERS,
      modulePreload: { polyfill: false },
      rolldownOptions: { input: [...pages, ...worker], output: { entryFileNames } },
    },
  })
}

/** Pages for people who build the app: the plain set in its states, and any form. */
export async function buildSandboxPages(outDir = 'dist/sandbox'): Promise<void> {
  const pages = readdirSync('sandbox').map(folder => join('sandbox', folder, 'index.html'))
  await build({
    ...common('browser'),
    root: 'sandbox',
    build: { outDir: relative('sandbox', outDir), emptyOutDir: true, target: BROWSERS, rolldownOptions: { input: pages.filter(page => existsSync(page)) } },
  })
}

/** One classic script for each page: packaged pages open from files, where module scripts are refused. */
async function buildClassic(outDir: string): Promise<void> {
  rmSync(outDir, { recursive: true, force: true })
  for (const folder of pageFolders('device')) {
    const html = readFileSync(join(APP, folder, 'index.html'), 'utf8')
    const [tag = '', source = ''] = /<script type="module" src="([^"]+)"><\/script>/.exec(html) ?? []
    if (!source) throw new Error(`app/${join(folder, 'index.html')} loads no script`)
    const name = folder || 'start'
    const settings = common('device')
    await build({
      ...settings,
      define: { ...settings.define, __PACKED_TEXTS__: JSON.stringify(packedTexts(folder)) },
      build: {
        outDir: relative(APP, join(outDir, folder)),
        emptyOutDir: false,
        target: BROWSERS,
        assetsInlineLimit: 0,
        cssCodeSplit: false,
        rolldownOptions: {
          input: { [name]: join(APP, dirname(join(folder, 'index.html')), source) },
          output: {
            format: 'iife',
            codeSplitting: false,
            entryFileNames: '[name].js',
            assetFileNames: ({ names }) => (names[0]?.endsWith('.css') ? `${name}.css` : 'files/[name][extname]'),
          },
        },
      },
    })
    const style = existsSync(join(outDir, folder, `${name}.css`)) ? `<link rel="stylesheet" href="./${name}.css">` : ''
    const classic = html.replace(tag, `${style}<script defer charset="utf-8" src="./${name}.js"></script>`)
    writeFileSync(join(outDir, folder, 'index.html'), classic)
  }
}

const IMPLEMENTATION_TEXTS = 'zanvik_config/openmrs/i18n'

/** A page that opens from the device's files can read none of them, so its texts travel inside it. */
function packedTexts(page: string): PackedTexts {
  const tablesIn = (root: string): PackedTexts['base'] => {
    const folder = join(root, page)
    const files = existsSync(folder) ? readdirSync(folder).filter(name => name.endsWith('.json')) : []
    return Object.fromEntries(files.map(name => [`${page}/${name}`, JSON.parse(readFileSync(join(folder, name), 'utf8'))]))
  }
  return { base: tablesIn(join(APP, 'i18n')), custom: tablesIn(IMPLEMENTATION_TEXTS) }
}

/** Texts of the pages, and of the implementation beside them. */
function copyTexts(outDir: string): void {
  cpSync(join(APP, 'i18n'), join(outDir, 'i18n'), { recursive: true, filter: source => !/\.tsx?$/.test(basename(source)) })
  if (existsSync(IMPLEMENTATION_TEXTS)) cpSync(IMPLEMENTATION_TEXTS, join(outDir, IMPLEMENTATION_TEXTS), { recursive: true })
}

export async function buildApp(platform: Platform, outDir = join('dist', platform)): Promise<void> {
  await (platform === 'device' ? buildClassic(outDir) : buildModules(platform, outDir))
  copyTexts(outDir)
  if (platform === 'browser') writeFileList(outDir)
}

export async function buildAll(): Promise<void> {
  await Promise.all([...(['device', 'browser', 'web'] as const).map(platform => buildApp(platform)), buildSandboxPages()])
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const asked = process.argv.slice(2) as Platform[]
  for (const platform of asked) await buildApp(platform)
  if (!asked.length) await buildAll()
}
