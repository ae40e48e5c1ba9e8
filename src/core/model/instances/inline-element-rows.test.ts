import { expect, test } from 'vitest'
import { DeclaredProperties } from '#core/model/domain-types/properties/property-tree.ts'
import { propertyOf } from '#core/model/domain-types/properties/restore-property.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { inlineListOf, storedProperty, storedSchema } from '#fixtures/stored-types.ts'
import { enumerateInlineElementIdentities } from './inline-element-ids.ts'
import { enumerateInlineElementRows } from './inline-element-rows.ts'
import {
  type InlineElementPath,
  resolveInlineElementSchemaPath,
  resolveInlineElementSlot,
} from './inline-element-slot.ts'
import { restoreAuthored } from './instance-records.ts'
import { dropUndeclaredInlineMembers } from './undeclared-members.ts'

const stage = { packageId: PackageId.trusted('base'), domainTypeId: DomainTypeId.trusted('dt_Stage') }
const rounds = PropertyId.trusted('prop_rounds')
const drops = PropertyId.trusted('prop_drops')
const code = PropertyId.trusted('prop_code')
const loose = PropertyId.trusted('prop_loose')
const alike = PropertyId.trusted('prop_alike')
const open = PropertyId.trusted('prop_open')

/** Stages have rounds, and rounds have drops; both are told apart by their code. */
const keyed = { elementKey: ['prop_code'] }
const dropSchema = storedSchema([storedProperty('code')], { name: 'Drop', ...keyed })
const roundSchema = storedSchema(
  [storedProperty('code'), storedProperty('drops', { type: inlineListOf(dropSchema) })],
  { name: 'Round', ...keyed },
)
const properties = DeclaredProperties.from(
  [
    storedProperty('code'),
    storedProperty('rounds', { type: inlineListOf(roundSchema) }),
    storedProperty('loose', { type: inlineListOf(storedSchema([])) }),
    storedProperty('alike', { type: inlineListOf(storedSchema([], { elementKey: [] })) }),
    storedProperty('open', { type: inlineListOf(null) }),
  ].map((stored) => Result.unwrap(propertyOf(stored))),
)
const hostProperties = new Map(Result.unwrap(properties).entries())

const resolution = {
  resolveInlineElementSchema: (propertyPath: InlineElementPath) =>
    resolveInlineElementSchemaPath({ hostProperties, declaringHostOf: () => stage, propertyPath }),
}
const slotAt = (...propertyPath: InlineElementPath) => resolveInlineElementSlot(resolution, stage, propertyPath)
const rowsOf = (stored: unknown, ...propertyPath: InlineElementPath) => {
  const row = restoreAuthored({ type: stage, id: 'forest', rowKey: 'row_1', values: { prop_rounds: stored } })
  return enumerateInlineElementRows(Result.unwrap(row), Result.unwrap(slotAt(...propertyPath)))
}

test.each<[string, InlineElementPath, object]>([
  ['no property', [drops], { kind: 'schemaUnresolved', cause: { kind: 'missingProperty', index: 0 } }],
  ['a text', [rounds, code], { kind: 'schemaUnresolved', cause: { kind: 'notInlineElement', index: 1 } }],
  ['a list without a schema', [open], { kind: 'schemaUnresolved', cause: { kind: 'schemaMissing', propertyId: open } }],
  ['elements without a key', [loose], { kind: 'missingElementKey', propertyId: loose, index: 0 }],
  ['elements with a key of no members', [alike], { kind: 'missingElementKey', propertyId: alike, index: 0 }],
])('%s is no slot', (_, path, error) => {
  expect(slotAt(...path)).toMatchObject({ error })
})

test('a slot knows the rows that hold its elements', () => {
  expect(slotAt(rounds)).toMatchObject({ value: { parent: { kind: 'ordinary', type: stage } } })
  expect(slotAt(rounds, drops)).toMatchObject({
    value: { schema: { name: 'Drop' }, parent: { kind: 'inlineElement', propertyPath: [rounds] } },
  })
})

test('elements are rows that know their place and what is above them', () => {
  const { rows, issues } = rowsOf(
    [
      { prop_code: 1, prop_drops: [{ prop_code: 'a' }, { prop_code: 'b' }] },
      { prop_code: 2, prop_drops: [] },
    ],
    rounds,
    drops,
  )
  expect(issues).toEqual([])
  expect(rows.map(({ id }) => id)).toEqual(['forest.1.a', 'forest.1.b'])
  const [, second] = rows
  expect(second?.host).toMatchObject({
    instanceId: 'forest',
    rowKey: 'row_1',
    path: [
      { listPropertyId: rounds, index: 0 },
      { listPropertyId: drops, index: 1 },
    ],
  })
  expect(second?.ancestors).toEqual([
    { coordinate: { kind: 'ordinary', type: stage }, id: 'forest' },
    {
      coordinate: { kind: 'inlineElement', hostType: stage, declaringHost: stage, propertyPath: [rounds] },
      id: 'forest.1',
    },
  ])
  expect(['id', 'prop_code', 'prop_x', 'constructor'].map((id) => second?.getValue(PropertyId.trusted(id)))).toEqual([
    'forest.1.b',
    'b',
    undefined,
    undefined,
  ])
})

test('an issue of an inner list names the element that holds it', () => {
  const { rows, issues } = rowsOf([{ prop_code: 1, prop_drops: [{ prop_code: 'a.b' }] }], rounds, drops)
  expect(rows).toEqual([])
  expect(issues).toMatchObject([
    {
      issue: { kind: 'keyValueContainsDelimiter', propertyId: code, value: 'a.b' },
      hostInstanceId: 'forest.1',
      rootHostInstanceId: 'forest',
      propertyPath: [rounds, drops],
      parentPath: [{ listPropertyId: rounds, index: 0 }],
    },
  ])
})

test('what is no list holds no rows', () => {
  expect(rowsOf({ prop_code: 1 }, rounds)).toEqual({ rows: [], issues: [] })
})

test('rows of another type are a fault of the program', () => {
  const type = { ...stage, domainTypeId: DomainTypeId.trusted('dt_Item') }
  const row = Result.unwrap(restoreAuthored({ type, id: 'sword', rowKey: 'row_1', values: {} }))
  expect(() => enumerateInlineElementRows(row, Result.unwrap(slotAt(rounds)))).toThrow(
    'Invariant violation: row of type base/dt_Item passed as a host row of base/dt_Stage',
  )
})

test('the first element keeps an id, whether its key is a number or the text of one', () => {
  const row = Result.unwrap(restoreAuthored({ type: stage, id: 'forest', rowKey: 'row_1', values: {} }))
  const elements = [
    { prop_code: 7 },
    'x',
    { prop_code: '7' },
    { prop_code: 1.5 },
    { prop_code: '' },
    { prop_code: '<' },
  ]
  const { identified, issues } = enumerateInlineElementIdentities(row.id, [code], elements)
  expect(identified).toEqual([{ index: 0, id: 'forest.7', element: elements[0] }])
  expect(issues).toEqual([
    { code: 'inlineElementIdentityUnresolved', index: 1, issue: { kind: 'elementNotAnObject' } },
    { code: 'inlineElementKeyDuplicate', index: 2, firstIndex: 0, elementId: 'forest.7' },
    {
      code: 'inlineElementIdentityUnresolved',
      index: 3,
      issue: { kind: 'keyValueUnsupported', propertyId: code },
    },
    { code: 'inlineElementIdentityUnresolved', index: 4, issue: { kind: 'keyValueMissing', propertyId: code } },
    { code: 'inlineElementIdentityUnresolved', index: 5, issue: { kind: 'invalidIdGrammar', value: 'forest.<' } },
  ])
})

test('members that nothing declares are dropped on every level', () => {
  const shape = { members: [{ id: code }, { id: rounds, nested: { members: [{ id: code }] } }] }
  const sound = { prop_code: 1, prop_rounds: { prop_code: 2 } }
  expect(dropUndeclaredInlineMembers(sound, shape)).toBe(sound)
  expect(dropUndeclaredInlineMembers({ old: 0, ...sound, prop_rounds: { prop_code: 2, old: 3 } }, shape)).toEqual(sound)
  expect(dropUndeclaredInlineMembers('text', shape)).toBe('text')
})
