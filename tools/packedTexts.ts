/**
 * A page that opens from the tablet's files can read none of them but its scripts, so its texts and layouts come as
 * one.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getMimeType } from 'hono/utils/mime'
import type { PackedTexts } from '../app/common/i18n/mergeLocaleFilesService'
import { recordIn } from '../app/common/util/brokenFile'
import { isPicture } from '../app/common/util/layoutFiles'
import { APP } from './buildSettings'
import { layoutFiles } from './layoutFiles'

export const OWN_TEXTS = join(APP, 'i18n')
export const IMPLEMENTATION_TEXTS = 'zanvik_config/openmrs/i18n'

/** These have much in common. Beside each other they take up less once they are compressed. */
const ALIKE = /_(es|pt)/

function tablesOf(page: string, root: string): PackedTexts['base'] {
  const folder = join(root, page)
  const files = existsSync(folder) ? readdirSync(folder).filter(name => name.endsWith('.json')) : []
  files.sort((one, other) => Number(ALIKE.test(one)) - Number(ALIKE.test(other)))
  return Object.fromEntries(
    files.map(name => [`${page}/${name}`, recordIn(readFileSync(join(folder, name), 'utf8'), join(folder, name))]),
  )
}

const PRINTING_PAGES = ['clinical', 'registration']

/** Those of the page's own module, and those that belong to none. Pictures become data addresses. */
function layoutsOf(page: string): PackedTexts['layouts'] {
  const isWanted = (path: string) =>
    path.startsWith(`openmrs/apps/${page}/`) || !PRINTING_PAGES.some(other => path.startsWith(`openmrs/apps/${other}/`))
  const contentOf = (path: string, file: string) =>
    isPicture(path)
      ? `data:${getMimeType(path)?.split(';')[0]};base64,${readFileSync(file, 'base64')}`
      : readFileSync(file, 'utf8')
  const files = PRINTING_PAGES.includes(page) ? layoutFiles().filter(([path]) => isWanted(path)) : []
  return Object.fromEntries(files.map(([path, file]) => [path, contentOf(path, file)]))
}

export const textsScript = (page: string): string => `scripts/texts-${page || 'start'}.js`

/**
 * The languages of a page have the same keys, which come once for all of them: that makes the clinical page's file smaller
 * by a third. The page puts together only the table that it asks for.
 */
export function packTexts(page: string, outDir: string): void {
  const own = Object.entries(tablesOf(page, OWN_TEXTS))
  const keys = [...new Set(own.flatMap(([, table]) => Object.keys(table)))]
  const base = own.map(([file, table]) => {
    const texts = JSON.stringify(keys.map(key => table[key]))
    return `get ${JSON.stringify(file)}() { return Object.fromEntries(${texts}.map((text, at) => [keys[at], text])) }`
  })
  const others: Omit<PackedTexts, 'base'> = {
    custom: tablesOf(page, IMPLEMENTATION_TEXTS),
    layouts: layoutsOf(page),
  }
  const packed = `{ base: { ${base} }, ...${JSON.stringify(others)} }`
  writeFileSync(
    join(outDir, textsScript(page)),
    `{ const keys = ${JSON.stringify(keys)}; self.__PACKED_TEXTS__ = ${packed} }`,
  )
}
