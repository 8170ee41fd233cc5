/** Builds the form library for pages that are not ours: a few scripts, each for a tag of its own. */
import { rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Plugin, Rolldown } from 'vite'
import { APP, bundle, type StylePlugin } from './buildSettings'
import { classicScripts } from './classicScripts'

const ENTRIES = join(APP, 'forms')
const entry = (name: string) => join(ENTRIES, name)
/** In the order in which a page loads them. */
const SCRIPTS = ['renderWithControls', 'formControls']

/** What stands in place of React's packages. A host's React may have no file of its own for what JSX becomes. */
const GLOBALS: Readonly<Record<string, string>> = {
  react: `
    if (!self.React?.useEffectEvent || !self.ReactDOM?.createRoot)
      throw new Error('The form library needs React 19.2 before it, as React and ReactDOM; react.js beside it brings both')
    module.exports = self.React`,
  'react-dom': 'module.exports = self.ReactDOM',
  'react-dom/client': 'module.exports = self.ReactDOM',
  'react/jsx-runtime': `
    const { createElement, Fragment } = self.React
    const element = (type, props, key) => createElement(type, key === undefined ? props : { ...props, key })
    const withChildren = (type, { children, ...props }, key) =>
      createElement(type, key === undefined ? props : { ...props, key }, ...children)
    module.exports = { Fragment, jsx: element, jsxs: withChildren }`,
}

/** Uses the page's own React, as `React` and `ReactDOM`. */
export const reactOfPage: Plugin = {
  name: 'react-of-page',
  enforce: 'pre',
  resolveId: source => (Object.hasOwn(GLOBALS, source) ? `\0page:${source}` : undefined),
  load: id => (id.startsWith('\0page:') ? GLOBALS[id.slice('\0page:'.length)] : undefined),
}

/** Everything that the library draws stands in one of these, and nothing of the page does: many have a "grid". */
const PLACES = ':where(.form-builder-row, .form-builder-standing, .messages > .message-container)'

/** The look of the app reaches nothing else of the page, and the page's own size of text doesn't change that of forms. */
const withinForms: StylePlugin = {
  postcssPlugin: 'within-forms',
  Once(sheet) {
    sheet.walkDecls(declaration => {
      declaration.value = declaration.value.replace(/([\d.]+)rem\b/g, (_, size) => `${Number(size) * 16}px`)
    })
    if (basename(sheet.source?.input.file ?? '') !== 'look.css') return
    sheet.walkRules(rule => {
      if (rule.parent?.type === 'atrule' && 'name' in rule.parent && rule.parent.name === 'keyframes') return
      if (rule.selector === 'body') rule.remove()
      else if (rule.selector !== ':root') rule.selectors = rule.selectors.map(selector => `${PLACES} ${selector}`)
      else {
        rule.selector = PLACES
        rule.walkDecls(/^(font|color|scroll-.*)$/, declaration => void declaration.remove())
      }
    })
  },
}

type Made = Rolldown.OutputAsset | Rolldown.OutputChunk
const isEntry = (file: Made): file is Rolldown.OutputChunk => file.type === 'chunk' && file.isEntry

const AFTER_FIRST = `if (!self.renderWithControls)
  throw new Error('The form library needs renderWithControls.js before formControls.js');`

/** A page that names no encoding reads other letters wrong, and a name with one of them breaks the whole script. */
const inAscii = (code: string) =>
  code.replace(/[^\0-\x7f]/g, letter => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`)

const adding = (styles: string) =>
  `document.head.append(Object.assign(document.createElement('style'), { textContent: ${JSON.stringify(styles)} }))`

/** One file for each script tag: what several need goes with the first, and the last adds the style sheet to the page. */
const oneFileEach: Plugin = {
  name: 'one-file-each',
  enforce: 'post',
  generateBundle(_, files) {
    const [first, ...others] = SCRIPTS.flatMap(name =>
      Object.values(files)
        .filter(isEntry)
        .filter(file => file.name === name),
    )
    const last = others.at(-1)
    if (!first || !last) throw new Error('The form library lacks one of its scripts')
    for (const [name, file] of Object.entries(files)) {
      if (file === first || others.includes(file as Rolldown.OutputChunk)) continue
      if (file.type === 'chunk') first.code = `${file.code};\n${first.code}`
      else if (name.endsWith('.css')) last.code = `${last.code};\n${adding(String(file.source))}`
      delete files[name]
    }
    for (const script of others) script.code = `${AFTER_FIRST}\n${script.code}`
    for (const script of [first, ...others])
      Object.assign(script, { code: inAscii(script.code), fileName: `${script.name}.js` })
  },
}

/** Into the folder: the two scripts, React for those who have none, and an icon font for those who have none. */
export async function buildFormLibrary(outDir: string): Promise<void> {
  rmSync(outDir, { recursive: true, force: true })
  // The script engine comes along.
  const shared = { platform: 'web', outDir, emptyOutDir: false, chunkSizeWarningLimit: 1000 } as const
  const entryFileNames = '[name].js'
  await Promise.all([
    bundle({ ...shared, rolldownOptions: { input: entry('react.ts'), output: { format: 'iife', entryFileNames } } }),
    bundle({
      ...shared,
      // Made smaller, it holds the icons as letters, which a page that names no encoding reads wrong.
      cssMinify: false,
      rolldownOptions: { input: entry('icons.css'), output: { assetFileNames: '[name][extname]' } },
    }),
    bundle({
      ...shared,
      cssCodeSplit: false,
      plugins: [reactOfPage, classicScripts(undefined, 'zanvikForms'), oneFileEach],
      stylePlugins: [withinForms],
      rolldownOptions: { input: SCRIPTS.map(name => entry(`${name}.ts`)) },
    }),
  ])
}
