import { posix } from 'node:path'
import type { Plugin } from 'vite'

/** Milliseconds that a page has for its own start and for what it first asks of the server. */
const PATIENCE = 3000

const BRING = `addEventListener('load', () => setTimeout(function next() {
      const piece = document.querySelector('link[rel=later]')
      if (piece) Object.assign(piece, { onload: next, onerror: next, rel: 'modulepreload' })
    }, ${PATIENCE}))`

/**
 * An online page stays open while its server gets another version, which has other files. So it fetches the pieces that
 * it may need later while they are there, one after the other; each runs when it is needed.
 */
export const laterPieces: Plugin = {
  name: 'later-pieces',
  transformIndexHtml: {
    order: 'post',
    handler(html, { path, bundle = {} }) {
      const later = Object.values(bundle).filter(({ type, fileName }) => type === 'chunk' && !html.includes(fileName))
      const links = later.map(
        ({ fileName }) =>
          `<link rel="later" fetchpriority="low" href="${posix.relative(posix.dirname(path), `/${fileName}`)}">`,
      )
      return html.replace('</head>', `  ${[...links, `<script>${BRING}</script>`].join('\n    ')}\n  </head>`)
    },
  },
}
