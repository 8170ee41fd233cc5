import { readdirSync, readFileSync } from 'node:fs'
import { basename } from 'node:path'

/** A measurement is a file that exports `run`. The other files and folders are what measurements work with. */
const isMeasurement = (file: string) =>
  file.endsWith('.ts') && /^export (async function|function|const) run\b/m.test(readFileSync(`bench/${file}`, 'utf8'))

/** "offline/firstSync.ts" is asked for as "first-sync". */
const nameOf = (file: string) => basename(file, '.ts').replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)

/** The file of each measurement by the name under which it is asked for. */
export const measurements: ReadonlyMap<string, string> = new Map(
  readdirSync('bench', { recursive: true, encoding: 'utf8' })
    .filter(isMeasurement)
    .map(file => [nameOf(file), file] as const)
    .sort(),
)
