import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  plugins: [react()],
  test: {
    environment: 'jsdom',
    include: ['{app,sandbox,tools}/**/*.test.{ts,tsx}'],
    setupFiles: ['tools/jsdomGaps.ts'],
    restoreMocks: true,
    unstubGlobals: true,
  },
})
