import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import {
  STORED_UI_COMPONENT,
  STORED_UI_CONDITIONS,
  STORED_UI_ITEMS,
  storedUiItem,
} from '#fixtures/stored-ui-components.ts'
import { UiComponentDefinition } from './component-definition.ts'
import { UiCondition } from './condition.ts'
import { conditionPropertyReads, uiComponentPropertyReads, uiComponentReferencedTypeIds } from './property-reads.ts'

const { gauge, activeToggle, label } = STORED_UI_ITEMS
const { rowElement } = STORED_UI_CONDITIONS

const read = (items: readonly unknown[], propertyPath: readonly string[] = []) =>
  Result.unwrap(UiComponentDefinition.restore({ id: 'ui', target: { hostTypeId: 'dt_Item', propertyPath }, items }))

const pairsOf = (definition: UiComponentDefinition) =>
  uiComponentPropertyReads(definition).map(({ typeId, propertyId }) => `${typeId}.${propertyId}`)

test('a component of a type reads the properties of that type and those that it names', () => {
  expect(pairsOf(read([gauge, activeToggle]))).toEqual([
    'dt_Item.prop_hp',
    'dt_Levels.prop_thresholds',
    'dt_Item.prop_hp',
    'dt_Item.prop_hp',
    'dt_Stage.prop_rounds',
  ])
})

test('a component of list elements rests on the list, whatever it reads of the elements', () => {
  expect(pairsOf(read([label], ['prop_rewards', 'prop_parts']))).toEqual(['dt_Item.prop_rewards'])
})

test.each([
  ['a list of elements', rowElement, { kind: 'ownedSchema', target: rowElement.source, propertyId: 'prop_done' }],
  [
    'a list of elements, not chosen yet',
    { ...rowElement, list: { kind: 'unset' } },
    { kind: 'ownedSchemaTarget', target: rowElement.source },
  ],
  [
    'a list of a type',
    { ...rowElement, source: { hostTypeId: 'dt_Stage', propertyPath: [] } },
    { kind: 'namedType', typeId: 'dt_Stage', propertyId: 'prop_done' },
  ],
  ['a list without its holder', { ...rowElement, source: undefined }, undefined],
])('a test of %s', (_, stored, expected) => {
  const condition = Result.unwrap(UiCondition.restore(stored))
  expect(conditionPropertyReads(condition)).toEqual(expected === undefined ? [] : [expected])
})

test('a definition names each type once, its own first', () => {
  expect(uiComponentReferencedTypeIds(read([label]))).toEqual(['dt_Item'])
  const all = Result.unwrap(UiComponentDefinition.restore(STORED_UI_COMPONENT))
  expect(uiComponentReferencedTypeIds(all)).toEqual(['dt_Item', 'dt_Levels', 'dt_Stage', 'dt_Shop'])
  const named = storedUiItem('label', 'Other', { source: STORED_UI_CONDITIONS.comparison.rhs })
  expect(uiComponentReferencedTypeIds(read([named]))).toEqual(['dt_Item'])
})
