/*
 * Checks that a namespace whose expansion failed yields a refusal for its blocker and another for
 * the cause of the failure.
 */
import { expect, test } from 'vitest'
import type { ExpansionFailure } from '#core/deploy/expansion/binding-expansion.ts'
import type { BuildBlocker } from '#core/deploy/master-data/build-blockers.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { masterDataId } from '#fixtures/deploy-reads.ts'
import { masterDataBuildRefusals } from './build-refusals.ts'
import type { NamespaceNotBuilt } from './namespace-judgement.ts'

const core = PackageId.trusted('core')
const rootId = masterDataId('Root')

const blocker = (name: string): BuildBlocker => ({
  packageId: core,
  resourceId: masterDataId(name),
  resourceRefKey: name,
  cause: { kind: 'resourceRefUnresolved' },
})

const told = blocker('Clans')
/**
 * The cause names two resources: Clans, which is also the blocker, and Host, which owns the
 * source. The expected refusal is filed under Host.
 */
const cause: ExpansionFailure = {
  kind: 'nonLocalMountPath',
  resourceId: masterDataId('Clans'),
  source: { ownerPackageId: core, ownerResourceId: masterDataId('Host') },
}

const deployment: NamespaceNotBuilt = {
  kind: 'namespaceNotBuilt',
  reason: { kind: 'expansionFailed', blockers: [told], cause },
}

const refusals = masterDataBuildRefusals(core, rootId, deployment)

test('refusals name each blocked resource, and the one whose mount leaves the package', () => {
  // Comparing whole arrays fixes the order as well, with blocked resources before the refused
  // expansion.
  expect(refusals.map(({ kind, ownerResourceId }) => [kind, ownerResourceId])).toEqual([
    ['resourceBlocked', 'md_Clans'],
    ['expansionRefused', 'md_Host'],
  ])
})
