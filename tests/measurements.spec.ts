import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { expect, test } from '@playwright/test'
import { measurements } from '../tools/measurements'

const run = promisify(execFile)
const env = { ...process.env, MEASURE_IN_MINIATURE: 'yes' }

for (const name of measurements.keys())
  test(`"${name}" still finds what it measures`, async () => {
    test.setTimeout(300_000)
    const { stdout } = await run(process.execPath, ['tools/run.js', 'bench', name], { env })
    expect(stdout).toMatch(/: [\d.]+ \w+\n/)
  })
