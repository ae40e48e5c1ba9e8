import { expect, test } from 'vitest'
import type { InstanceCellCauseKind, ReadBy } from './cell-causes.ts'
import { dropRedundantKeyCauses } from './redundant-causes.ts'

/** What the choice among causes reads of one. */
type Cause = { readonly kind: InstanceCellCauseKind; readonly reason?: string; readonly readBy?: ReadBy }

const cause = (kind: InstanceCellCauseKind, fields: Omit<Cause, 'kind'> = {}): Cause => ({ kind, ...fields })

const key = (reason: string, readBy: ReadBy = 'deploy') => cause('compositeKeyValueInvalid', { reason, readBy })
const elected = (reason: string) => cause('electedCompositeKeyValueInvalid', { reason, readBy: 'deploy' })

const errorsOf = (...causes: readonly Cause[]) =>
  causes.map((found) => ({
    kind: 'cell',
    instanceId: 'sword',
    rowKey: 'row_sword',
    propertyId: 'prop_code',
    cause: found,
  }))

const keptOf = (...causes: readonly Cause[]) => dropRedundantKeyCauses(errorsOf(...causes)).map((error) => error.cause)

const missing = cause('missingRef', { readBy: 'deploy' })
const required = cause('required')

test.each<[string, readonly Cause[], readonly number[]]>([
  ['a key failure instead of the reference that it states', [missing, key('refTargetMissing')], [1]],
  ['a reference instead of a key failure that nobody reads', [missing, key('refTargetMissing', 'none')], [0]],
  ['the missing value instead of the empty member', [key('empty'), required], [1]],
  ['one of two keys that fail alike', [elected('empty'), key('empty')], [1]],
  ['both causes that say different things', [key('refCycle'), required], [0, 1]],
  [
    'the blocking cause beside a notice that says the same',
    [cause('missingRef', { readBy: 'none' }), elected('refTargetMissing')],
    [0, 1],
  ],
])('a cell shows %s', (_, causes, kept) => {
  expect(keptOf(...causes)).toEqual(kept.map((index) => causes[index]))
})

test('causes of other cells and inside lists are left alone', () => {
  const [name, element] = errorsOf(required, required)
  const errors = [
    ...errorsOf(key('empty')),
    { ...name, kind: 'cell', propertyId: 'prop_name' },
    { ...element, kind: 'cell', element: { path: [] } },
    { kind: 'type' },
  ]
  expect(dropRedundantKeyCauses(errors)).toBe(errors)
})

const REASONS = [
  'missingOrUnsupportedType',
  'empty',
  'delimiterNotAllowed',
  'invalidIdGrammar',
  'refTargetMissing',
  'refTargetAmbiguous',
  'refTargetConflicted',
  'refTargetNotSent',
  'refTargetTypeOutsideDependencies',
  'refTargetTypeUnresolved',
  'refTargetKeyInvalid',
  'refCycle',
]
const READERS: readonly ReadBy[] = ['none', 'unchecked', 'generation', 'deploy', 'deploySendsAsAuthored']
const OTHERS: readonly InstanceCellCauseKind[] = [
  'required',
  'valueTypeMismatch',
  'enumValueNotAllowed',
  'notActionLiteral',
  'notAList',
  'localizedTextInvalid',
  'refIdInvalid',
  'missingRef',
  'refTargetNotSent',
  'refTargetOutsideDependencies',
  'refTargetTypeOutsideDependencies',
  'dependencyTypeUncomposable',
  'ambiguousRef',
  'duplicateId',
  'compositeKeyIdDrift',
  'electedKeyDuplicateId',
  'electedKeyStoredIdShadowed',
  'packageMovesDeployView',
  'catalogRequired',
]

test('no cell loses its last cause', () => {
  const keys = REASONS.flatMap((reason) => [elected(reason), ...READERS.map((readBy) => key(reason, readBy))])
  const others = [...keys, ...OTHERS.flatMap((kind) => READERS.map((readBy) => cause(kind, { readBy })))]
  const pairs = keys.flatMap((first) =>
    others.flatMap((other) => [
      [first, other],
      [other, first],
    ]),
  )
  const groups = keys.map((first) => [missing, first, required, elected('refTargetMissing')])
  expect([...pairs, ...groups].filter((causes) => keptOf(...causes).length === 0)).toEqual([])
})
