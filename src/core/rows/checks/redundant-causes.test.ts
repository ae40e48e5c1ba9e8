import { expect, test } from 'vitest'
import type { CompositeKeyFailureReason } from '#core/rows/identity/keys/composite-key-failure.ts'
import type { InstanceCellCauseKind, ReadBy } from './cell-causes.ts'
import { dropRedundantKeyCauses } from './redundant-causes.ts'

/** What the choice among causes reads of one. */
type Cause = { readonly kind: string; readonly reason?: string; readonly readBy?: string }

const cause = (kind: string, fields: Omit<Cause, 'kind'> = {}): Cause => ({ kind, ...fields })

const key = (reason: string, readBy = 'deploy') => cause('compositeKeyValueInvalid', { reason, readBy })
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

/** Records, so that a new member of one of the sets does not compile until it is tried here too. */
const REASONS: Readonly<Record<CompositeKeyFailureReason, true>> = {
  missingOrUnsupportedType: true,
  empty: true,
  unknownMember: true,
  delimiterNotAllowed: true,
  invalidIdGrammar: true,
  refTargetMissing: true,
  refTargetAmbiguous: true,
  refTargetConflicted: true,
  refTargetNotSent: true,
  refTargetTypeOutsideDependencies: true,
  refTargetTypeUnresolved: true,
  refTargetKeyInvalid: true,
  refCycle: true,
}
const READERS: Readonly<Record<ReadBy, true>> = {
  none: true,
  unchecked: true,
  generation: true,
  deploy: true,
  deploySendsAsAuthored: true,
}
const OTHERS: Readonly<Record<Exclude<InstanceCellCauseKind, `${string}ompositeKeyValueInvalid`>, true>> = {
  valueTypeMismatch: true,
  enumValueNotAllowed: true,
  notActionLiteral: true,
  notAList: true,
  localizedTextInvalid: true,
  refIdInvalid: true,
  missingRef: true,
  refTargetNotSent: true,
  refTargetOutsideDependencies: true,
  refTargetTypeOutsideDependencies: true,
  dependencyTypeUncomposable: true,
  ambiguousRef: true,
  duplicateId: true,
  singleEntryFixedId: true,
  electedSingleEntryFixedId: true,
  compositeKeyIdDrift: true,
  electedKeyDuplicateId: true,
  electedKeyStoredIdShadowed: true,
  deployIdSharedAcrossPackages: true,
  replacesRow: true,
  unknownAuthoredProperty: true,
  unknownOverriddenProperty: true,
  authoredValueOutsideDeployView: true,
  overriddenPropertyOutsideDeployView: true,
  writerViewUnreadable: true,
  packageMovesDeployView: true,
  elementNotAnObject: true,
  elementUnknownProperty: true,
  elementKeyMissing: true,
  elementKeyNotSingleValue: true,
  elementKeyContainsDelimiter: true,
  elementIdInvalid: true,
  duplicateElementKey: true,
  required: true,
  assetValueUnwritable: true,
  inlineTypeUnresolved: true,
  valueOutOfRange: true,
  idNotNumber: true,
  storedActionInvalid: true,
  disputedValue: true,
  transformArgumentEmpty: true,
  catalogRequired: true,
  catalogRequiredUnbound: true,
}

test('no cell loses its last cause', () => {
  const readers = Object.keys(READERS)
  const keys = Object.keys(REASONS).flatMap((reason) => [
    elected(reason),
    ...readers.map((readBy) => key(reason, readBy)),
  ])
  const others = [...keys, ...Object.keys(OTHERS).flatMap((kind) => readers.map((readBy) => cause(kind, { readBy })))]
  const pairs = keys.flatMap((first) =>
    others.flatMap((other) => [
      [first, other],
      [other, first],
    ]),
  )
  const groups = keys.map((first) => [missing, first, required, elected('refTargetMissing')])
  expect([...pairs, ...groups].filter((causes) => keptOf(...causes).length === 0)).toEqual([])
})
