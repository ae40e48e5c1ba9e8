/*
 * Checks the delegated actions stated on the elements of inline lists. `Chest` has a list
 * `rewards` whose elements hold a further list `parts`, and both state the same action, so the
 * outcome depends on where the resource is mounted. The package `event` overlays `Chest` without
 * declaring a list, which shows who is told about them.
 */
import { expect, test } from 'vitest'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { ownedInlineElementDelegatedActions } from './owned-inline-actions.ts'

const buy = (resourceId: string) => ({
  methodName: 'Buy',
  targetActionKey: 'KvxShop:ItemModel:Buy',
  targetResource: { sourcePackageId: 'base', resourceKind: 'masterData', resourceId },
  parameterOverrides: [],
})

const parts = { elements: { code: 'string' }, key: ['code'], delegatedActions: [buy('md_Items')] }
const rewards = { elements: { code: 'string', parts }, key: ['code'], delegatedActions: [buy('md_Items')] }

/**
 * `Items` is mounted on `Chest/rewards`, which fits the outer list but not the one nested in it.
 */
const project = buildProject({
  base: {
    types: { Chest: { properties: { code: 'string', rewards } } },
    masterData: {
      Shop: { model: 'shop/Namespace', bindings: { name: 'static main' } },
      Items: {
        model: 'shop/ItemModel',
        parent: 'Shop',
        mount: 'Chest/rewards',
        bindings: { name: 'Chest/rewards.code' },
      },
    },
  },
  event: { on: ['base'], overlays: { Chest: { of: 'base.Chest' } } },
})

/**
 * Joins the results of all compiled types in the package into one list.
 */
const actionsOf = (packageId: string) => {
  const bound = requirePackage(project, PackageId.trusted(packageId))
  const snapshots = projectSnapshotReaderFor(project, smallCatalog).getCompiledSnapshots(bound.pkg)
  return [...snapshots.values()].flatMap((snapshot) =>
    ownedInlineElementDelegatedActions(bound, snapshot, smallCatalog),
  )
}

test('the elements of a list call actions of resources that are mounted on that very list', () => {
  // The outer list comes first. The action of `parts` is still returned, with its path and the
  // reason why it does not resolve.
  expect(actionsOf('base')).toMatchObject([
    { propertyNames: ['rewards'], diagnostics: [] },
    {
      propertyNames: ['rewards', 'parts'],
      diagnostics: [{ code: 'delegatedActionUnresolved', reason: { kind: 'TargetNotMountingDomainType' } }],
    },
  ])
})

test('a list is told by the package that declares it alone', () => {
  // The overlay gets nothing, not even the problem in `parts`, so that is told once, in `base`.
  expect(actionsOf('event')).toEqual([])
})
