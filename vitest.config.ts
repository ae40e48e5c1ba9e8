import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'
import { PATIENCE_MS } from './tests/browser/patience.ts'

const PURE_TESTS = ['src/core/**/*.test.ts', 'src/codegen/**/*.test.ts']

/** Some tests start whole programs or try hundreds of projects, and the machine may be busy. */
const PATIENT = {
  expect: { poll: { timeout: PATIENCE_MS } },
  testTimeout: 3 * PATIENCE_MS,
  hookTimeout: PATIENCE_MS,
}

export default defineConfig({
  test: {
    projects: [
      {
        extends: true,
        // Pure code keeps no state between files, so the files share what they load: that is most of their time.
        test: { ...PATIENT, name: 'core', include: PURE_TESTS, isolate: false },
      },
      {
        extends: true,
        test: {
          ...PATIENT,
          name: 'unit',
          include: ['src/**/*.test.{ts,tsx}', 'tools/**/*.test.ts', 'tests/**/*.test.ts'],
          exclude: [...PURE_TESTS, 'tests/browser/**', 'tests/csharp/**'],
        },
      },
      {
        extends: true,
        // What compiles C# and runs it, apart from the others because of its time.
        test: { ...PATIENT, name: 'csharp', include: ['tests/csharp/**/*.test.ts'] },
      },
      {
        extends: true,
        // One file after the other; the tests of a file run at once, one for each core.
        test: {
          ...PATIENT,
          name: 'browser',
          include: ['tests/browser/**/*.test.ts'],
          fileParallelism: false,
          maxConcurrency: availableParallelism(),
          globalSetup: ['tests/browser/browser-server.ts'],
        },
      },
    ],
  },
})
