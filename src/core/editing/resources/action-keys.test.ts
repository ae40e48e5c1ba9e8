/*
 * Checks how two actions on one resource share its single key reference. Each call returns a new
 * resource, so `priced` can be the base of several continuations. `keysAt` reads the result back
 * per action: the binding's kind where a key comes by reference, the value itself where it was
 * fixed.
 */
import { expect, test } from 'vitest'
import { startProgram } from '#core/editing/bindings/start-program.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import type { ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { KvxPropertyName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { masterDataResource } from '#fixtures/stored-resources.ts'
import { type KeyResource, withActionKeys, withoutProgram } from './action-keys.ts'

const scopeOf = (name: string): ProgramScope => ({
  kind: 'actionProperty',
  propertyName: KvxPropertyName.trusted(name),
  programIndex: 0,
})
const [price, reward] = [scopeOf('consumeActions'), scopeOf('acquireActions')]

/**
 * The inventory name is the same for both resources, so the namespace name alone tells which one a
 * fixed key came from.
 */
const keysOf = (id: string, namespaceName: string): KeyResource => ({
  ref: ResourceRef.local('masterData', MasterDataResourceId.trusted(id)),
  fields: { namespaceName, inventoryName: 'main' },
})
const [bag, store] = [keysOf('md_Bag', 'bag'), keysOf('md_Store', 'store')]

const consume = startProgram(UnverifiedKvxActionName('KvxInventory:ConsumeSimpleItemsByUserId'), realCatalog)
const acquire = startProgram(UnverifiedKvxActionName('KvxInventory:AcquireSimpleItemsByUserId'), realCatalog)

/** The bindings of the fields that name the inventory. */
function keysAt(resource: MasterDataResource, scope: ProgramScope) {
  const program = MasterDataResource.programAt(resource, scope)
  const bindings = program?.kind === 'concrete' ? program.requestBindings.toArray() : []
  return bindings.flatMap((binding) =>
    ['namespaceName', 'inventoryName'].includes(binding.parameterName)
      ? [binding.kind === 'static' ? binding.value : binding.kind]
      : [],
  )
}

test('an action never takes the reference away from which another one has its keys', () => {
  // No other action has keys here, so the reference is free and is set to `bag`.
  const priced = withActionKeys(masterDataResource('rates', {}), price, consume, bag)
  expect([keysAt(priced, price), priced.resourceLinks.resourceRef]).toEqual([['resourceKey', 'resourceKey'], bag.ref])

  // The price already refers to `bag`, so the reward gets 'store' and 'main' as fixed values and
  // the reference stays.
  const rewarded = withActionKeys(priced, reward, acquire, store)
  expect([keysAt(rewarded, price), keysAt(rewarded, reward)]).toEqual([
    ['resourceKey', 'resourceKey'],
    ['store', 'main'],
  ])
  // From the same resource too: whoever moves the price later does not move the reward.
  const same = withActionKeys(priced, reward, acquire, bag)
  expect(keysAt(same, reward)).toEqual(['bag', 'main'])
  // The reward has fixed keys, so the reference is free to move to `store` without touching them.
  expect(keysAt(withActionKeys(same, price, consume, store), reward)).toEqual(['bag', 'main'])
  // The price still needs the reference; once the price itself goes, the reward's fixed keys do
  // not hold it.
  expect(withoutProgram(rewarded, reward).resourceLinks.resourceRef).toEqual(bag.ref)
  expect(withoutProgram(rewarded, price).resourceLinks.resourceRef).toBeUndefined()
})
