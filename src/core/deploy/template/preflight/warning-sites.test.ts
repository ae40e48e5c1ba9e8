/*
 * Checks the two ways from a warning to the resources behind it: refusals, which must come back as
 * the very same array while they fit the error, and standalone sites.
 */
import { expect, test } from 'vitest'
import type { BuildBlocker } from '#core/deploy/master-data/build-blockers.ts'
import { masterDataBuildRefusals } from '#core/deploy/master-data/namespaces/build-refusals.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { CLANS, DEPLOY_WARNINGS } from '#fixtures/deploy-warnings.ts'
import { deployWarningBuildRefusals, standaloneSites } from './warning-sites.ts'

const packageId = PackageId.trusted('core')
const { resourceId } = CLANS

const blocked = (id: string) => {
  const blocker: BuildBlocker = {
    packageId,
    resourceId: MasterDataResourceId.trusted(id),
    resourceRefKey: id,
    cause: { kind: 'resourceRefUnresolved' },
  }
  return { kind: 'buildBlocked', blockers: [blocker] } as const
}

test('a warning gives its own refusals only while they explain its error', () => {
  // The refusals are built from this same error object, which is what ties them to the warning.
  const error = blocked('md_own')
  const refusals = masterDataBuildRefusals(packageId, resourceId, { kind: 'refused', error })
  const warning = { kind: 'settingsBuildFailed', ...CLANS, detail: { kind: 'structured', error }, refusals } as const
  expect(deployWarningBuildRefusals(packageId, warning)).toBe(refusals)

  // With another error in `detail` the stored refusals no longer match by identity, so new ones
  // are derived and name `md_other` instead of `md_own`.
  const other = { kind: 'structured', error: blocked('md_other') } as const
  expect(deployWarningBuildRefusals(packageId, { ...warning, detail: other })).toMatchObject([
    { kind: 'resourceBlocked', ownerResourceId: 'md_other' },
  ])
})

test('warnings lead to the resources that they blame', () => {
  const { noServiceCatalog, namespaceMissingName, namespaceExpansionFailed, settingsBuildFailed } = DEPLOY_WARNINGS
  const site = { packageId, resourceId }
  expect(standaloneSites(packageId, noServiceCatalog)).toEqual([])
  expect(standaloneSites(packageId, namespaceMissingName)).toEqual([site])
  expect(standaloneSites(packageId, namespaceExpansionFailed)).toEqual([site])
  // An empty result does not mean that no resource is involved: an error without standalone sites
  // may still give refusals.
  expect(standaloneSites(packageId, settingsBuildFailed)).toEqual([])
})
