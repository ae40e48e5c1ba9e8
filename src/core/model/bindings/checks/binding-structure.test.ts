import { expect, test } from 'vitest'
import { restoreBinding } from '#core/model/bindings/restore-binding.ts'
import { Result } from '#core/values/result.ts'
import { STORED_BINDINGS } from '#fixtures/stored-bindings.ts'
import { collectStructuralErrors } from './binding-structure.ts'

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
const projected = (...entries: object[]) => ({ ...elementProjection, entries })

const calling = (transformId: string, ...names: string[]) => ({
  target: { kind: 'selected', transformPackageId: 'base', transformId },
  arguments: names.map((parameterName) => ({ parameterName, source: { kind: 'static', value: 1 } })),
})
const actions = (...entries: object[]) => ({ ...transformDecode, entries })

test.each([
  [
    'a key name that two mappings share',
    keys('a', 'a', ' ', ' '),
    [
      ...[2, 3].map((entryIndex) => ({ code: 'requiredFieldBlank', field: 'extractedKeyName', entryIndex })),
      { code: 'duplicateExtractedZuqKey', extractedKeyName: 'a', entryIndex: 1 },
    ],
  ],
  [
    'a property that two fields fill',
    decoded('a', 'b', 'a'),
    [{ code: 'duplicateTargetProperty', targetPropertyId: 'prop_a', entryIndex: 2 }],
  ],
  [
    'a property that two elements fill',
    projected(element('a'), element('b', 'a')),
    [{ code: 'duplicateTargetProperty', targetPropertyId: 'prop_a', entryIndex: 1 }],
  ],
  [
    'each further argument of a parameter',
    actions(calling('at_take', 'a'), calling('at_give', 'a', 'a', 'a')),
    [1, 1].map((entryIndex) => ({ code: 'duplicateTransformArgument', argumentName: 'a', entryIndex })),
  ],
])('a binding contradicts itself by %s', (_, stored, expected) => {
  const errors = collectStructuralErrors(binding(stored))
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
