import type { PackageStructure } from '#core/model/packages/package.ts'
import {
  collectPackageResourceStructuralErrors,
  type PackageResourceDiagnostic,
  packageResourceDiagnostic,
} from '#core/model/packages/resource-diagnostics.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { ResourceRefTarget } from '#core/model/references/resource-ref.ts'
import type { ValidationTier } from '#core/rows/checks/cell-causes.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

export const subjectOfResource = (packageId: PackageId, resource: ResourceRefTarget): ProblemSubject =>
  resource.resourceKind === 'masterData'
    ? { kind: 'masterDataResource', packageId, resourceId: resource.resourceId }
    : { kind: 'userDataResource', packageId, resourceId: resource.resourceId }

const faultsOfStructure = new WeakMap<PackageStructure, readonly Fault[]>()

/** What is wrong with the trees in which the resources of a package stand. */
export const resourceTreeFaults = ({ bound: { pkg } }: CheckedPackage): readonly Fault[] =>
  cachedCompute(faultsOfStructure, pkg.structure, () => {
    const faults = collectPackageResourceStructuralErrors(pkg.structure).flatMap((error): readonly Fault[] => {
      const source = packageResourceDiagnostic(pkg, error)
      // The analysis of a resource tells its own faults, the check of player data a master that is gone.
      if (source.code === 'resourceStructure' || source.code === 'danglingUserDataMasterLink') return []
      const subject = subjectOfResource(pkg.id, source.anchor)
      return [{ family: 'resourceTree', subject, tier: tierOf(source, subject), source }]
    })
    return faults.length === 0 ? NO_FAULTS : faults
  })

function tierOf({ code, severity }: PackageResourceDiagnostic, { kind }: ProblemSubject): ValidationTier {
  // The deployment refuses master data whose parent is gone.
  if (code === 'hierarchyOrphanParent' && kind === 'masterDataResource') return 'error'
  // It sends both elements, the one behind the other.
  return code === 'hierarchyArrayElementIndexCollision' ? 'warning' : severity
}
