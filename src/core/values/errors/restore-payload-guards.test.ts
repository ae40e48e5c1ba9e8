/*
 * Pins which unknown values the guards accept as a restore problem, a restore failure or a refusal
 * inside a restore cause. The tables set accepted values beside near misses, such as one field too
 * many or a missing cause, so a guard that grows laxer or stricter fails here. The last test
 * bounds how deep refusals may nest.
 */
import { expect, test } from 'vitest'
import { ApplicationError, RestoreFailure } from './application-error.ts'
import { isMappedRestoreRefusal, isRestoreProblem, MAX_REFUSAL_DEPTH } from './restore-payload-guards.ts'

/**
 * Accepted because the duplicate stands after the first, 2 after 0; two refused cases spread this
 * record and change or add one field.
 */
const duplicateKey = { kind: 'duplicateKey', key: 'a', firstIndex: 0, duplicateIndex: 2 }
const loop: Record<string, unknown> = {}
// An object that holds itself makes JSON.stringify throw, so it has no JSON form.
loop.self = loop

test.each([
  ['a duplicate key', duplicateKey, true],
  ['a duplicate at the place of the first', { ...duplicateKey, duplicateIndex: 0 }, false],
  ['an extra field', { ...duplicateKey, value: 1 }, false],
  ['a found null', { kind: 'invalidField', expected: 'text', value: null }, true],
  ['a value that is no JSON', { kind: 'invalidValue', reason: 'circularReference', value: loop }, false],
  ['an unknown kind', { kind: 'other' }, false],
  ['no object', null, false],
])('isRestoreProblem judges %s', (_, value, expected) => {
  expect(isRestoreProblem(value)).toBe(expected)
})

/**
 * Only an invalidField gets `expected`; for another kind the spread of false adds nothing, and the
 * problem is its kind alone.
 */
const frame = (kind: string) => ({
  path: ['packages', 1],
  problem: { kind, ...(kind === 'invalidField' && { expected: 'text' }) },
})
/**
 * Goes only with an invalidComposition, which needs a cause; the same cause beside an invalidField
 * makes the failure unacceptable.
 */
const cause = { kind: 'refusal', error: ApplicationError.notFound('Package', 'game') }

test.each([
  ['a refused field', { frame: frame('invalidField'), file: 'project.json' }, true],
  ['a field too many', { frame: frame('invalidField'), stack: 'x' }, false],
  ['a refused field with a cause', { frame: frame('invalidField'), cause }, false],
  ['a refused composition', { frame: frame('invalidComposition'), cause }, true],
  ['a refused composition without a cause', { frame: frame('invalidComposition') }, false],
  [
    'a cause known by its kind',
    { frame: frame('invalidComposition'), cause: { kind: 'unrecognized', causeKind: 'x' } },
    true,
  ],
  ['a package without a name', { frame: frame('invalidField'), package: { packageId: 'game' } }, false],
])('RestoreFailure.is judges %s', (_, value, expected) => {
  expect(RestoreFailure.is(value)).toBe(expected)
})

test.each([
  ['texts only', ApplicationError.storageError('Disk full'), true],
  ['a number in place of a text', { kind: 'notFound', resourceType: 'Package', id: 3 }, false],
  ['a validation error with its cause', { kind: 'validationError', code: 'duplicate', cause: {} }, true],
  ['a validation error without a cause', { kind: 'validationError', code: 'duplicate' }, false],
  ['an empty list of binding errors', { kind: 'bindingValidationFailed', errors: [] }, false],
  [
    'a binding error',
    { kind: 'bindingValidationFailed', errors: [{ kind: 'global', code: 'schemaUnresolved' }] },
    true,
  ],
  [
    'a binding error without a code behind a good one',
    { kind: 'bindingValidationFailed', errors: [{ kind: 'global', code: 'schemaUnresolved' }, { kind: 'global' }] },
    false,
  ],
  ['a kind that cannot be a refusal', ApplicationError.restoreFailed({}), false],
])('a refusal inside a restore cause: %s', (_, value, expected) => {
  expect(isMappedRestoreRefusal(value, 0)).toBe(expected)
})

test('refusals nest down to the limit, and a refusal that holds itself is refused', () => {
  // The argument counts the wrappers: nested(1) is one structuralProblems around a storageError.
  // MAX_REFUSAL_DEPTH wrappers still pass, one more does not.
  const nested = (depth: number): unknown =>
    depth === 0 ? ApplicationError.storageError('x') : { kind: 'structuralProblems', errors: [nested(depth - 1)] }
  expect(isMappedRestoreRefusal(nested(MAX_REFUSAL_DEPTH), 0)).toBe(true)
  expect(isMappedRestoreRefusal(nested(MAX_REFUSAL_DEPTH + 1), 0)).toBe(false)
  // The list is filled after the object exists, so that the refusal can contain itself; walking it
  // without a bound would never end.
  const errors: unknown[] = []
  const circular = { kind: 'structuralProblems', errors }
  errors.push(circular)
  expect(isMappedRestoreRefusal(circular, 0)).toBe(false)
})
