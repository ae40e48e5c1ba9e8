import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { restoreActionTransform } from './action-transform.ts'
import { introducedTransformSaveBlockers } from './save-blockers.ts'
import { ActionTransformStructuralIssue, collectTransformStructuralIssues } from './transform-structure.ts'

/** A transform with one output for each text: request paths, or after "call" the parameters that a delegation fills. */
const transform = (outputs: readonly string[], parameters = 'count') =>
  Result.unwrap(
    restoreActionTransform({
      id: 'at_test',
      name: 'Test',
      category: 'verify',
      parameters: parameters.split(' ').map((name) => ({
        name,
        description: '',
        type: { kind: 'enum', values: ['a'] },
        required: true,
      })),
      outputs: outputs.map((text) => {
        const [first, ...names] = text.split(' ')
        if (first !== 'call') return { kind: 'direct', parameterMappings: text.split(' ').map(mapping), conditions: [] }
        const filled = names.map((parameterName) => ({ parameterName, source: { kind: 'static', value: 1 } }))
        return { kind: 'delegation', invocation: { target: { kind: 'unselected' }, arguments: filled } }
      }),
    }),
  )

/** A path behind "key:" is filled with a key of the output's resource. */
const mapping = (text: string) =>
  text.startsWith('key:')
    ? { kind: 'resourceKey', parameterName: text.slice(4) }
    : { kind: 'static', parameterName: text, value: 1 }

test.each([
  ['fields of their own', 'a b[0].c b[1].c', []],
  ['one field twice', 'a a a', [{ code: 'duplicateOutputParameterName', parameterName: 'a' }]],
  ['one field in other letters', 'userId userID', [{ code: 'duplicateOutputParameterName', parameterName: 'userID' }]],
  [
    'a field and a part of it',
    'a a.b',
    [{ code: 'conflictingOutputParameterPath', parentPath: 'a', childPath: 'a.b' }],
  ],
  [
    'a list that is an object elsewhere',
    'a[0] a.b',
    [{ code: 'conflictingOutputParameterContainerShape', arrayPath: 'a[0]', objectPath: 'a.b' }],
  ],
  ['an element inside an element', 'a[0].b[0]', [{ code: 'arrayIndexNotOnFirstStep', parameterName: 'a[0].b[0]' }]],
  [
    'a nested key without a resource',
    'key:a.b',
    [
      { code: 'resourceKeyNestedPath', parameterName: 'a.b' },
      { code: 'resourceKeyWithoutRef', parameterName: 'a.b', isActionSelected: false },
    ],
  ],
  [
    'a parameter of another transform twice',
    'call a b a',
    [{ code: 'duplicateDelegationTargetParameter', targetParameter: 'a' }],
  ],
])('an output that fills %s', (_, output, issues) => {
  const expected = issues.map((issue) => ({ ...issue, outputIndex: 1 }))
  expect(collectTransformStructuralIssues(transform(['fine', output]))).toEqual(expected)
})

test.each([
  ['a defect that was there stays', ['a a', 'b'], ['a a', 'c'], []],
  ['outputs change places', ['a a', 'b b.c'], ['b b.c', 'a a'], []],
  ['an output with an old defect gains a harmless field', ['a a'], ['a a b'], []],
  ['a field is filled a third time', ['a a'], ['a a a'], ['0 duplicateOutputParameterName']],
  ['one of two equal paths changes its letters', ['ab ab'], ['ab aB'], ['0 duplicateOutputParameterName']],
  ['an output gains a conflict', ['a', 'b b'], ['a a.c', 'b b'], ['0 conflictingOutputParameterPath']],
  ['a faulty output is copied', ['a a'], ['a a', 'a a'], ['1 duplicateOutputParameterName']],
  ['a faulty output moves and changes', ['b', 'a a'], ['a a c', 'b d'], []],
  ['a call fills a parameter twice', ['call a'], ['call a a'], ['0 duplicateDelegationTargetParameter']],
  ['a mapped output takes the place of a faulty call', ['call a a'], ['a a'], ['0 duplicateOutputParameterName']],
])('saving when %s', (_, before, after, blockers) => {
  const edited = transform(after)
  const issues = introducedTransformSaveBlockers(transform(before), edited, collectTransformStructuralIssues(edited))
  expect(issues.map((issue) => `${'outputIndex' in issue ? issue.outputIndex : ''} ${issue.code}`)).toEqual(blockers)
})

test('two faulty outputs need two that explain them, whichever is looked at first', () => {
  const edited = transform(['a a x', 'a a b b x'])
  const issues = collectTransformStructuralIssues(edited)
  expect(introducedTransformSaveBlockers(transform(['a a b b', 'a a']), edited, issues)).toEqual([])
  expect(introducedTransformSaveBlockers(transform(['a a b b']), edited, issues)).not.toEqual([])
})

test('a parameter name may be shared as often as before', () => {
  const blockersOf = (before: string, after: string) => {
    const edited = transform([], after)
    return introducedTransformSaveBlockers(transform([], before), edited, collectTransformStructuralIssues(edited))
  }
  expect(blockersOf('a a b', 'a a c')).toEqual([])
  expect(blockersOf('a a b', 'a a a')).toEqual([{ code: 'duplicateParameterName', parameterName: 'a' }])
})

test('unfinished outputs are reported and can be saved', () => {
  const edited = Result.unwrap(
    restoreActionTransform({
      id: 'at_test',
      name: 'Test',
      category: 'verify',
      parameters: [],
      outputs: [
        {
          kind: 'direct',
          parameterMappings: [{ kind: 'parameter', parameterName: 'a', sourceParameter: 'gone' }],
          conditions: [{ sourceParameter: 'gone', operator: 'eq', value: 1 }],
        },
        {
          kind: 'delegation',
          invocation: {
            target: { kind: 'unselected' },
            arguments: [
              { parameterName: 'a', source: { kind: 'parameter' } },
              { parameterName: 'b', source: { kind: 'parameter', sourceParameter: 'gone' } },
            ],
          },
        },
      ],
    }),
  )
  const issues = collectTransformStructuralIssues(edited)
  expect(issues).toEqual([
    { code: 'unknownSourceParameter', outputIndex: 0, sourceParameter: 'gone', parameterName: 'a' },
    { code: 'unknownSourceParameter', outputIndex: 0, conditionIndex: 0, sourceParameter: 'gone' },
    { code: 'unsetDelegationParameterBindingSource', outputIndex: 1, targetParameter: 'a' },
    { code: 'unknownDelegationParameterBindingSource', outputIndex: 1, targetParameter: 'b', sourceParameter: 'gone' },
  ])
  expect(issues.some(ActionTransformStructuralIssue.blocksSave)).toBe(false)
})
