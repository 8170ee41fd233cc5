import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { PackedTexts } from '../app/common/i18n/mergeLocaleFilesService'
import { APP, bundle, pageFolders } from './buildSettings'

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

/** One classic script for each page: packaged pages open from files, where module scripts are refused. */
async function buildPage(outDir: string, folder: string): Promise<void> {
  const html = readFileSync(join(APP, folder, 'index.html'), 'utf8')
  const [tag = '', source = ''] = /<script type="module" src="([^"]+)"><\/script>/.exec(html) ?? []
  if (!source) throw new Error(`${join(APP, folder, 'index.html')} loads no script`)
  const name = folder || 'start'
  await bundle({
    platform: 'device',
    outDir: join(outDir, folder),
    emptyOutDir: false,
    assetsInlineLimit: 0,
    cssCodeSplit: false,
    constants: { __PACKED_TEXTS__: JSON.stringify(packedTexts(folder)), 'import.meta.url': 'document.baseURI', 'import.meta.resolve': 'undefined' },
    rolldownOptions: {
      input: { [name]: join(APP, dirname(join(folder, 'index.html')), source) },
      output: {
        format: 'iife',
        codeSplitting: false,
        entryFileNames: '[name].js',
        assetFileNames: ({ names }) => (names[0]?.endsWith('.css') ? `${name}.css` : 'files/[name][extname]'),
      },
    },
  })
  const style = existsSync(join(outDir, folder, `${name}.css`)) ? `<link rel="stylesheet" href="./${name}.css">` : ''
  writeFileSync(join(outDir, folder, 'index.html'), html.replace(tag, `${style}<script defer charset="utf-8" src="./${name}.js"></script>`))
}

export async function buildPackaged(outDir: string): Promise<void> {
  rmSync(outDir, { recursive: true, force: true })
  await Promise.all(pageFolders('device').map(folder => buildPage(outDir, folder)))
}
