import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['src/**/*.test.{ts,tsx}', 'tools/**/*.test.ts', 'tests/**/*.test.ts'],
          exclude: ['tests/browser/**'],
          // Only for tests that hang: some start whole programs, and the machine may be busy.
          testTimeout: 60_000,
        },
      },
      {
        extends: true,
        // One file after the other; the tests of a file run at once, one for each core.
        test: {
          name: 'browser',
          include: ['tests/browser/**/*.test.ts'],
          fileParallelism: false,
          maxConcurrency: availableParallelism(),
          expect: { poll: { timeout: 30_000 } },
          testTimeout: 180_000,
          hookTimeout: 60_000,
          globalSetup: ['tests/browser/browser-server.ts'],
        },
      },
    ],
  },
})
