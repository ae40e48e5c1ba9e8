import { expect, test } from 'vitest'
import { masterDataResource } from '#fixtures/stored-resources.ts'
import { materializedRequestBindings } from './program-scopes.ts'
import { writeConflicts } from './resource-structure.ts'

test('bindings that write into each other are told with the place that holds them', () => {
  const [whole, part] = ['prices', 'prices[0].amount'].map((parameterName) => ({
    kind: 'static',
    parameterName,
    value: 1,
  }))
  const requestBindings = [whole, part, { kind: 'skip', parameterName: 'prices' }]
  const { declaredBindings, actionProgram } = masterDataResource('items', {
    declaredBindings: requestBindings,
    actionProgram: { kind: 'concrete', actionName: 'KvxShop:Buy', requestBindings },
  })
  const conflict = {
    kind: 'conflictingBindingWrites',
    parameterName: 'prices',
    otherParameterName: 'prices[0].amount',
    conflictCode: 'MIXED_BINDING_CONFLICT',
  }
  const model = { kind: 'modelBindings' } as const
  const root = { kind: 'rootProgram' } as const
  expect(writeConflicts(model, declaredBindings)).toEqual([{ ...conflict, scope: model, writer: 'resource' }])
  expect(writeConflicts(root, materializedRequestBindings(actionProgram))).toEqual([
    { ...conflict, scope: root, writer: 'actionRequest' },
  ])
  expect(writeConflicts(root, materializedRequestBindings(undefined))).toEqual([])
})
