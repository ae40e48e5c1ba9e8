/*
 * Checks delegated actions restored from their stored form: what identifies an action, when two
 * have the same parameter overrides, and which method names are refused.
 */
import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { storedAction } from '#fixtures/stored-types.ts'
import { DelegatedAction } from './delegated-action.ts'

const override = (parameterName: string, value: unknown) => ({ parameterName, source: { kind: 'static', value } })
const action = (...parameterOverrides: readonly object[]) =>
  Result.unwrap(DelegatedAction.restore(storedAction('Buy', { parameterOverrides })))

test('an action is known by its resource and backend action, not by its method', () => {
  // Takes another name but the target key of Buy, so the two actions differ in their method and
  // not in what they call.
  const purchase = storedAction('Purchase', { targetActionKey: 'KvxShop:Item:Buy' })
  expect(Result.unwrap(DelegatedAction.restore(purchase)).stableKey).toBe(action().stableKey)
  expect(Result.unwrap(DelegatedAction.restore(storedAction('Sell'))).stableKey).not.toBe(action().stableKey)
})

test.each([
  ['in another order', [override('b', 2), override('a', 1)], true],
  ['with another value', [override('a', 1), override('b', 3)], false],
  ['for another parameter', [override('a', 1), override('c', 2)], false],
  ['and one more', [override('a', 1), override('b', 2), override('c', 3)], false],
])('overrides %s: the same %s', (_, others, same) => {
  // The third case has as many overrides as the left side and the fourth contains all of them, so
  // neither comparing counts nor checking one direction alone would pass.
  expect(DelegatedAction.hasSameOverridesAs(action(override('a', 1), override('b', 2)), action(...others))).toBe(same)
})

test('a method name that would break the generated code is refused', () => {
  // Pasted into generated code, this name would end the statement early and turn the rest of the
  // line into a comment.
  expect(DelegatedAction.restore(storedAction('Buy', { methodName: 'Buy(); //' }))).toMatchObject({
    error: { path: ['methodName'] },
  })
})
