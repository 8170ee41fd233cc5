/** Runs one measurement: `npm run bench -- NAME`. */
import { readdirSync, readFileSync } from 'node:fs'
import { basename } from 'node:path'

interface Measurement {
  run(options: readonly string[]): Promise<void>
}

/** A measurement is a file that exports `run`. The other files and folders are what measurements work with. */
const isMeasurement = (file: string) =>
  file.endsWith('.ts') && /^export (async function|function|const) run\b/m.test(readFileSync(`bench/${file}`, 'utf8'))

/** "offline/firstSync.ts" is asked for as "first-sync". */
const nameOf = (file: string) => basename(file, '.ts').replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)

const [name, ...options] = process.argv.slice(2)
const files = readdirSync('bench', { recursive: true, encoding: 'utf8' }).filter(isMeasurement)
const file = files.find(one => nameOf(one) === name)
if (!file) {
  console.error(
    `${name ? `There is no measurement "${name}".` : 'Name a measurement: npm run bench -- NAME.'} There are: ${files.map(nameOf).sort().join(', ')}.`,
  )
  process.exit(1)
}
const measurement: Measurement = await import(`../bench/${file}`)
await measurement.run(options)
process.exit(0)
