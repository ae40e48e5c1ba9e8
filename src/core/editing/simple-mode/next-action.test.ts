/*
 * Checks which single step is proposed for each state of a project, and so the order in which the
 * steps take precedence.
 */
import { expect, test } from 'vitest'
import { computeSimpleNextAction } from './next-action.ts'

/**
 * The cases need only counts, so objects with a `length` take the place of the lists.
 */
const preflight = (required: number, blocking: number) => ({
  requiredMasterDataEntries: { length: required },
  blockingEntries: { length: blocking },
})

/**
 * Nothing is left to do in this state, so each case names only what differs from it.
 */
const READY = {
  featureSelected: true,
  deployPreflight: preflight(0, 0),
  fixableErrorCount: 0,
  masterDataReviewed: true,
  publishRefusal: undefined,
} as const

// Errors come before the review of master data only while an entry blocks: 1 blocking entry and 4
// errors give `fixErrors`, but 3 errors without one give `reviewMasterData`.
test.each<[string, Partial<Parameters<typeof computeSimpleNextAction>[0]>, object | undefined]>([
  ['no feature', { featureSelected: false }, { kind: 'addFeature' }],
  ['no forecast yet, 5 errors', { deployPreflight: undefined, fixableErrorCount: 5 }, undefined],
  [
    '2 required entries and 1 blocking one',
    { deployPreflight: preflight(2, 1) },
    { kind: 'completeRequiredMasterData', count: 2 },
  ],
  [
    '1 blocking entry, nothing to correct',
    { deployPreflight: preflight(0, 1), masterDataReviewed: false },
    { kind: 'fixDeploymentIssues', count: 1 },
  ],
  [
    '1 blocking entry, 4 errors, a table that waits',
    { deployPreflight: preflight(0, 1), fixableErrorCount: 4, masterDataReviewed: false },
    { kind: 'fixErrors', count: 4 },
  ],
  ['a table that waits, 3 errors', { fixableErrorCount: 3, masterDataReviewed: false }, { kind: 'reviewMasterData' }],
  ['3 errors that keep nothing back', { fixableErrorCount: 3 }, { kind: 'fixErrors', count: 3 }],
  [
    'a project that is not whole',
    { publishRefusal: 'deployRefused' },
    { kind: 'reviewPublishRefusal', refusal: 'deployRefused' },
  ],
  ['nothing left to do', {}, { kind: 'publish' }],
])('what comes next with %s', (_, state, action) => {
  // The case is spread last, so even an explicit `undefined` replaces the value in `READY`.
  expect(computeSimpleNextAction({ ...READY, ...state })).toEqual(action)
})
