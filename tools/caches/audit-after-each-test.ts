import { afterEach, expect } from 'vitest'
import { auditAnswers } from './audited-identity-cache.ts'

declare module 'vitest' {
  interface TaskMeta {
    auditedAnswers?: number
  }
}

/** Not while it runs: some tests count how often something is computed. */
afterEach(({ task }) => {
  const { count, faults } = auditAnswers()
  task.meta.auditedAnswers = count
  expect(faults).toEqual([])
})
