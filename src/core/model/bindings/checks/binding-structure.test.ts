import { expect, test } from 'vitest'
import { restoreBinding } from '#core/model/bindings/restore-binding.ts'
import { TransformDecodeBinding } from '#core/model/bindings/user-data/transform-decode-binding.ts'
import { Result } from '#core/values/result.ts'
import { STORED_BINDINGS } from '#fixtures/stored-bindings.ts'
import { collectStructuralErrors, collectStructuralMutationErrors } from './binding-structure.ts'

const { zuqRef, modelArrayDecode, elementProjection, transformDecode, domainProperties } = STORED_BINDINGS
const binding = (stored: object) => Result.unwrap(restoreBinding(stored))

const keys = (...names: string[]) => ({
  ...zuqRef,
  keyMappings: names.map((extractedKeyName) => ({ ...zuqRef.keyMappings[0], extractedKeyName })),
})
const fields = (...names: string[]) => names.map((name) => ({ fieldName: 'count', targetPropertyId: `prop_${name}` }))
const decoded = (...names: string[]) => ({ ...modelArrayDecode, fieldMappings: fields(...names) })

const selectors = elementProjection.entries[0]?.selectors
const element = (...names: string[]) => ({ selectors, projections: fields(...names) })
const unselected = (...names: string[]) => ({ selectors: [], projections: fields(...names) })
const projected = (...entries: object[]) => ({ ...elementProjection, entries })

const calling = (transformId: string, ...names: string[]) => ({
  target: { kind: 'selected', transformPackageId: 'base', transformId },
  arguments: names.map((parameterName) => ({ parameterName, source: { kind: 'static', value: 1 } })),
})
const actions = (...entries: object[]) => ({ ...transformDecode, entries })

test.each([
  [
    'a key name that a third mapping repeats',
    keys('a', 'a'),
    keys('a', 'a', 'a'),
    [{ code: 'duplicateExtractedZuqKey', extractedKeyName: 'a', entryIndex: 2 }],
  ],
  ['no old duplicate', keys('a', 'a'), { ...keys('a', 'a'), zuqFormat: 'zuq:other' }, []],
  [
    'blank key names, which repeat nothing',
    keys(' '),
    keys(' ', '', ''),
    [1, 2].map((entryIndex) => ({ code: 'requiredFieldBlank', field: 'extractedKeyName', entryIndex })),
  ],
  [
    'a property that two fields fill',
    decoded('a'),
    decoded('a', 'b', 'a'),
    [{ code: 'duplicateTargetProperty', targetPropertyId: 'prop_a', entryIndex: 2 }],
  ],
  ['no old empty list', { ...domainProperties, sources: [] }, { ...domainProperties, sources: [] }, []],
  ['no old empty list of a decoder', decoded(), decoded(), []],
  [
    'a property that two elements fill',
    projected(element('a')),
    projected(element('a'), element('b', 'a')),
    [{ code: 'duplicateTargetProperty', targetPropertyId: 'prop_a', entryIndex: 1 }],
  ],
  [
    'no faulty element that only moved',
    projected(unselected('a'), element('b')),
    projected(element('b'), unselected('a')),
    [],
  ],
  [
    'a second element without selectors',
    projected(unselected('a'), element('b')),
    projected(unselected('a'), unselected('b')),
    [{ code: 'requiredCollectionEmpty', collection: 'selectors', entryIndex: 1 }],
  ],
  [
    'an argument more of a parameter',
    actions(calling('at_give', 'a', 'a')),
    actions(calling('at_give', 'a', 'a', 'a')),
    [{ code: 'duplicateTransformArgument', argumentName: 'a', entryIndex: 0 }],
  ],
  [
    'no old duplicate of a call whose transform was exchanged',
    actions(calling('at_give', 'a', 'a')),
    actions(calling('at_take', 'a', 'a')),
    [],
  ],
  [
    'no old duplicate when two calls of one transform change',
    actions(calling('at_give', 'a', 'a'), calling('at_give', 'b')),
    actions(calling('at_give', 'c'), calling('at_give', 'a', 'a', 'b')),
    [],
  ],
  [
    'a further call with a duplicate',
    actions(calling('at_give', 'a', 'a')),
    actions(calling('at_give', 'a', 'a'), calling('at_give', 'a', 'a')),
    [{ code: 'duplicateTransformArgument', argumentName: 'a', entryIndex: 1 }],
  ],
])('an edit adds %s', (_, previous, next, expected) => {
  const errors = collectStructuralMutationErrors(binding(previous), binding(next))
  expect(errors).toHaveLength(expected.length)
  expect(errors).toMatchObject(expected)
})

test.each([
  [{ ...keys(), zuqFormat: ' ' }, ['keyMappings', 'zuqFormat']],
  [decoded(), ['fieldMappings']],
  [projected(), ['entries']],
  [projected({ selectors: [], projections: [] }), ['selectors', 'projections']],
  [actions(), ['entries']],
  [{ ...domainProperties, sources: [] }, ['sources']],
])('a new binding lacks what it cannot do without', (stored, expected) => {
  const missing = collectStructuralErrors(binding(stored)).map((error) => {
    if (error.code === 'requiredCollectionEmpty') return error.collection
    return error.code === 'requiredFieldBlank' ? error.field : error.code
  })
  expect(missing).toEqual(expected)
})

test('an entry of a decoder stems from an equal one, else from one of its transform, else from the only one left', () => {
  const entriesOf = (...entries: readonly ReturnType<typeof calling>[]) => {
    const decoder = binding(actions(...entries))
    return decoder.kind === 'transformDecode' ? decoder.entries : []
  }
  const [give, take, changed] = [calling('at_give', 'a'), calling('at_take'), calling('at_give', 'b')]
  const stemming = (previous: readonly (typeof give)[], next: readonly (typeof give)[]) =>
    TransformDecodeBinding.correspondingEntries(entriesOf(...previous), entriesOf(...next))
  expect(stemming([give, take], [take, changed])).toEqual([[take], [give]])
  expect(stemming([give, take], [give, changed])).toEqual([[give], [take]])
  expect(stemming([give], [changed, changed])).toEqual([
    [give, undefined],
    [give, undefined],
  ])
  expect(stemming([], [give])).toEqual([[undefined]])
})

test('a binding of another kind explains nothing', () => {
  expect(collectStructuralMutationErrors(binding(keys()), binding(decoded()))).toHaveLength(1)
})
