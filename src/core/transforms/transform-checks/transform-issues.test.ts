/*
 * Checks how transform issues are listed and graded. The first test passes a shuffled list to
 * `canonicalizeActionTransformIssues` and compares the whole result, so order, duplicates and
 * merging are checked together. The table test passes one error at a time to
 * `gradeTransformValidationIssue`. Both take their errors from small factories that fix whatever a
 * case does not depend on.
 */
import { expect, test } from 'vitest'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import {
  canonicalizeActionTransformIssues,
  gradeTransformValidationIssue,
  type TransformValidationIssue,
} from './transform-issues.ts'
import type { TransformValidationError } from './transform-validation-error.ts'

const mappingAt = (outputIndex: number, requestParameter: string) => ({
  kind: 'mapping' as const,
  outputIndex,
  requestParameter: BindingParameterPath.trusted(requestParameter),
  actionName: UnverifiedKvxActionName('KvxShop:AcquirePurchaseByUserId'),
})

/**
 * Each call returns a new object, so two equal errors are recognised as duplicates by their
 * canonical content, not by reference.
 */
const unknownParameter = (outputIndex: number, stepName: string): TransformValidationError => ({
  kind: 'unknownActionParameter',
  where: mappingAt(outputIndex, stepName),
  stepName,
})

const issueOf = (
  error: TransformValidationError,
  phase: 'delegationResolution' | 'catalogValidation' = 'catalogValidation',
): TransformValidationIssue => ({ phase, error, blocking: true })

test('issues are listed by phase, output, kind and place, and none twice', () => {
  const circular: TransformValidationError = {
    kind: 'argumentCircularReference',
    where: { kind: 'parameter', parameter: TransformParameterName.trusted('reward') },
  }
  // First in the input but last in the result: a parameter place counts as output -1, so only the
  // phase, compared before the output, puts it behind the mappings.
  const argument: TransformValidationIssue = {
    phase: 'argumentValidation',
    error: circular,
    blocking: true,
    argumentIndexPath: [0],
    isArgumentSet: false,
  }
  // A transform place also counts as output -1 and so precedes output 0 within the same phase.
  const unresolved: TransformValidationError = {
    kind: 'structural',
    where: { kind: 'transform' },
    error: { code: 'duplicateParameterName', parameterName: TransformParameterName.trusted('a') },
  }
  // Shares output 0 and parameter `b` with an unknown parameter below, so the kind alone decides:
  // `unknownActionParameter` sorts before `unknownInnerModel`.
  const invalidModel = { kind: 'unknownInnerModel', where: mappingAt(0, 'b'), catalogType: 'shop::Cost' } as const
  const listed = canonicalizeActionTransformIssues(
    [
      argument,
      issueOf(unknownParameter(10, 'a')),
      issueOf(invalidModel),
      issueOf(unknownParameter(2, 'a')),
      issueOf(unknownParameter(0, 'b')),
      issueOf(unknownParameter(0, 'a')),
      issueOf(unresolved),
      issueOf(unknownParameter(10, 'a'), 'delegationResolution'),
    ],
    (first) => ({ ...first, toleratedOnSave: true as const }),
  )
  // The merge keeps the first issue met, and with it `catalogValidation`. Had the phase of the
  // second been kept, this entry would lead the list. Output 10 also has to follow output 2, which
  // a comparison as text would reverse.
  const merged = { ...issueOf(unknownParameter(10, 'a')), toleratedOnSave: true }
  expect(listed).toEqual([
    issueOf(unresolved),
    issueOf(unknownParameter(0, 'a')),
    issueOf(unknownParameter(0, 'b')),
    issueOf(invalidModel),
    issueOf(unknownParameter(2, 'a')),
    merged,
    argument,
  ])
})

const mismatch = (severity: 'error' | 'warning'): TransformValidationError => ({
  kind: 'parameterTypeMismatch',
  where: mappingAt(0, 'count'),
  sourceParameter: TransformParameterName.trusted('count'),
  severity,
  actualType: { kind: 'text', text: 'string' },
  expectedType: 'int64',
  enumValueSet: false,
})

const structural = (
  error: Extract<TransformValidationError, { readonly kind: 'structural' }>['error'],
): TransformValidationError => ({ kind: 'structural', where: { kind: 'transform' }, error })

const tolerated = { blocking: true, toleratedOnSave: true }
const count = TransformParameterName.trusted('count')

// The flag works in opposite directions: inside a called transform a type mismatch goes from
// tolerated to blocking, a duplicate name from blocking to tolerated.
test.each<[string, TransformValidationError, boolean, object]>([
  ['a type that does not fit', mismatch('error'), false, tolerated],
  ['a type that does not fit in a called transform', mismatch('error'), true, { blocking: true }],
  ['a text for an enumeration', mismatch('warning'), false, { blocking: false }],
  ['a field that the action lacks', unknownParameter(0, 'a'), false, { blocking: true }],
  [
    'a name given twice',
    structural({ code: 'duplicateParameterName', parameterName: count }),
    false,
    { blocking: true },
  ],
  [
    'the same in a called transform',
    structural({ code: 'duplicateParameterName', parameterName: count }),
    true,
    tolerated,
  ],
  [
    'an argument that is still open',
    structural({ code: 'unsetDelegationParameterBindingSource', outputIndex: 0, targetParameter: count }),
    false,
    { blocking: false, isUnfinished: true },
  ],
])('the grade of %s', (_, error, inDelegationTarget, expected) => {
  // `toEqual` fails on an extra key that has a value, so `{ blocking: true }` also proves that
  // `toleratedOnSave` is absent. The phase matters only for type mismatches of severity `error`,
  // which block in the other phases.
  expect(gradeTransformValidationIssue({ phase: 'catalogValidation', error, inDelegationTarget })).toEqual(expected)
})
