/** Runs one measurement: `npm run bench -- NAME`. */
import '../tests/morePatience'
import { ensureChromium } from './chromium'
import { measurements } from './measurements'

interface Measurement {
  run(): Promise<void>
}

/**
 * The first two arguments are Node's own path and the script's.
 */
const [name] = process.argv.slice(2)
const file = measurements.get(name ?? '')
if (!file) {
  const problem = name ? `There is no measurement "${name}".` : 'Name a measurement: npm run bench -- NAME.'
  console.error(`${problem} There are: ${[...measurements.keys()].join(', ')}.`)
  // Leaves before Chromium is seen to or any measurement is loaded.
  process.exit(1)
}
ensureChromium()
const measurement: Measurement = await import(`../bench/${file}`)
try {
  await measurement.run()
  // Ends the process even if the measurement has left something open that would keep Node running.
  process.exit(0)
} catch (failure) {
  console.error(`"${name}" has failed:`, failure)
  process.exit(1)
}
