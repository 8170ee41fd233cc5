/** A page that opens from the tablet's files can read none of them but its scripts, so its texts come as one. */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { PackedTexts } from '../app/common/i18n/mergeLocaleFilesService'
import { APP } from './buildSettings'

export const OWN_TEXTS = join(APP, 'i18n')
export const IMPLEMENTATION_TEXTS = 'zanvik_config/openmrs/i18n'

function tablesOf(page: string, root: string): PackedTexts['base'] {
  const folder = join(root, page)
  const files = existsSync(folder) ? readdirSync(folder).filter(name => name.endsWith('.json')) : []
  return Object.fromEntries(
    files.map(name => [`${page}/${name}`, JSON.parse(readFileSync(join(folder, name), 'utf8'))]),
  )
}

export const textsScript = (page: string): string => `scripts/texts-${page || 'start'}.js`

export function packTexts(page: string, outDir: string): void {
  const texts: PackedTexts = { base: tablesOf(page, OWN_TEXTS), custom: tablesOf(page, IMPLEMENTATION_TEXTS) }
  writeFileSync(join(outDir, textsScript(page)), `self.__PACKED_TEXTS__ = ${JSON.stringify(texts)}`)
}
