/*
 * Follows an item type through a chain of two overlays to see which mounted resources its class
 * can reach and which names its actions then read. The project mounts items on the base type, on
 * each overlay and in an unrelated package. One test looks at the collected resources, one at the
 * actions as enriched for the last overlay, and one at carrying an already resolved action over
 * into another class.
 */
import { expect, test } from 'vitest'
import { bindPackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { resolveDelegatedActionInHost } from './delegated-actions/delegated-actions-in-host.ts'
import { collectHostMountedResources } from './host-mounted-resources.ts'
import { projectSnapshotReaderFor } from './project-snapshot-reader.ts'

/**
 * Binds the key `name` to the property `code` below the mount: `shop.Item` gives `shop.Item.code`.
 */
const item = (mount: string) => ({ model: 'shop/ItemModel', mount, bindings: { name: `${mount}.code` } })

/**
 * The package id is part of the method name, so the three actions that meet on `SeasonItem` are no
 * duplicates of each other: `Buyshop`, `Buyevent` and `Buyseason`. The override names its property
 * by id, which still holds after the overlay renames `count`.
 */
const buyIn = (sourcePackageId: string, resourceId: string) => ({
  methodName: `Buy${sourcePackageId}`,
  targetActionKey: 'KvxShop:ItemModel:Buy',
  targetResource: { sourcePackageId, resourceKind: 'masterData', resourceId },
  parameterOverrides: [{ parameterName: 'quantity', source: { kind: 'domainProperty', propertyId: 'prop_count' } }],
})

/** Two overlays over the items of a shop; a package beside them mounts the items too. */
const project = buildProject({
  shop: {
    types: { Item: { properties: { code: 'string', count: 'int32' }, delegatedActions: [buyIn('shop', 'md_Items')] } },
    masterData: { Items: item('Item') },
  },
  event: {
    on: ['shop'],
    overlays: { EventItem: { of: 'shop.Item', delegatedActions: [buyIn('event', 'md_EventItems')] } },
    masterData: { EventItems: item('EventItem') },
  },
  season: {
    on: ['event', 'shop'],
    overlays: {
      SeasonItem: {
        of: 'event.EventItem',
        renames: { code: 'label', count: 'amount' },
        delegatedActions: [buyIn('season', 'md_Borrowed')],
      },
    },
    masterData: { Own: item('SeasonItem'), Borrowed: item('shop.Item') },
  },
  beside: { on: ['shop'], masterData: { Items: item('shop.Item') } },
})

const packageOf = (id: string) => {
  const pkg = project.getPackage(PackageId.trusted(id))
  if (pkg === undefined) throw new Error(`no package ${id}`)
  return pkg
}

/**
 * Reads with a catalog, without which the actions would stay unchecked.
 */
const snapshotOf = (packageId: string, typeId: string) => {
  const reader = projectSnapshotReaderFor(project, smallCatalog)
  const snapshot = reader.getCompiledSnapshotById(packageOf(packageId), DomainTypeId.trusted(typeId))
  if (snapshot === undefined) throw new Error(`no type ${typeId}`)
  return snapshot
}

test('the targets of a type are mounted on it or on a source, in packages that its own one reads', () => {
  const season = packageOf('season')
  const resolution = project.typeIndex.resolvedTypeInPackage(season, DomainTypeId.trusted('dt_SeasonItem'))
  const found = resolution && collectHostMountedResources(bindPackage(project, season), resolution)
  // Mounts on `shop.Item` count as `host` for the overlay too, whether `shop` or `season` declares
  // them, while the one on `EventItem` is reached only through the source chain. The items of
  // `beside` are absent, although mounted on `shop.Item`, because `season` does not depend on that
  // package.
  expect(found?.map(({ reach, identity }) => [identity.sourcePackageId, identity.resourceId, reach])).toEqual([
    ['shop', 'md_Items', 'host'],
    ['event', 'md_EventItems', 'sourceChain'],
    ['season', 'md_Own', 'host'],
    ['season', 'md_Borrowed', 'host'],
  ])
})

test('actions of a source reach resources that are mounted on the source, and read the names of the overlay', () => {
  const { resolvedDelegatedActions } = snapshotOf('season', 'dt_SeasonItem')
  // The two inherited actions and the own one expect the same: `code` is read as `label` and
  // `count` as `amount`. The empty first slot leaves that slot's content unchecked.
  expect(resolvedDelegatedActions).toMatchObject(
    ['shop', 'event', 'season'].map(() => ({
      kind: 'resolved',
      loaderCtorSlots: [{}, { keyName: 'itemName', valueSource: { kind: 'hostPath', path: ['label'] } }],
      parameterClassification: [{ kind: 'overridden', resolvedSource: { hostPropertyName: 'amount' } }],
    })),
  )
})

test('an action that was resolved in one declaration takes the names of the class that gets it', () => {
  const { resolved, resolvedDelegatedActions } = snapshotOf('shop', 'dt_Item')
  // Pairs the properties that the action was resolved with and those of the class that receives
  // it.
  const host = {
    sourceProperties: resolved.properties.effective,
    hostProperties: snapshotOf('season', 'dt_SeasonItem').resolved.effectiveProperties,
    catalog: smallCatalog,
  }
  // Starts from the action as resolved for `Item` and must arrive at the same names that enriching
  // `SeasonItem` gives.
  expect(resolvedDelegatedActions.map((action) => resolveDelegatedActionInHost(action, host))).toMatchObject([
    {
      loaderCtorSlots: [{}, { valueSource: { kind: 'hostPath', path: ['label'] } }],
      parameterClassification: [{ kind: 'overridden', resolvedSource: { hostPropertyName: 'amount' } }],
    },
  ])
})
