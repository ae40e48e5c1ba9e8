import { expect, test } from 'vitest'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { appendActionArrayElement, projectActionArrayElements, removeActionArrayElement } from './array-elements.ts'
import { isFieldLeftOut } from './field-presence.ts'

const rewards = BindingParameterPath.trusted('rewards')
const bound = (values: Readonly<Record<string, StaticValue>>): readonly RuntimeValueBinding[] =>
  Object.entries(values).map(([path, value]) => staticValueBinding(BindingParameterPath.trusted(path), value))
const valuesOf = (bindings: readonly RuntimeValueBinding[]) =>
  Object.fromEntries(bindings.map((binding) => [binding.parameterName, binding.kind === 'static' && binding.value]))
const removed = (values: Readonly<Record<string, StaticValue>>, index: number) =>
  valuesOf(Result.unwrap(removeActionArrayElement(bound(values), rewards, index)))

test('elements behind a removed one move up, and a list without elements stays', () => {
  const list = { 'rewards[0]': 'a', 'rewards[1].count': 2, 'rewards[2].count': 3, other: 4 }
  expect(removed(list, 1)).toEqual({ 'rewards[0]': 'a', 'rewards[1].count': 3, other: 4 })
  expect(removed({ rewards: [1, 2, 3] }, 0)).toEqual({ 'rewards[0]': 2, 'rewards[1]': 3 })
  expect(removed({ 'rewards[0].count': 1 }, 0)).toEqual({ rewards: [] })
  const bindings = bound({ rewards: [1] })
  expect(Result.unwrap(removeActionArrayElement(bindings, rewards, 5))).toBe(bindings)
})

test('a new element stands behind those of a fixed list, and none joins a list that a property fills', () => {
  const appended = appendActionArrayElement(bound({ rewards: [1, 2] }), rewards, 3)
  expect(valuesOf(Result.unwrap(appended))).toEqual({ 'rewards[0]': 1, 'rewards[1]': 2, 'rewards[2]': 3 })
  const placeholder = { kind: 'placeholder', parameterName: rewards, value: '#{rewards}' } as const
  expect(appendActionArrayElement([placeholder], rewards, 3)).toEqual(
    Result.failure({ kind: 'notAnEnabledArray', path: 'rewards' }),
  )
})

test('a list that was left out begins with its first element, and so does the object that holds it', () => {
  const item = BindingParameterPath.trusted('shop.items')
  const added = Result.unwrap(appendActionArrayElement(bound({ 'shop.items': null }), item, null))
  expect(valuesOf(added)).toEqual({ 'shop.items[0]': null })
  expect(isFieldLeftOut(added, BindingParameterPath.trusted('shop'))).toBe(false)
  expect(isFieldLeftOut(bound({ 'shop.items': null }), BindingParameterPath.trusted('shop'))).toBe(true)
})

test('elements are listed in their order, each with what fills it', () => {
  const list = bound({ 'rewards[2].count': 1, 'rewards[0]': 'a', 'rewards[2].item': 'sword' })
  expect(
    projectActionArrayElements(list, rewards).map(({ index, binding, nestedBindings }) => [
      index,
      binding?.parameterName,
      nestedBindings.length,
    ]),
  ).toEqual([
    [0, 'rewards[0]', 0],
    [2, undefined, 2],
  ])
})
