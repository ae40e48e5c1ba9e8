import { expect, test } from 'vitest'
import type { BuildBlocker } from '#core/deploy/build/build-blockers.ts'
import type { ExpansionFailure } from '#core/deploy/expansion/binding-expansion.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { masterDataId } from '#fixtures/deploy-reads.ts'
import { masterDataBuildRefusals } from './build-refusals.ts'
import type { NamespaceNotBuilt } from './namespace-judgement.ts'
import { filterUncheckedBesideRefusals, type UncheckedRootReason } from './unchecked-roots.ts'

const core = PackageId.trusted('core')
const rootId = masterDataId('Root')

const blocker = (name: string): BuildBlocker => ({
  packageId: core,
  resourceId: masterDataId(name),
  resourceRefKey: name,
  cause: { kind: 'resourceRefUnresolved' },
})

const told = blocker('Clans')
const other = blocker('Roles')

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
  expect(refusals.map(({ kind, ownerResourceId }) => [kind, ownerResourceId])).toEqual([
    ['resourceBlocked', 'md_Clans'],
    ['expansionRefused', 'md_Host'],
  ])
})

const namespace = ExternalResourceRef.masterData(core, rootId)

test.each<[string, UncheckedRootReason, UncheckedRootReason | undefined]>([
  ['all blockers are told', { kind: 'resourcesBlocked', blockers: [told] }, undefined],
  [
    'one of them is not',
    { kind: 'resourcesBlocked', blockers: [told, other] },
    { kind: 'resourcesBlocked', blockers: [other] },
  ],
  [
    'an equal blocker is another one',
    { kind: 'resourcesBlocked', blockers: [{ ...told }] },
    { kind: 'resourcesBlocked', blockers: [told] },
  ],
  ['the cause is told', { kind: 'bindingExpansionRefused', cause }, undefined],
  ['the judgement is told', { kind: 'namespaceNotDeployed', namespace, deployment }, undefined],
  [
    'another judgement',
    { kind: 'namespaceNotDeployed', namespace, deployment: { ...deployment } },
    { kind: 'namespaceNotDeployed', namespace, deployment },
  ],
  ['anything else', { kind: 'notUnderNamespace' }, { kind: 'notUnderNamespace' }],
])('a reason stays unless a refusal tells it: %s', (_, reason, expected) => {
  const left = filterUncheckedBesideRefusals(core, new Map([[rootId, reason]]), new Map([[rootId, refusals]]))
  expect(left.get(rootId)).toEqual(expected)
})
