import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'
import { packedFiles } from './tools/packedFiles.ts'
import { SlowestFirst } from './tools/slowestFirst.ts'
import './tools/zoneOfTests.ts'

/** Newer versions of Node have a `localStorage` of their own, which hides that of the unit tests' DOM. */
const WITHOUT_STORAGE = ['--no-experimental-webstorage'].filter(option =>
  process.allowedNodeEnvironmentFlags.has(option),
)

export default defineConfig({
  plugins: [react(), packedFiles],
  test: {
    environment: 'jsdom',
    execArgv: WITHOUT_STORAGE,
    include: ['{app,sandbox,tests,tools}/**/*.test.{ts,tsx}'],
    setupFiles: ['tools/jsdomGaps.ts', 'tools/longWaits.ts'],
    // Many tests begin with a device's whole first synchronisation, which takes seconds on a busy machine; some do so in
    // their hooks.
    testTimeout: 30_000,
    hookTimeout: 30_000,
    sequence: { sequencer: SlowestFirst },
    restoreMocks: true,
    unstubGlobals: true,
  },
})
