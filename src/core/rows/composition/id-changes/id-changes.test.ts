import { expect, test } from 'vitest'
import { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import { ITEM } from '#fixtures/composed-rows.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { planMoves, prepareInstanceIdChanges } from './id-changes.ts'

const change = (oldId: string, newId: string) => ({
  type: ITEM,
  oldId: DomainTypeInstanceId.trusted(oldId),
  newId: DomainTypeInstanceId.trusted(newId),
})

test('references can follow an old id to one new id alone', () => {
  const [changes] = prepareInstanceIdChanges([change('a', 'b'), change('a', 'b'), change('c', 'c')]).values()
  expect([...(changes?.keys() ?? [])]).toEqual(['a'])
  expect(() => prepareInstanceIdChanges([change('a', 'b'), change('a', 'c')])).toThrow(
    "instance id 'a' of 'dt_Item' is reassigned to two new ids",
  )
})

const { pkg } = requirePackage(
  buildProject({ a: { types: { Item: {} }, rows: { Item: { sword: {}, bow: {} } } } }),
  ITEM.packageId,
)
const request = (rowKey: string, newId: string) => ({
  rowKey: AuthoredValueRowKey.trusted(rowKey),
  newId: DomainTypeInstanceId.trusted(newId),
})

test.each([
  [
    [request('row_sword', 'blade'), request('row_bow', 'bow')],
    { value: { moved: [{ rowKey: 'row_sword', oldId: 'sword', newId: 'blade' }], groups: { size: 1 } } },
  ],
  [
    [request('row_sword', 'blade'), request('row_sword', 'blade')],
    { error: { kind: 'duplicateInstanceReassignment', rowKey: 'row_sword' } },
  ],
  [[request('row_gone', 'x')], { error: { kind: 'notFound', entity: 'Authored instance', key: 'row_gone' } }],
])('moves of rows: %j', (requests, plan) => {
  expect(planMoves(pkg, requests)).toMatchObject(plan)
})
