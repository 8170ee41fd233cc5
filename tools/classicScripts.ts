/**
 * Builds pages that a device keeps as classic scripts. From a tablet's files module scripts are refused; and of the
 * files that a service worker keeps, Chromium stores the compiled form only for classic scripts.
 */
import { posix } from 'node:path'
import type { Plugin, Rolldown } from 'vite'

/**
 * `require.later` brings pieces that the page has not loaded at its start. One that fails, or in whose place something
 * else has come, is asked for again. So is one of the first, without which the page would stay blank.
 */
const START = `function (entry, here) {
  const coming = {}
  const bring = name => coming[name] ??= new Promise((resolve, reject) => {
    const onerror = () => { delete coming[name]; reject(new Error('A part of the app could not be loaded: ' + name)) }
    const onload = () => pieces[name] ? resolve() : onerror()
    document.head.append(Object.assign(document.createElement('script'), { src: new URL(name, here), onload, onerror }))
  })
  function require(name) {
    const piece = pieces[name]
    if (!piece.exports) piece((piece.exports = {}), require)
    return piece.exports
  }
  require.later = names => Promise.all(names.filter(name => !pieces[name]).map(bring))
  const first = [...document.querySelectorAll('script[data-piece]')].map(({ src }) => './' + src.split('/').pop())
  if (first.every(name => pieces[name])) require(entry)
  else require.later(first).then(() => require(entry))
}`

const nameOf = (file: string) => `"./${posix.basename(file)}"`

/**
 * Each piece leaves a function behind. The page's own piece comes last and begins; it calls the others as it needs
 * them.
 */
const wrapped = (pieces: string) => ({
  postBanner: (piece: Rolldown.RenderedChunk) =>
    `(self.${pieces} ??= {})[${nameOf(piece.fileName)}] = (function (exports, require) {`,
  postFooter: (piece: Rolldown.RenderedChunk) =>
    piece.isEntry
      ? `}); (${START.replaceAll('pieces', pieces)})(${nameOf(piece.fileName)}, document.currentScript.src)`
      : '})',
})

/**
 * A classic script knows only its page's address. So it lies as deep as the pages do, and "../assets/" is right for
 * both.
 */
const SCRIPT_FILES = 'scripts/[name]-[hash].js'

/** What the bundler makes of `import()`. */
const LATER = /Promise\.resolve\(\)(?=\.then\(\(\) => [^"\n]*?require\("\.\/([^"]+)"\))/g

type Pieces = Readonly<Record<string, Rolldown.RenderedChunk | Rolldown.OutputChunk | Rolldown.OutputAsset>>

/** A piece and all that it needs at once. */
function withNeeds(file: string, pieces: Pieces, found = new Set<string>()): Set<string> {
  const piece = pieces[file]
  if (!piece || !('imports' in piece) || found.has(file)) return found
  found.add(file)
  for (const needed of piece.imports) withNeeds(needed, pieces, found)
  return found
}

/**
 * `first` names the scripts that a page has beside those that are built, by the page's folder, and `pieces` the global
 * variable of the page that holds what its scripts leave behind.
 */
export const classicScripts = (first: (folder: string) => readonly string[] = () => [], pieces = 'pieces'): Plugin => ({
  name: 'classic-scripts',
  config: () => ({
    define: { 'import.meta.url': 'location.href', 'import.meta.resolve': 'undefined' },
    build: {
      modulePreload: false,
      rolldownOptions: {
        output: {
          format: 'cjs',
          strict: true,
          entryFileNames: SCRIPT_FILES,
          chunkFileNames: SCRIPT_FILES,
          ...wrapped(pieces),
        },
      },
    },
  }),
  renderChunk: (code, { fileName }, _, { chunks }) =>
    code.replace(LATER, (_, name: string) => {
      const needed = withNeeds(posix.join(posix.dirname(fileName), name), chunks)
      return `require.later([${[...needed].map(nameOf)}])`
    }),
  transformIndexHtml: {
    order: 'post',
    handler(html, { path, chunk, bundle }) {
      if (!chunk || !bundle) throw new Error(`${path} loads no script`)
      const folder = posix.dirname(path)
      const others = [...withNeeds(chunk.fileName, bundle)].filter(name => name !== chunk.fileName)
      const tagOf = (mark: string) => (script: string) =>
        `<script defer src="${posix.relative(folder, `/${script}`)}"${mark}></script>`
      const pieces = [...others, chunk.fileName].map(tagOf(' data-piece'))
      const tags = [...first(folder.slice(1)).map(tagOf('')), ...pieces]
      return html.replace(/<script type="module"[^>]*><\/script>/, tags.join('\n    ')).replaceAll(' crossorigin', '')
    },
  },
})
