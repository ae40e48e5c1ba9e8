import { describe, expect, test } from 'vitest'
import { startProgram } from '#core/editing/bindings/start-program.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import type { ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { ResourceKeyValues } from '#core/transforms/requests/output-resource-keys.ts'
import { KvxPropertyName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { masterDataResource } from '#fixtures/stored-resources.ts'
import { type KeyResource, withActionKeys, withoutProgram } from './action-keys.ts'
import { contestedFields, rebaseResource } from './edited-fields.ts'
import { settleReference } from './settle-reference.ts'

type Edit = (resource: MasterDataResource) => MasterDataResource

const scopeOf = (name: string): ProgramScope => ({
  kind: 'actionProperty',
  propertyName: KvxPropertyName.trusted(name),
  programIndex: 0,
})
const [price, reward] = [scopeOf('consumeActions'), scopeOf('acquireActions')]

const inventory = (inventoryName: string): KeyResource => ({
  ref: ResourceRef.local('masterData', MasterDataResourceId.trusted(inventoryName)),
  fields: { namespaceName: 'items', inventoryName },
})
const [money, chest, bank] = ['money', 'chest', 'bank'].map(inventory)

const pays =
  (from: KeyResource | undefined): Edit =>
  (resource) =>
    withActionKeys(
      resource,
      price,
      startProgram(UnverifiedKvxActionName('KvxInventory:ConsumeSimpleItemsByUserId'), realCatalog),
      from,
    )
const gives =
  (to: KeyResource | undefined): Edit =>
  (resource) =>
    withActionKeys(
      resource,
      reward,
      startProgram(UnverifiedKvxActionName('KvxInventory:AcquireSimpleItemsByUserId'), realCatalog),
      to,
    )

/** Price and reward share one reference, as scripts and older files have it. */
const shares: Edit = (resource) => {
  const rewarded = MasterDataResource.programAt(gives(money)(masterDataResource('shop')), reward)
  const { actionPropertyBindings } = resource
  return {
    ...resource,
    actionPropertyBindings: [
      ...actionPropertyBindings,
      { propertyName: KvxPropertyName.trusted('acquireActions'), ...(rewarded && { program: rewarded }) },
    ],
  }
}

/** What the backend is told, whether that comes from the reference or not. */
function inventoryAt(resource: MasterDataResource, scope: ProgramScope): unknown {
  const program = MasterDataResource.programAt(resource, scope)
  const binding =
    program?.kind === 'concrete' ? program.requestBindings.getPreferredByParameterName('inventoryName') : undefined
  if (binding?.kind === 'static') return binding.value
  return binding?.kind === 'resourceKey' ? resource.resourceLinks.resourceRef?.resourceId : undefined
}

const keysOf = ({ resourceLinks: { resourceRef } }: MasterDataResource): ResourceKeyValues =>
  new Map(Object.entries(inventory(resourceRef?.resourceId ?? '').fields))

describe('an edit beside one of others', () => {
  test.each<[string, Edit, Edit, Edit, readonly unknown[]]>([
    ['they add a reward while the price moves', pays(money), pays(chest), gives(money), ['chest', 'money']],
    ['they add one that shares the reference', pays(money), pays(chest), shares, ['chest', 'money']],
    ['both make their first action', (empty) => empty, pays(chest), gives(money), ['chest', 'money']],
    [
      'the price goes while they share its reference',
      pays(money),
      (shop) => withoutProgram(shop, price),
      shares,
      [undefined, 'money'],
    ],
    ['they move the price while a reward comes', pays(money), gives(money), pays(bank), ['bank', 'money']],
  ])('%s', (_, before, mine, theirs, expected) => {
    const base = before(masterDataResource('shop'))
    const [edited, present] = [mine(base), theirs(base)]
    const settled = settleReference({ base, edited, present, keys: keysOf(edited) })
    const merged = rebaseResource(settled)
    expect([inventoryAt(merged, price), inventoryAt(merged, reward)]).toEqual(expected)
    expect(contestedFields(settled)).toEqual([])
    // The other way round nobody gets another inventory either.
    const turned = rebaseResource(settleReference({ base, edited: present, present: edited, keys: keysOf(present) }))
    expect([inventoryAt(turned, price), inventoryAt(turned, reward)]).toEqual(expected)
  })
})
