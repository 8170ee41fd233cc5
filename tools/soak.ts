/**
 * Kills the browser app at random moments over a bad network, and compares device and server:
 * `npm run soak -- --rounds 100 --lanes 3`. With `--screens` the work is done by the fields and buttons of registration
 * and consultation instead of calls of the services, and with `--tablet` on a tablet. A round is played again by
 * `npm run soak -- --seed 4711`, if chance plays along: what happens in each stands in `test-results/soak/` while it is
 * played, and stays there if it fails.
 * Each round has a server with other habits; `SANDBOX_HABITS=other` gives all of them the unusual ones.
 * `--lives 1000` plays many short stories without a browser, with `--seed` from that one on.
 */
import '../tests/morePatience'
import { randomInt } from 'node:crypto'
import { parseArgs } from 'node:util'
import { throughServices } from '../tests/soak/clinician'
import { HARMS } from '../tests/soak/comparison'
import { playLives } from '../tests/soak/lives/play'
import { throughScreens } from '../tests/soak/screens/way'
import { prepareSoak, type RoundResult } from '../tests/soak/soak'
import { buildAside } from './build'
import { ensureChromium } from './chromium'

const { values } = parseArgs({
  options: {
    lives: { type: 'string' },
    rounds: { type: 'string' },
    seed: { type: 'string' },
    lanes: { type: 'string' },
    screens: { type: 'boolean' },
    tablet: { type: 'boolean' },
  },
})

function wholeNumber(name: 'lives' | 'rounds' | 'seed' | 'lanes', otherwise: number): number {
  const value = Number(values[name] ?? otherwise)
  if (Number.isSafeInteger(value) && value > 0) return value
  console.error(`--${name} takes a whole number above 0.`)
  process.exit(1)
}

const firstSeed = wholeNumber('seed', randomInt(1, 1_000_000))
const rounds = wholeNumber('rounds', values.seed ? 1 : 10)
const lanes = wholeNumber('lanes', 3)

if (values.lives) {
  const { passed, failures } = await playLives(firstSeed, wholeNumber('lives', 1), lanes)
  for (const failure of failures) console.log(`${failure}\n`)
  console.log(`lives: ${passed} passed, ${failures.length} failed, from seed ${firstSeed}`)
  process.exit(failures.length || !passed ? 1 : 0)
}

const describe = (work: RoundResult['work']) =>
  Object.entries(work)
    .map(([what, count]) => `${count} ${what}`)
    .join(', ')

const way = ['screens', 'tablet'].filter(name => name in values).map(name => ` --${name}`)

function tell({ seed, seconds, findings, habits, work, failure, story }: RoundResult): void {
  const isGood = findings.length === 0 && !failure
  const server = habits.length ? `; server ${habits.join(', ')}` : ''
  console.log(`seed ${seed} ${isGood ? 'passed' : 'FAILED'} after ${seconds} s (${describe(work)}${server})`)
  for (const { harm, text } of findings) console.log(`  ${harm} - ${text}`)
  if (failure) console.log('  The round broke off.', failure)
  if (!isGood) console.log(`  What happened: ${story}. Play it again: npm run soak --${way.join('')} --seed ${seed}`)
}

const isTablet = values.tablet ?? false
ensureChromium()
const soak = await prepareSoak(
  values.screens ? throughScreens(await buildAside(), isTablet) : throughServices(isTablet),
)
const seeds = Array.from({ length: rounds }, (_, number) => firstSeed + number).values()
const results: RoundResult[] = []
async function playLane(): Promise<void> {
  for (const seed of seeds) {
    const result = await soak.play(seed)
    results.push(result)
    tell(result)
  }
}
await Promise.all(Array.from({ length: lanes }, playLane))
await soak.close()

const findings = results.flatMap(result => result.findings)
const broken = results.filter(({ failure }) => failure).length
console.log(`rounds: ${rounds - broken}${broken ? `, and ${broken} that broke off` : ''}`)
for (const harm of HARMS) console.log(`${harm}: ${findings.filter(finding => finding.harm === harm).length}`)
process.exit(findings.length || broken ? 1 : 0)
