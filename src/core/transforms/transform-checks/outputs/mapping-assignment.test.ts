/*
 * Pins the grade that a parameter type gets against a field's catalog type, with and without a
 * list of the field's values. The whole grade is compared, so a `reason` that a row doesn't expect
 * fails it too.
 */
import { expect, test } from 'vitest'
import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import { type ParameterType, PropertyType } from '#core/values/types/property-type.ts'
import { gradeTransformCatalogAssignment } from './mapping-assignment.ts'

const label = { ja: '値', en: 'Value' }
/**
 * Grading looks only at the keys, so one label serves all three. 'D' is left out on purpose by the
 * rows: an enum of 'A' and 'D' is the one that draws the warning.
 */
const grades = new Map(['A', 'B', 'C'].map((value) => [value, label]))
const enumWarning = { assignability: 'warning', reason: 'enumValueSet' }
const compatible = { assignability: 'compatible' }
const incompatible = { assignability: 'incompatible' }

// The text for a time expects a warning without a reason, because that doubt comes from the types
// alone and not from listed values.
test.each<[string, ParameterType, string, boolean, object]>([
  ['an enum whose values the field lists', PropertyType.enum(['A', 'B']), 'string', true, compatible],
  ['an enum with a value that it does not list', PropertyType.enum(['A', 'D']), 'string', true, enumWarning],
  ['any text for listed values', PropertyType.primitive('string'), 'string', true, enumWarning],
  ['a number for a wider one', PropertyType.primitive('int32'), 'int64', false, compatible],
  ['a text for a number', PropertyType.primitive('string'), 'int64', false, incompatible],
  ['a text for a time', PropertyType.primitive('string'), 'timestamp', false, { assignability: 'warning' }],
  ['a row for a key', { kind: 'ref' }, 'key::ItemModel', false, compatible],
  ['a row for a resource name', { kind: 'ref' }, 'zuq::shop::ItemModel', false, incompatible],
  [
    'an action of the right kind',
    PropertyType.action('acquireAction'),
    'transaction::AcquireAction',
    false,
    compatible,
  ],
  ['an action of another kind', PropertyType.action('verifyAction'), 'transaction::AcquireAction', false, incompatible],
  ['a list for one value', { kind: 'list', elementType: { kind: 'ref' } }, 'string', false, incompatible],
])('%s', (_, type, catalogType, isEnum, expected) => {
  // A catalog type that doesn't parse stops the row with a clear message, before any grade is
  // compared.
  const parsedType = CatalogTypeParser.parse(catalogType)
  if (parsedType === undefined) throw new Error(`${catalogType} is a catalog type`)
  expect(gradeTransformCatalogAssignment(type, { parsedType, ...(isEnum ? { values: grades } : {}) })).toEqual(expected)
})
