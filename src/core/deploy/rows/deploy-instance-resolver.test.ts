import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { type DeployContextInstanceResolver, deployInstanceResolverFor } from './deploy-instance-resolver.ts'
import type { DeployRow } from './deploy-row-types.ts'
import { ownedMountDeployRows } from './resource-deploy-rows.ts'

const packageOf = (project: Project, id: string) => requirePackage(project, PackageId.trusted(id)).pkg

const resolverOf = (project: Project, id: string): DeployContextInstanceResolver => {
  const resolver = deployInstanceResolverFor(packageOf(project, id), project)
  if (resolver.kind === 'failure') throw new Error(JSON.stringify(resolver.error))
  return resolver.value
}

const refusalOf = (project: Project, id: string): unknown => {
  const resolver = deployInstanceResolverFor(packageOf(project, id), project)
  return resolver.kind === 'failure' ? resolver.error : undefined
}

const items = (more: ShortPackage = {}): ShortPackage => ({
  types: { Item: { properties: { price: 'int32' } } },
  rows: { Item: { sword: { price: 5 }, axe: { price: 3 } } },
  masterData: { Items: { model: 'shop/ItemModel', mount: 'Item', bindings: { name: 'Item.id', price: 'Item.price' } } },
  ...more,
})

const ITEM = { definitionTypeId: DomainTypeId.trusted('dt_Item') }
const PRICE = PropertyId.trusted('prop_price')
const REWARDS = MountPath.inlineElement(MountPath.local(ITEM.definitionTypeId), [PropertyId.trusted('prop_rewards')])

const shown = ({ deployId, instance, aliasIds }: DeployRow) => [deployId, instance.id, aliasIds]

test('rows come as the whole project composes them', () => {
  const project = buildProject({
    game: items(),
    event: {
      on: ['game'],
      rows: { 'game.Item': { bow: { price: 1 } } },
      changes: { 'game.Item': { sword: { price: 2 }, axe: 'hidden' } },
    },
  })
  const { source, rows } = resolverOf(project, 'game').scopedRowSource(ITEM)
  expect(source).toMatchObject({ kind: 'resolved', root: { packageId: 'game', domainTypeId: 'dt_Item' } })
  expect(rows.map(({ deployId, identity, instance }) => [deployId, identity.owner, instance.getValue(PRICE)])).toEqual([
    ['sword', 'game', 2],
    ['bow', 'event', 1],
  ])
})

test('a row whose key does not compose has no deploy id, and its elements have none either', () => {
  const rewards = { elements: { code: { type: 'string', bindingHint: 'masterData' } }, key: ['code'] }
  const project = buildProject({
    game: items({
      types: { Item: { key: ['code'], properties: { code: 'string', rewards } } },
      rows: { Item: { old: { code: 'new', rewards: [{ code: 'a' }] }, half: { rewards: [{ code: 'b' }] } } },
      masterData: { Rewards: { model: 'shop/OfferModel', mount: 'Item/rewards' } },
    }),
  })
  const game = packageOf(project, 'game')
  const owned = Result.unwrap(ownedMountDeployRows(game, project, REWARDS))
  expect(resolverOf(project, 'game').scopedRowSource(ITEM).rows.map(shown)).toEqual([
    ['new', 'new', ['old']],
    [undefined, 'half', []],
  ])
  expect(owned.rows.map(shown)).toEqual([
    ['new.a', 'new.a', ['old.a']],
    [undefined, 'half.b', []],
  ])
  expect(owned.identityIssues.map(({ owner, issue }) => [owner, issue.kind])).toEqual([
    ['game', 'compositeKeyValueInvalid'],
  ])
})

test('rows that only an expression calculates with are read too, and those of other types are not', () => {
  const sum = { kind: 'expression', expression: 'SUM("dt_Price", "prop_amount")', inlineElements: [] }
  const project = buildProject({
    game: items({
      types: {
        Item: { key: ['cost'], properties: { cost: 'ref Price' } },
        Price: { properties: { amount: 'int32' } },
        Note: {},
      },
      rows: { Item: { low: { cost: 'low' } }, Price: { low: { amount: 1 }, high: {} }, Note: { todo: {} } },
      masterData: { Items: { model: 'shop/ItemModel', mount: 'Item', bindings: { bundleSize: sum } } },
    }),
  })
  const resolver = resolverOf(project, 'game')
  expect(Array.from(resolver, ({ id }) => id)).toEqual(['low', 'low', 'high'])
  const price = { packageId: PackageId.trusted('game'), domainTypeId: DomainTypeId.trusted('dt_Price') }
  expect(resolver.resolverSourceTypeNameFor(price)).toBe('Price')
})

test('the elements of a list that is gone are not read', () => {
  const project = buildProject({ game: items() })
  expect(ownedMountDeployRows(packageOf(project, 'game'), project, REWARDS)).toMatchObject({
    error: { code: 'hostMapping.rowSourceUnresolved', context: { reason: 'mountNotMapped' } },
  })
})

test.each<[string, Project, object]>([
  [
    'two types are read under one name',
    buildProject({
      core: { types: { Item: {} } },
      game: items({
        on: ['core'],
        types: { Own: { name: 'Item' } },
        masterData: { Items: { model: 'shop/ItemModel', mount: 'core.Item' } },
      }),
    }),
    {
      code: 'hostMapping.resolverSourceNameAmbiguous',
      context: { resolverSourceName: 'Item', typeIds: ['dt_Own', 'dt_Item'] },
    },
  ],
  [
    'packages give the type competing keys',
    buildProject({
      game: items(),
      summer: { on: ['game'], overlays: { Item: { of: 'game.Item', key: ['price'] } } },
      spring: { on: ['game'], overlays: { Item: { of: 'game.Item', key: ['price'] } } },
    }),
    {
      code: 'hostMapping.compositeKeyContested',
      context: { domainTypeName: 'Item', packageNames: ['spring', 'summer'] },
    },
  ],
  [
    'packages disagree on a row',
    buildProject({
      game: items({ rows: {} }),
      summer: { on: ['game'], rows: { 'game.Item': { bow: { price: 1 } } } },
      spring: { on: ['game'], rows: { 'game.Item': { bow: { price: 2 } } } },
    }),
    {
      code: 'hostMapping.rowsConflicted',
      detail: { conflicts: [{ kind: 'siblingAuthored', rowId: 'bow' }] },
    },
  ],
  [
    'a value that master data reads is not sent',
    buildProject({
      game: { types: { Item: {} }, rows: { Item: { sword: {} } } },
      event: {
        on: ['game'],
        overlays: { Item: { of: 'game.Item', properties: { bonus: 'int32' } } },
        changes: { 'game.Item': { sword: { bonus: 7 } } },
        masterData: { Items: { model: 'shop/ItemModel', mount: 'Item', bindings: { name: 'Item.bonus' } } },
      },
      fair: { on: ['game'], overlays: { Item: { of: 'game.Item', properties: { malus: 'int32' } } } },
      late: {
        on: ['game', 'event', 'fair'],
        overlays: { Item: { of: 'game.Item', properties: {} } },
        rows: { 'game.Item': { bow: {} } },
      },
    }),
    {
      code: 'hostMapping.rowValueOutsideView',
      context: {
        rowId: 'sword',
        propertyName: 'bonus',
        packageName: 'game',
        writerPackageName: 'event',
        viewPackageName: 'late',
        causedByPackageNames: ['late'],
      },
    },
  ],
])('no rows are read while %s', (_, project, refusal) => {
  const reader = project.getPackage(PackageId.trusted('event')) === undefined ? 'game' : 'event'
  expect(refusalOf(project, reader)).toMatchObject(refusal)
})
