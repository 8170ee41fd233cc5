/** Runs one measurement: `npm run bench -- NAME`. */
import { readdirSync, readFileSync } from 'node:fs'

interface Measurement {
  run(options: readonly string[]): Promise<void>
}

/** A measurement is a file that exports `run`. The other files and folders are what measurements work with. */
const isMeasurement = (file: string) =>
  file.endsWith('.ts') && /^export (async function|function|const) run\b/m.test(readFileSync(`bench/${file}`, 'utf8'))

/** "firstSync.ts" is asked for as "first-sync". */
const nameOf = (file: string) => file.replace(/\.ts$/, '').replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)

const [name, ...options] = process.argv.slice(2)
const files = readdirSync('bench').filter(isMeasurement)
const file = files.find(one => nameOf(one) === name)
if (!file) {
  console.error(
    `${name ? `There is no measurement "${name}".` : 'Name a measurement: npm run bench -- NAME.'} There are: ${files.map(nameOf).join(', ')}.`,
  )
  process.exit(1)
}
const measurement: Measurement = await import(`../bench/${file}`)
await measurement.run(options)
process.exit(0)
