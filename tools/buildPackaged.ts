import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Rolldown } from 'vite'
import type { PackedTexts } from '../app/common/i18n/mergeLocaleFilesService'
import { APP, bundle, PIECES, pageFolders } from './buildSettings'

export const IMPLEMENTATION_TEXTS = 'zanvik_config/openmrs/i18n'

/** A page that opens from the device's files can read none of them, so its texts travel inside it. */
function packedTexts(page: string): PackedTexts {
  const tablesIn = (root: string): PackedTexts['base'] => {
    const folder = join(root, page)
    const files = existsSync(folder) ? readdirSync(folder).filter(name => name.endsWith('.json')) : []
    return Object.fromEntries(files.map(name => [`${page}/${name}`, JSON.parse(readFileSync(join(folder, name), 'utf8'))]))
  }
  return { base: tablesIn(join(APP, 'i18n')), custom: tablesIn(IMPLEMENTATION_TEXTS) }
}

/**
 * Packaged pages open from files, where module scripts are refused. So each piece of a page is a classic script that leaves
 * a function behind, and the page's own piece, which comes last, calls them as it needs them. The browser reads all at once.
 */
const asClassicScript = {
  postBanner: ({ fileName, isEntry }: Rolldown.RenderedChunk) =>
    isEntry ? '(function (exports, require) {' : `(self.pieces ??= {})["./${fileName}"] = (function (exports, require) {`,
  postFooter: ({ isEntry }: Rolldown.RenderedChunk) =>
    isEntry
      ? '})({}, function require(name) { const piece = pieces[name]; if (!piece.exports) piece(piece.exports = {}, require); return piece.exports })'
      : '})',
}

async function buildPage(outDir: string, folder: string): Promise<void> {
  const html = readFileSync(join(APP, folder, 'index.html'), 'utf8')
  const [tag = '', source = ''] = /<script type="module" src="([^"]+)"><\/script>/.exec(html) ?? []
  if (!source) throw new Error(`${join(APP, folder, 'index.html')} loads no script`)
  const name = folder || 'start'
  const files = await bundle({
    platform: 'device',
    outDir: join(outDir, folder),
    emptyOutDir: false,
    assetsInlineLimit: 0,
    cssCodeSplit: false,
    modulePreload: false,
    constants: { __PACKED_TEXTS__: JSON.stringify(packedTexts(folder)), 'import.meta.url': 'document.baseURI', 'import.meta.resolve': 'undefined' },
    rolldownOptions: {
      input: { [name]: join(APP, folder, source) },
      output: {
        format: 'cjs',
        strict: true,
        ...asClassicScript,
        codeSplitting: PIECES,
        entryFileNames: '[name].js',
        chunkFileNames: '[name].js',
        assetFileNames: ({ names }) => (names[0]?.endsWith('.css') ? `${name}.css` : 'files/[name][extname]'),
      },
    },
  })
  const pieces = files.filter(file => file.type === 'chunk' && !file.isEntry).map(({ fileName }) => fileName)
  const scripts = [...pieces, `${name}.js`].map(script => `<script defer charset="utf-8" src="./${script}"></script>`)
  writeFileSync(join(outDir, folder, 'index.html'), html.replace(tag, [`<link rel="stylesheet" href="./${name}.css">`, ...scripts].join('')))
}

export async function buildPackaged(outDir: string): Promise<void> {
  rmSync(outDir, { recursive: true, force: true })
  await Promise.all(pageFolders('device').map(folder => buildPage(outDir, folder)))
}
