/*
 * Exercises the grading of single selectors and the identity check of a whole entry on small
 * hand-made models. `Slot` describes the elements and shares `name`, `week` and `tags` with
 * `Master`. Only `name` and `week` can identify an element, because `tags` is a list.
 */
import { expect, test } from 'vitest'
import type { ElementProjectionEntry } from '#core/model/bindings/user-data/element-projection-binding.ts'
import { KvxModelName, KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { modelsOf, storedModel, storedProperty } from '#fixtures/catalog-models.ts'
import { evaluateElementProjectionEntry, gradeSelector } from './element-projection.ts'

const required = (type: string, more: object = {}) => storedProperty(type, { required: true, ...more })
const label = { ja: '説明', en: 'Description' }
/**
 * In `Slot`, `week` is required only while `kind` is `week`, so whether the identity is complete
 * depends on the value of another selector.
 */
const models = modelsOf('shop', {
  Namespace: storedModel({ name: 'string' }),
  Slot: storedModel({
    name: required('string'),
    kind: required('string', { values: { day: label, week: label } }),
    week: required('int32', { condition: '{kind} == "week"' }),
    rate: 'float32',
    tags: '[]string',
    count: 'int32',
  }),
  Master: storedModel({ name: 'string', week: 'int32', tags: '[]string' }),
})
const modelNamed = (name: string) => {
  const model = models.get(KvxModelName.trusted(name))
  if (model === undefined) throw new Error(`no model ${name}`)
  return model
}
const elementModel = modelNamed('Slot')
const selector = (field: string, value: string | number | readonly string[]) => ({
  fieldName: KvxPropertyName.trusted(field),
  value,
})

// `year` is not a declared value of `kind` and still grades as `enum`, while 5 for a text field is
// incompatible. 1e39 lies above the largest float32, about 3.4e38, and gives `unsupported`,
// whereas 0.5 fits.
test.each([
  ['gone', 'a', 'fieldMissing'],
  ['name', 5, 'valueIncompatible'],
  ['name', 'a', 'scalar'],
  ['kind', 'year', 'enum'],
  ['tags', ['a'], 'unsupported'],
  ['rate', 1e39, 'unsupported'],
  ['rate', 0.5, 'scalar'],
])('elements picked by %s = %s', (field, value, kind) => {
  expect(gradeSelector(elementModel, selector(field, value)).kind).toBe(kind)
})

/**
 * All projections share one target property id; the expected issues turn on the source fields.
 */
const entry = (selectors: ElementProjectionEntry['selectors'], ...fields: string[]): ElementProjectionEntry => ({
  selectors,
  projections: fields.map((field) => ({
    fieldName: KvxPropertyName.trusted(field),
    targetPropertyId: PropertyId.trusted('prop_a'),
  })),
})

// The first row passes without selecting `week`, because `day` makes its condition false. In the
// last row `week` as the kind makes it true, and the unselected field is reported.
test.each([
  ['picked by all that tells them apart', entry([selector('name', 'a'), selector('kind', 'day')], 'count'), []],
  [
    'picked twice by one field',
    entry([selector('name', 'a'), selector('name', 'b')], 'name'),
    [['duplicateSelectorField', 'name']],
  ],
  ['whose name is copied', entry([selector('kind', 'day')], 'count', 'name'), [['identitySourceProjected', 'name']]],
  [
    'that may share a name',
    entry([selector('name', 'a'), selector('kind', 'week')], 'count'),
    [['incompleteIdentity', 'week']],
  ],
])('elements %s', (_, picked, expected) => {
  // The same master is passed twice below, so an issue that both raise has to come out once.
  const master = modelNamed('Master')
  const { identityIssues } = evaluateElementProjectionEntry({
    entry: picked,
    elementModel,
    masterModels: [master, master],
  })
  expect(identityIssues.map(({ kind, field }) => [kind, field])).toEqual(expected)
})
