/*
 * Checks the argument issues of fixed values: first their form, then whether the actions they name
 * belong to the category that the parameter expects. A small map stands for the catalog.
 */
import { expect, test } from 'vitest'
import type { ActionCategory, PropertyType } from '#core/values/types/property-type.ts'
import { StaticValueIssue } from './static-value-issue.ts'

/**
 * `KvxInventory:Nothing` is left out, so looking it up gives undefined, which means an unknown
 * action.
 */
const categories = new Map<string, ActionCategory>([
  ['KvxInventory:AcquireItem', 'acquire'],
  ['KvxInventory:ConsumeItem', 'consume'],
])

const acquire: PropertyType = { kind: 'acquireAction' }
const action = (name: string) => ({ action: name, request: {} })

// The list holds two bad actions, but the search stops at the first, so only the consume action is
// reported. The number 3 fails on form before a lookup.
test.each([
  [acquire, action('KvxInventory:AcquireItem'), undefined],
  [acquire, 'KvxInventory:Nothing', { kind: 'unknownActionName', actionName: 'KvxInventory:Nothing' }],
  [
    { kind: 'list', elementType: acquire },
    [action('KvxInventory:AcquireItem'), action('KvxInventory:ConsumeItem'), action('KvxInventory:Nothing')],
    {
      kind: 'categoryMismatch',
      actionName: 'KvxInventory:ConsumeItem',
      actualCategory: 'consume',
      expectedCategory: 'acquire',
    },
  ],
  [acquire, 3, { kind: 'shape', detail: { reason: 'notActionLiteral', path: [], value: '3' } }],
  [{ kind: 'ref' }, 3, { kind: 'shape', detail: { reason: 'notString', path: [], actualType: 'number' } }],
] as const)('an argument of type %j holding %j', (parameterType, value, expected) => {
  const resolveActionLiteralCategory = (name: string) => categories.get(name)
  expect(StaticValueIssue.findArgument({ value, parameterType, resolveActionLiteralCategory })).toEqual(expected)
})

// The same name is reported as unknown above, where a lookup is given.
test('without a catalog only the form of an argument is judged', () => {
  expect(StaticValueIssue.findArgument({ value: action('KvxInventory:Nothing'), parameterType: acquire })).toBe(
    undefined,
  )
})
