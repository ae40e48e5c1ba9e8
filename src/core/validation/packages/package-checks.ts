import type { Package } from '#core/model/packages/package.ts'
import { packageFileNameFault } from '#core/model/persistence/package-directory-name.ts'
import type { MissingDependency } from '#core/model/project/dependency-facts.ts'
import { declaredRangesNotMet } from '#core/model/project/installation/declared-ranges.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { ParentRef, type ResourceId } from '#core/model/references/parent-ref.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { dupKeyForMasterData, dupKeyForUserData } from '#core/rows/checks/resource-duplicates.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from './findings.ts'
import type { PackageIssue } from './package-issues.ts'

const faultsOfPackages = new WeakChainCache<readonly Fault[]>()

/** What is wrong with a package as a whole, whatever rows there are. */
export const packageFaults = ({ bound }: CheckedPackage): readonly Fault[] =>
  cachedComputeWeakChain(faultsOfPackages, [bound.project.structure], bound.pkg.id, () => {
    const issues = packageIssuesOf(bound)
    return issues.length === 0 ? NO_FAULTS : issues.map((source) => faultOf(bound.pkg.id, source))
  })

const faultOf = (packageId: PackageId, source: PackageIssue): Fault => ({
  family: 'package',
  subject: { kind: 'package', packageId },
  tier: source.counted ? 'error' : 'warning',
  source,
})

/** A package needs another one that the project lacks. */
export const missingPackageFault = (source: MissingDependency): Fault =>
  faultOf(source.dependentId, { kind: 'dependencyNotInProject', counted: true, source })

const packageIssuesOf = ({ pkg, project }: ProjectPackage): readonly PackageIssue[] => [
  ...project.structure.dependencies.missingDependencies
    .filter(({ dependentId }) => dependentId === pkg.id)
    .map((source) => ({ kind: 'dependencyNotInProject' as const, counted: true, source })),
  ...declaredRangesNotMet(project, pkg.id).map((range) => ({
    kind: 'declaredRangeNotMet' as const,
    counted: false,
    ...range,
  })),
  ...(pkg.isEditable ? duplicateResources(pkg) : fileNameIssues(pkg, project)),
]

/** A save tells it of packages of the project. */
function fileNameIssues(pkg: Package, project: Project): readonly PackageIssue[] {
  const error = packageFileNameFault(project, pkg)
  return error === undefined ? [] : [{ kind: 'fileNameMissing', counted: true, error }]
}

/** Both copies are sent, or refused, on their own. */
function duplicateResources(pkg: Package): readonly PackageIssue[] {
  const keyed = [
    ...pkg.masterDataResources.toArray().map((resource) => ({
      key: dupKeyForMasterData(resource),
      ref: ExternalResourceRef.masterData(pkg.id, resource.id),
    })),
    ...pkg.userDataResources.toArray().map((resource) => ({
      key: dupKeyForUserData(resource),
      ref: ExternalResourceRef.userData(pkg.id, resource.id),
    })),
  ]
  const groups = Map.groupBy(keyed, ({ key, ref }) => `${ref.resourceKind}/${key}`)
  const parents = new Set<ResourceId | undefined>(
    [...pkg.masterDataResources, ...pkg.userDataResources].map(({ parent }) => ParentRef.parentId<ResourceId>(parent)),
  )
  return Array.from(groups.values()).flatMap((group): readonly PackageIssue[] => {
    if (group.length === 1) return []
    const resources = group.map(({ ref }) => ref)
    const bare = resources.filter(({ resourceId }) => !parents.has(resourceId))
    return [{ kind: 'duplicateResources', counted: false, resources, bare: bare.length < resources.length ? bare : [] }]
  })
}
