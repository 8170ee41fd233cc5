/**
 * Everything that must hold before a change lands: types, style, unit and component tests, and journeys in a real
 * browser.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { ensureChromium } from './chromium'

const RESULTS = 'test-results'

interface Count {
  passed: number
  failed: number
}

const run = (command: string, options: readonly string[], env: Record<string, string> = {}) =>
  spawnSync(command, options, { stdio: 'inherit', env: { ...process.env, ...env } }).status === 0
const runNode = (...options: readonly string[]) => run(process.execPath, options)

/** A run that broke off before it wrote its results counts as one failure. */
function countOf<Report>(file: string, succeeded: boolean, read: (report: Report) => Count): Count {
  const count = existsSync(file) ? read(JSON.parse(readFileSync(file, 'utf8'))) : { passed: 0, failed: 0 }
  return succeeded || count.failed > 0 ? count : { ...count, failed: 1 }
}

function unitTests(): Count {
  const file = `${RESULTS}/unit.json`
  const succeeded = runNode(
    'node_modules/vitest/vitest.mjs',
    'run',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${file}`,
  )
  return countOf(file, succeeded, (report: { numPassedTests: number; numFailedTests: number }) => ({
    passed: report.numPassedTests,
    failed: report.numFailedTests,
  }))
}

function browserTests(): Count {
  const file = `${RESULTS}/browser.json`
  const succeeded = run(process.execPath, ['node_modules/@playwright/test/cli.js', 'test', '--reporter=list,json'], {
    PLAYWRIGHT_JSON_OUTPUT_NAME: file,
  })
  return countOf(file, succeeded, ({ stats }: { stats: { expected: number; flaky: number; unexpected: number } }) => ({
    passed: stats.expected + stats.flaky,
    failed: stats.unexpected,
  }))
}

rmSync(RESULTS, { recursive: true, force: true })
mkdirSync(RESULTS)
ensureChromium()
// Beside the unit tests, which leave some of the machine idle while they begin and end.
const linted = once(spawn(process.execPath, ['tools/run.js', 'lint'], { stdio: 'inherit' }), 'exit')
const unit = unitTests()
const clean = (await linted)[0] === 0
const browser = browserTests()
const failed = unit.failed + browser.failed + (clean ? 0 : 1)
if (!clean) console.log('Types, style or the direction of imports need a look: see above.')
console.log(`${unit.passed + browser.passed} passed, ${failed} failed`)
process.exit(failed === 0 ? 0 : 1)
