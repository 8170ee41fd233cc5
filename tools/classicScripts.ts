/**
 * Builds pages that a device keeps as classic scripts. From a tablet's files module scripts are refused; and of the
 * files that a service worker keeps, Chromium stores the compiled form only for classic scripts.
 */
import { posix } from 'node:path'
import type { Plugin, Rolldown } from 'vite'

const REQUIRE = `function require(name) {
  const piece = pieces[name]
  if (!piece.exports) piece((piece.exports = {}), require)
  return piece.exports
}`

const nameOf = ({ fileName }: Rolldown.RenderedChunk) => `"./${posix.basename(fileName)}"`

/**
 * Each piece leaves a function behind. The page's own piece comes last and begins; it calls the others as it needs
 * them.
 */
const wrapped = {
  postBanner: (piece: Rolldown.RenderedChunk) =>
    `(self.pieces ??= {})[${nameOf(piece)}] = (function (exports, require) {`,
  postFooter: (piece: Rolldown.RenderedChunk) => (piece.isEntry ? `}); (${REQUIRE})(${nameOf(piece)})` : '})'),
}

/**
 * A classic script knows only its page's address. So it lies as deep as the pages do, and "../assets/" is right for
 * both.
 */
const SCRIPT_FILES = 'scripts/[name]-[hash].js'

/** All that a piece may ask for, at once or later. */
function piecesOf(piece: Rolldown.OutputChunk, files: Rolldown.OutputBundle, found = new Set<string>()): Set<string> {
  for (const name of [...piece.imports, ...piece.dynamicImports]) {
    const file = files[name]
    if (file?.type === 'chunk' && !found.has(name)) piecesOf(file, files, found.add(name))
  }
  return found
}

/** A classic script brings no styles along when it is asked for later, so the page names them from the start. */
function laterStyles(pieces: readonly string[], files: Rolldown.OutputBundle, html: string): string[] {
  const styles = pieces.flatMap(name => [...((files[name] as Rolldown.OutputChunk).viteMetadata?.importedCss ?? [])])
  return [...new Set(styles)].filter(style => !html.includes(style))
}

/** `first` names the scripts that a page has beside those that are built, by the page's folder. */
export const classicScripts = (first: (folder: string) => readonly string[] = () => []): Plugin => ({
  name: 'classic-scripts',
  config: () => ({
    define: { 'import.meta.url': 'location.href', 'import.meta.resolve': 'undefined' },
    build: {
      modulePreload: false,
      rolldownOptions: {
        output: { format: 'cjs', strict: true, entryFileNames: SCRIPT_FILES, chunkFileNames: SCRIPT_FILES, ...wrapped },
      },
    },
  }),
  transformIndexHtml: {
    order: 'post',
    handler(html, { path, chunk, bundle }) {
      if (!chunk || !bundle) throw new Error(`${path} loads no script`)
      const folder = posix.dirname(path)
      const others = [...piecesOf(chunk, bundle)].filter(name => name !== chunk.fileName)
      const scripts = [...first(folder.slice(1)), ...others, chunk.fileName]
      const tags = scripts.map(script => `<script defer src="${posix.relative(folder, `/${script}`)}"></script>`)
      const links = laterStyles(others, bundle, html).map(
        style => `  <link rel="stylesheet" href="${posix.relative(folder, `/${style}`)}">\n  `,
      )
      return html
        .replace(/<script type="module"[^>]*><\/script>/, tags.join('\n    '))
        .replace('</head>', `${links.join('')}</head>`)
        .replaceAll(' crossorigin', '')
    },
  },
})
