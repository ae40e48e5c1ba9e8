import { expect, test } from 'vitest'
import type { SalvagingResult } from '#core/values/errors/restore-rejection.ts'
import { ActionTransformId, DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { STORED_PROGRAMS } from '#fixtures/stored-bindings.ts'
import { masterDataResource, STORED_MASTER_DATA } from '#fixtures/stored-resources.ts'
import { collectStructuralOccurrences } from './master-data/resource-structure.ts'
import { MasterDataResource } from './master-data-resource.ts'

const [base, renamed] = [PackageId.trusted('base'), PackageId.trusted('renamed')]
const full = masterDataResource('items', STORED_MASTER_DATA)
const stored = (resource: MasterDataResource) => JSON.stringify(MasterDataResource.toSnapshotDto(resource))

test('a resource survives its stored form, and an empty one leaves out what it does not hold', () => {
  expect(stored(full)).toBe(JSON.stringify(STORED_MASTER_DATA))
  expect(MasterDataResource.toSnapshotDto(masterDataResource('items'))).toEqual({
    id: 'md_items',
    location: { service: 'shop', modelName: 'ItemModel' },
    parent: { kind: 'root' },
    declaredBindings: [],
  })
})

test('elements that cannot be restored are named with their place, and the rest stays', () => {
  const { concrete } = STORED_PROGRAMS
  const [first, second, third] = concrete.requestBindings
  const bad = { ...second, colour: 'red' }
  const program = { ...concrete, requestBindings: [first, bad, third] }
  const mount = { parameterName: 'itemId', keyMappings: 1 }
  const restored = MasterDataResource.restore({
    ...STORED_MASTER_DATA,
    declaredBindings: [bad, first],
    actionProgram: program,
    actionPropertyBindings: [{ propertyName: 'acquireActions', program }],
    resourceLinks: { zuqMounts: [mount] },
  })
  expect(rejectionsOf(restored)).toEqual([
    { path: ['declaredBindings', 0], element: bad },
    { path: ['actionProgram', 'requestBindings', 1], element: bad },
    { path: ['actionPropertyBindings', 0, 'program', 'requestBindings', 1], element: bad },
    { path: ['resourceLinks', 'zuqMounts', 0], element: mount },
  ])
  expect(restored).toMatchObject({
    value: { actionProgram: { requestBindings: { items: [{ kind: 'static' }, { kind: 'placeholder' }] } } },
    rejections: [{}, {}, {}, { error: { path: ['resourceLinks', 'zuqMounts', 0, 'keyMappings'] } }],
  })
})

const rejectionsOf = (restored: SalvagingResult<MasterDataResource>) =>
  restored.kind === 'success' && restored.rejections.map(({ path, element }) => ({ path, element }))

test.each([
  [['rowSelection', 'direction'], { rowSelection: { ...STORED_MASTER_DATA.rowSelection, direction: 'both' } }],
  [['parent', 'index'], { parent: { ...STORED_MASTER_DATA.parent, index: -1 } }],
  [['resourceLinks', 'resourceRef', 'kind'], { resourceLinks: { resourceRef: { kind: 'remote' } } }],
  [['actionPropertyBindings', 0, 'program', 'kind'], { actionPropertyBindings: [{ propertyName: 'a', program: {} }] }],
  [['colour'], { colour: 'red' }],
])('a faulty %j fails the resource', (path, fields) => {
  expect(MasterDataResource.restore({ ...STORED_MASTER_DATA, ...fields })).toMatchObject({
    kind: 'failure',
    error: { path },
  })
})

test('a new package id reaches every place of a resource, or gives the same object', () => {
  const moved = MasterDataResource.renamePackageId(full, base, renamed)
  expect(stored(moved)).toBe(JSON.stringify(STORED_MASTER_DATA).replaceAll('"base"', '"renamed"'))
  expect(MasterDataResource.renamePackageId(moved, base, renamed)).toBe(moved)
})

test('a deleted type takes along what bindings and programs read of it, but no mount', () => {
  const item = { kind: 'local', typeId: 'dt_Item' }
  const source = { scopes: [], terminal: { kind: 'direct', mountPath: item, propertyId: 'prop_price' } }
  const binding = { kind: 'domainProperty', parameterName: 'price', source }
  const resource = masterDataResource('items', {
    ownMountPath: item,
    declaredBindings: [binding],
    actionPropertyBindings: [{ propertyName: 'acquireActions', program: { kind: 'domainProperty', source } }],
    rowSelection: { kind: 'fkFanout', childDomainTypeId: 'dt_Child', fkPropertyId: 'prop_item' },
  })
  const typeId = DomainTypeId.trusted('dt_Item')
  expect(MasterDataResource.referencedTypeIds(resource)).toEqual(['dt_Item', 'dt_Child', 'dt_Item', 'dt_Item'])
  const cleared = MasterDataResource.withClearedLocalTypeRefs(resource, typeId)
  expect(MasterDataResource.referencedTypeIds(cleared)).toEqual(['dt_Item', 'dt_Child'])
  expect(MasterDataResource.withClearedLocalTypeRefs(cleared, typeId)).toBe(cleared)
})

test('calls of a transform are counted wherever a program makes them', () => {
  const call = { target: { kind: 'selected', transformPackageId: 'base', transformId: 'at_give' }, arguments: [] }
  const outer = {
    target: { kind: 'unselected' },
    arguments: [{ parameterName: 'reward', source: { kind: 'actionTransformRef', invocation: call } }],
  }
  const resource = masterDataResource('items', {
    actionProgram: { kind: 'transform', invocation: call },
    actionPropertyBindings: [
      { propertyName: 'acquireActions', program: { kind: 'transformEntries', entries: [outer, call] } },
    ],
  })
  const count = (id: string) =>
    MasterDataResource.countTransformReferences(
      resource,
      (packageId, transformId) => packageId === base && transformId === ActionTransformId.trusted(id),
    )
  expect([count('at_give'), count('at_take')]).toEqual([3, 0])
})

test('a model of transaction actions lacks a program until it has one', () => {
  const location = { service: 'transaction', modelName: 'AcquireAction' }
  const scope = { kind: 'rootProgram' }
  expect(MasterDataResource.programScopes(masterDataResource('items'))).toEqual([])
  expect(collectStructuralOccurrences(masterDataResource('reward', { location }))).toEqual([
    {
      kind: 'resourceStructure',
      owner: 'resource',
      error: { code: 'actionProgramIssue', scope, cause: { code: 'actionProgramMissing' } },
      programSite: scope,
    },
  ])
})

test('an action property takes one group, and none beside a model binding', () => {
  const program = { kind: 'domainProperty', source: STORED_PROGRAMS.domainProperty.source }
  const group = { propertyName: 'acquireActions', program }
  const resource = masterDataResource('items', {
    declaredBindings: [
      { kind: 'skip', parameterName: 'acquireActions' },
      { kind: 'static', parameterName: 'acquireActions[0].action', value: 'KvxShop:Buy' },
      { kind: 'static', parameterName: 'acquireActions', value: [] },
    ],
    actionPropertyBindings: [group, group],
  })
  const propertyName = 'acquireActions'
  const conflict = { code: 'actionPropertyRootConflict', propertyName, parameterName: 'acquireActions[0].action' }
  expect(collectStructuralOccurrences(resource).map(({ error }) => error)).toEqual([
    conflict,
    { code: 'duplicateActionPropertyGroup', propertyName },
    conflict,
  ])
  const scopes = MasterDataResource.programScopes(resource).map(({ scope }) => scope)
  expect(scopes).toEqual([0, 1].map((programIndex) => ({ kind: 'actionProperty', propertyName, programIndex })))
})
