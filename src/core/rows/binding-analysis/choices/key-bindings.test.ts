import { expect, test } from 'vitest'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { catalogType } from '#fixtures/catalog-models.ts'
import { evaluateKeyBindings, type KeyBindingState } from './key-bindings.ts'

const name = KvxPropertyName.trusted
const keys = [
  { externalName: name('itemName'), fieldName: name('name'), parsedType: catalogType('string') },
  { externalName: name('slot'), fieldName: name('slot'), parsedType: catalogType('int32') },
]
const fixed = (value: string): KeyBindingState => ({ kind: 'static', value })
const read: KeyBindingState = { kind: 'domainProperty', propertyId: PropertyId.trusted('prop_a') }
const mountPath = MountPath.local(DomainTypeId.trusted('dt_Item'))

const bound = [
  { kind: 'domainProperty', parameterName: 'name' },
  { kind: 'static', parameterName: 'slot', value: 5 },
]

test.each([
  ['all decided', { name: read, slot: fixed('5') }, { mountPath }, { kind: 'ready', bindings: bound }],
  ['one without choice', { name: fixed('a') }, {}, { kind: 'incomplete', domainPropertyWithoutMount: false }],
  ['an empty text', { name: read, slot: fixed('') }, {}, { kind: 'incomplete', domainPropertyWithoutMount: true }],
  ['a property without rows', { name: read, slot: fixed('5') }, {}, { kind: 'domainPropertyWithoutMount' }],
  ['one left out', { name: fixed('a'), slot: { kind: 'skip' as const } }, {}, { kind: 'incomplete' }],
  [
    'one that may be left out',
    { name: fixed('a'), slot: { kind: 'skip' as const } },
    { allowSkip: true },
    { kind: 'ready' },
  ],
])('keys of a new resource: %s', (_, choices: Record<string, KeyBindingState>, form, expected) => {
  const state = new Map(Object.entries(choices).map(([field, choice]) => [name(field), choice]))
  expect(evaluateKeyBindings({ keys, state, allowSkip: false, ...form })).toMatchObject(expected)
})

test.each([
  ['1,200', 1200],
  ['１２', 12],
  ['12345678901234567890', '12345678901234567890'],
  ['0x1F', '0x1F'],
])('a key that is a number takes "%s" as a cell does', (typed, value) => {
  const state = new Map([[name('season'), fixed(typed)]])
  const season = { externalName: name('season'), fieldName: name('season'), parsedType: catalogType('int64') }
  const evaluated = evaluateKeyBindings({ keys: [season], state, allowSkip: false })
  expect(evaluated).toMatchObject({ kind: 'ready', bindings: [{ value }] })
})
