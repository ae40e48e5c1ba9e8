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
        // Real windows: one file after the other, so that none waits for another's browser.
        test: {
          name: 'browser',
          include: ['tests/browser/**/*.test.ts'],
          fileParallelism: false,
          testTimeout: 60_000,
          hookTimeout: 60_000,
          globalSetup: ['tests/browser/build-once.ts'],
        },
      },
    ],
  },
})
