import { availableParallelism } from 'node:os'
import { defineConfig } from '@playwright/test'
import { PATIENCE } from './tests/expect'
import { FOR_JOURNEYS, findChromium } from './tools/chromium'
import './tools/zoneOfTests'

/**
 * A journey, with its browser and its server, keeps one core busy, and one is left for everything else. Four at a time
 * get through on fewer cores too. Beyond eight the longest journeys alone decide.
 */
const WORKERS = Math.min(8, Math.max(4, availableParallelism() - 1))

/** Single journeys of these take minutes, and must not begin when all others end. */
const LONG = ['**/day/day.spec.ts', '**/everyState/*.spec.ts', '**/session.spec.ts', '**/soak/soak.spec.ts']

export default defineConfig({
  testDir: 'tests',
  projects: [
    { name: 'long', testMatch: LONG },
    { name: 'short', testMatch: '**/*.spec.ts', testIgnore: LONG },
  ],
  globalSetup: './tests/buildFirst.ts',
  outputDir: 'test-results/browser',
  fullyParallel: true,
  workers: WORKERS,
  timeout: 120_000,
  expect: { timeout: PATIENCE },
  forbidOnly: Boolean(process.env.CI),
  use: {
    viewport: { width: 1280, height: 800 },
    // Without a graphics card a turning wheel costs as much as the work.
    contextOptions: { reducedMotion: 'reduce' },
    launchOptions: { executablePath: findChromium(), args: FOR_JOURNEYS },
    screenshot: 'only-on-failure',
  },
})
