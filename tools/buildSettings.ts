import { existsSync, readdirSync } from 'node:fs'
import { join, relative } from 'node:path'
import react from '@vitejs/plugin-react'
import { type BuildOptions, build, type CSSOptions, type Plugin, type Rolldown } from 'vite'
import type { Platform } from '../app/common/util/platform'
import { packedFiles } from './packedFiles'
import { smallerDownshift } from './smallerDownshift'
import { smallerSqlite } from './smallerSqlite'

export const APP = 'app'
/** The first web view with popovers, which the menus are. */
const BROWSERS = 'chrome114'
/** The online client has only the pages whose services can answer from the server. */
const ONLINE_PAGES = ['home', 'clinical']

/**
 * How long each part of a build took is for those who look into it; and that screens which ask for each other's code
 * find it in their own piece is as `PIECES` wants it.
 */
const QUIET = { bundlerTimings: false, ineffectiveDynamicImport: false }

const library = (name: string, packages: string) => ({ name, test: new RegExp(`node_modules/(${packages})/`) })
const atStart = (group: Rolldown.CodeSplittingGroup): Rolldown.CodeSplittingGroup => ({ ...group, tags: ['$initial'] })

/**
 * A page's script comes in a few pieces: each request costs a cheap tablet as much as 30 KB of script, while pieces are
 * read side by side. A module goes to the first group that takes it.
 */
export const PIECES = {
  groups: [
    atStart(library('react', 'react|react-dom|scheduler')),
    atStart(library('libraries', '.+')),
    atStart({ name: 'start' }),
    // It is the same for all pages, and so they share its file.
    { name: 'scriptEngineCore', test: /\.wasm\.packed$/ },
    library('scriptEngine', '@jitl|quickjs-emscripten-core'),
    library('charts', 'uplot'),
    // What saves and synchronisations need beside the first screen. These layers use none of those above, so none of the
    // other screens comes along.
    { name: 'records', test: /app\/common\/((domain|offline|records|util)\/|page\/\w+\.ts)/ },
    { name: 'forms', test: /zanvik-form-controls\// },
    { name: 'later' },
  ],
  includeDependenciesRecursively: false,
}

type StyleSettings = Exclude<CSSOptions['postcss'], string | undefined>
/** Changes what style sheets say. */
export type StylePlugin = Extract<NonNullable<StyleSettings['plugins']>[number], { readonly postcssPlugin: string }>

/** The icon font comes in five forms, of which every browser that can run the app takes the same one. */
const oneFontForm: StylePlugin = {
  postcssPlugin: 'one-font-form',
  Once(sheet) {
    sheet.walkDecls('src', source => {
      const kept = source.value.split(',').find(form => form.includes('.woff2'))
      if (kept) source.value = kept
      else source.remove()
    })
  },
}

/** Folders below `app` that hold a page, the first page being `app` itself. */
export function pageFolders(platform: Platform): string[] {
  const folders = readdirSync(APP, { withFileTypes: true }).filter(
    entry => entry.isDirectory() && existsSync(join(APP, entry.name, 'index.html')),
  )
  const names = folders.map(folder => folder.name)
  return platform === 'web' ? names.filter(name => ONLINE_PAGES.includes(name)) : ['', ...names]
}

interface Output extends BuildOptions {
  readonly platform: Platform
  readonly outDir: string
  readonly root?: string
  readonly plugins?: readonly Plugin[]
  readonly stylePlugins?: readonly StylePlugin[]
}

/** Answers the files that were made. */
export async function bundle({
  platform,
  outDir,
  root = APP,
  plugins = [],
  stylePlugins = [],
  rolldownOptions,
  ...options
}: Output) {
  const made = await build({
    root,
    base: './',
    configFile: false,
    logLevel: 'warn',
    plugins: [react(), packedFiles, smallerDownshift, ...plugins],
    css: { postcss: { plugins: [oneFontForm, ...stylePlugins] } },
    define: { __PLATFORM__: JSON.stringify(platform), 'process.env.NODE_ENV': '"production"' },
    worker: { format: 'iife', plugins: () => [smallerSqlite], rolldownOptions: { checks: QUIET } },
    build: {
      outDir: relative(root, outDir),
      emptyOutDir: true,
      target: BROWSERS,
      modulePreload: { polyfill: false },
      ...options,
      rolldownOptions: { checks: QUIET, ...rolldownOptions },
    },
  })
  // There are several results only for several outputs, and none only when files are watched.
  return (made as Rolldown.RolldownOutput).output
}
