/** Tells the browser app's service worker which files to keep on the device, and what is in them. */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

export const WORKER = 'service-worker.js'
const PLACE = '__APP_FILES__'

export const digestOf = (data: string | Uint8Array) => createHash('sha256').update(data).digest('base64')

export function writeFileList(outDir: string): void {
  const files = readdirSync(outDir, { recursive: true, encoding: 'utf8' })
    .filter(file => file !== WORKER && statSync(join(outDir, file)).isFile())
    .sort()
    .map(file => `${digestOf(readFileSync(join(outDir, file)))} ${file}`)
    .join('|')
  const worker = readFileSync(join(outDir, WORKER), 'utf8')
  if (!worker.includes(PLACE)) throw new Error(`${WORKER} has no place for the list of files`)
  writeFileSync(join(outDir, WORKER), worker.replace(PLACE, `${digestOf(files)}|${files}`))
}
