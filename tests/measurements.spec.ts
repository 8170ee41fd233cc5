import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { expect, test } from '@playwright/test'
import { measurements } from '../tools/measurements'

const run = promisify(execFile)
const env = { ...process.env, MEASURE_IN_MINIATURE: 'yes' }

// A browser that is stopped and continued fifty times a second may die of it, which says nothing of the measurement.
test.describe.configure({ retries: 1, timeout: 620_000 })

for (const name of measurements.keys())
  test(`"${name}" still finds what it measures`, async () => {
    const { stdout } = await run(process.execPath, ['tools/run.js', 'bench', name], { env, timeout: 600_000 })
    expect(stdout).toMatch(/: [\d.]+ \w+\n/)
  })
