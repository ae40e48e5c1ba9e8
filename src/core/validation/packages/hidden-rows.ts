import type { PackageRef } from '#core/model/packages/package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { subjectOfRows } from '#core/rows/checks/finding-place.ts'
import { type DeployWithheldReference, rowsDeployWithholds } from '#core/rows/checks/withheld-references.ts'
import { deployWithheldReferences } from '#core/validation/instances/withheld-references.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from './findings.ts'

const faultsOfWithholders = new WeakChainCache<readonly Fault[]>()

/** Rows that the package keeps from being sent though others refer to them. Who refers to one is told too: both can end it. */
export function hiddenRowFaults({ bound, catalog }: CheckedPackage): readonly Fault[] {
  const { pkg, project } = bound
  if (!rowsDeployWithholds(project).withholderIds.has(pkg.id)) return NO_FAULTS
  const references = deployWithheldReferences({ project, catalog }).flatMap((reference) => {
    const { withholds } = reference.withheldBy.find(({ packageId }) => packageId === pkg.id) ?? {}
    return withholds === undefined || reference.tier === 'notice' ? [] : [{ ...reference, withholding: withholds }]
  })
  if (references.length === 0) return NO_FAULTS
  const told = references.map(({ key, tier, withholding }) => [key, tier, withholding])
  return cachedComputeWeakChain(faultsOfWithholders, [project.structure], JSON.stringify([pkg.id, told]), () =>
    Array.from(Map.groupBy(references, rowKeyOf).values()).flatMap((ofRow): readonly Fault[] => {
      const [first] = ofRow
      if (first === undefined) return []
      const { refId, targetRowType, targetType, withholding } = first
      const isError = ofRow.some(({ tier }) => tier === 'error')
      const referrers = new Map(ofRow.map(({ referrer }): [PackageId, PackageRef] => [referrer.id, referrer.toRef()]))
      return [
        {
          family: 'package',
          subject: subjectOfRows(bound, targetRowType),
          tier: isError ? 'error' : 'warning',
          source: {
            kind: 'referencedRowWithheld',
            counted: isError,
            refId,
            targetRowType,
            targetType,
            withholding,
            referrers: Array.from(referrers.values()),
          },
        },
      ]
    }),
  )
}

const rowKeyOf = ({ refId, targetRowType }: DeployWithheldReference): string =>
  `${PackageTypeKey.toKeyString(targetRowType)} ${refId}`
