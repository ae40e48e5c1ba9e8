import { afterEach, expect } from 'vitest'
import { beforeGarbageCollection } from '#fixtures/collect-garbage.ts'
import { auditAnswers, forgetAnswers } from './audited-identity-cache.ts'

declare module 'vitest' {
  interface TaskMeta {
    auditedAnswers?: number
  }
}

beforeGarbageCollection.add(forgetAnswers)

/** Not while it runs: some tests count how often something is computed. */
afterEach(({ task }) => {
  const { count, faults } = auditAnswers()
  task.meta.auditedAnswers = count
  expect(faults).toEqual([])
})
