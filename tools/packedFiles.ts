import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { Worker } from 'node:worker_threads'
import { gzipSync } from 'node:zlib'
import type { Plugin } from 'vite'

const PREFIX = 'packed:'
const MODULE = /^\0(.*)\.packed$/

/** A twentieth smaller than `gzipSync` makes it, but two seconds of work, which go on beside the rest of a build. */
const PACK_SMALL = `
const { readFileSync } = require('node:fs')
const { parentPort, workerData } = require('node:worker_threads')
require('@gfx/zopfli').gzipAsync(readFileSync(workerData), {}).then(packed => parentPort.postMessage(packed))
`
const small = new Map<string, Promise<Uint8Array>>()

/** Once for all pages. */
function packSmall(file: string): Promise<Uint8Array> {
  const packed =
    small.get(file) ??
    once(new Worker(PACK_SMALL, { eval: true, workerData: file }), 'message').then(([bytes]) => bytes)
  small.set(file, packed)
  return packed
}

/**
 * A page that opens from a tablet's files can read none of them but its scripts. So a file that is imported as
 * "packed:NAME" comes as a script, which holds it compressed and in base64.
 */
export const packedFiles: Plugin = {
  name: 'packed-files',
  enforce: 'pre',
  async resolveId(source, importer) {
    const file = source.startsWith(PREFIX) && (await this.resolve(source.slice(PREFIX.length), importer))
    return file ? `\0${file.id}.packed` : undefined
  },
  async load(id) {
    const file = MODULE.exec(id)?.[1]
    if (!file) return undefined
    const packed = this.environment.mode === 'build' ? await packSmall(file) : gzipSync(readFileSync(file))
    return `export default "${Buffer.from(packed).toString('base64')}"`
  },
  /** Its library names the file too, for those who fetch it. */
  generateBundle(_, files) {
    const own = [...this.getModuleIds()].flatMap(id => MODULE.exec(id)?.[1] ?? []).map(file => basename(file))
    for (const [place, file] of Object.entries(files))
      if (file.type === 'asset' && file.names.some(name => own.includes(name))) delete files[place]
  },
}
