import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Plugin } from 'vite'

const PREFIX = /^(packed|whole):/
const MODULE = /^\0(.*)\.(packed|whole)$/

/**
 * A page that opens from a tablet's files can read none of them but its scripts. So a file that is imported as
 * "packed:NAME" comes as a script, which holds it compressed and in base64; as "whole:NAME" it is not compressed.
 */
export const packedFiles: Plugin = {
  name: 'packed-files',
  enforce: 'pre',
  async resolveId(source, importer) {
    const [prefix = '', form] = PREFIX.exec(source) ?? []
    const file = form && (await this.resolve(source.slice(prefix.length), importer))
    return file ? `\0${file.id}.${form}` : undefined
  },
  load(id) {
    const [, file, form] = MODULE.exec(id) ?? []
    if (!file) return
    const content = readFileSync(file)
    // WebAssembly changes often within a file, which smaller blocks follow better.
    const held = form === 'packed' ? gzipSync(content, { level: 9, memLevel: 7 }) : content
    return `export default "${held.toString('base64')}"`
  },
  /** Its library names the file too, for those who fetch it. */
  generateBundle(_, files) {
    const packed = [...this.getModuleIds()].flatMap(id => MODULE.exec(id)?.[1] ?? []).map(file => basename(file))
    for (const [name, file] of Object.entries(files))
      if (file.type === 'asset' && file.names.some(own => packed.includes(own))) delete files[name]
  },
}
