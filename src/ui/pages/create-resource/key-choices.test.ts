import { expect, test } from 'vitest'
import type { KeyBindingState } from '#core/rows/binding-analysis/choices/key-bindings.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { keyKinds, keyOfKind, keyOfProperty, keysWithoutRows } from './key-choices.ts'

const [code, title] = ['prop_code', 'prop_title'].map((id) => ({ id: PropertyId.trusted(id) }))
if (code === undefined || title === undefined) throw new Error('There are two properties')
const properties = [code, title]

test.each([
  ['with properties', properties, false, ['domainProperty', 'static']],
  ['of player data', properties, true, ['domainProperty', 'static', 'skip']],
  ['without rows', [], false, ['static']],
])('a key %s can come from %j', (_, given, allowSkip, kinds) => {
  expect(keyKinds(given, allowSkip)).toEqual(kinds)
})

test.each<[string, KeyBindingState | undefined, KeyBindingState | undefined]>([
  ['a property', keyOfKind('domainProperty', properties), { kind: 'domainProperty', propertyId: code.id }],
  ['a property where there is none', keyOfKind('domainProperty', []), { kind: 'static', value: '' }],
  ['a value', keyOfKind('static', properties), { kind: 'static', value: '' }],
  ['nothing', keyOfKind('skip', properties), { kind: 'skip' }],
  ['the chosen property', keyOfProperty(title.id, properties), { kind: 'domainProperty', propertyId: title.id }],
  ['a property that others have deleted', keyOfProperty('prop_gone', properties), undefined],
])('a key from %s', (_, state, expected) => {
  expect(state).toEqual(expected)
})

test('other rows take the properties away, not what was typed', () => {
  const [name, slot] = [KvxPropertyName.trusted('name'), KvxPropertyName.trusted('slot')]
  const typed = { kind: 'static', value: '1' } as const
  const keys = new Map<KvxPropertyName, KeyBindingState>([
    [name, { kind: 'domainProperty', propertyId: title.id }],
    [slot, typed],
  ])
  expect(keysWithoutRows(keys)).toEqual(new Map([[slot, typed]]))
})
