/*
 * Checks which type and property names are derived from free text, and how a taken name is
 * numbered.
 */
import { expect, test } from 'vitest'
import { freeName, suggestedPropertyName, suggestedTypeName } from './suggested-names.ts'

test.each([
  ['questReward', 'QuestReward', 'questReward'],
  ['Quest reward', 'QuestReward', 'questReward'],
  ['quest_reward-2', 'QuestReward2', 'questReward2'],
  ['HPMax', 'HPMax', 'hpMax'],
  ['HP', 'HP', 'hp'],
  ['ｎａｍｅ', 'Name', 'name'],
  ['Trésor', 'Tresor', 'tresor'],
  ['3D model', 'DModel', 'dModel'],
  ['アイテムItem', 'Item', 'item'],
  ['個数', undefined, undefined],
])('%j can be called', (text, typeName, propertyName) => {
  expect([suggestedTypeName(text), suggestedPropertyName(text)]).toEqual([typeName, propertyName])
})

// 'Level9' counts on from its own number, 'Item' passes over 'Item2', which is taken too, and the
// name of 64 letters gives up its last letter for the digit.
test('a taken name gets a number, within the length of names', () => {
  const taken = ['Item', 'Item2', 'Level9', 'A'.repeat(64)]
  expect(freeName('Level9', (name) => taken.includes(name))).toBe('Level10')
  expect(freeName('Item', (name) => taken.includes(name))).toBe('Item3')
  expect(freeName('A'.repeat(64), (name) => taken.includes(name))).toBe(`${'A'.repeat(63)}2`)
})
