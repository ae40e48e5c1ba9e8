import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'
import { PATIENCE_MS } from './tests/browser/patience.ts'

const PURE_TESTS = ['src/core/**/*.test.ts', 'src/codegen/**/*.test.ts']

/** Some tests start whole programs, and the machine may be busy. */
const HANGING_TEST = 60_000

/** Only a failing test waits to the end for what it expects to come. */
const PATIENT_POLL = { poll: { timeout: HANGING_TEST / 2 } }

export default defineConfig({
  test: {
    projects: [
      {
        extends: true,
        // Pure code keeps no state between files, so the files share what they load: that is most of their time.
        test: { name: 'core', include: PURE_TESTS, isolate: false, expect: PATIENT_POLL, testTimeout: HANGING_TEST },
      },
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['src/**/*.test.{ts,tsx}', 'tools/**/*.test.ts', 'tests/**/*.test.ts'],
          exclude: [...PURE_TESTS, 'tests/browser/**'],
          expect: PATIENT_POLL,
          testTimeout: HANGING_TEST,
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
          expect: { poll: { timeout: PATIENCE_MS } },
          testTimeout: 3 * PATIENCE_MS,
          hookTimeout: PATIENCE_MS,
          globalSetup: ['tests/browser/browser-server.ts'],
        },
      },
    ],
  },
})
