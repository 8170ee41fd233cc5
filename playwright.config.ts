import { defineConfig } from '@playwright/test'
import { PATIENCE } from './tests/expect'
import { findChromium, QUIET } from './tools/chromium'

export default defineConfig({
  testDir: 'tests',
  testMatch: '**/*.spec.ts',
  globalSetup: './tests/buildFirst.ts',
  outputDir: 'test-results/browser',
  fullyParallel: true,
  workers: 4,
  timeout: 120_000,
  expect: { timeout: PATIENCE },
  forbidOnly: Boolean(process.env.CI),
  use: {
    viewport: { width: 1280, height: 800 },
    launchOptions: { executablePath: findChromium(), args: [...QUIET, '--disable-gpu'] },
    screenshot: 'only-on-failure',
  },
})
