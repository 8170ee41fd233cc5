/** Tells the browser app's service worker which files to keep on the device. */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const WORKER = 'service-worker.js'
const PLACE = '__APP_FILES__'

export function writeFileList(outDir: string): void {
  const files = readdirSync(outDir, { recursive: true, encoding: 'utf8' })
    .filter(file => file !== WORKER && statSync(join(outDir, file)).isFile())
    .sort()
  const digest = createHash('sha256')
  for (const file of files) digest.update(file).update(readFileSync(join(outDir, file)))
  const worker = readFileSync(join(outDir, WORKER), 'utf8')
  if (!worker.includes(PLACE)) throw new Error(`${WORKER} has no place for the list of files`)
  writeFileSync(join(outDir, WORKER), worker.replace(PLACE, [digest.digest('hex').slice(0, 16), ...files].join('|')))
}
