import { stronglyConnectedComponents } from '#core/values/collections/strongly-connected-components.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** A package that can be installed, with those that must be there before it. */
export type InstallCandidate = { readonly id: PackageId; readonly dependsOn: readonly PackageId[] }

export type InstallPlanFailure =
  | { readonly kind: 'duplicateNode' | 'unknownSelectedPackage'; readonly packageId: PackageId }
  /** `sourcePackageId` asks for the package that there is not. */
  | { readonly kind: 'unknownDependency'; readonly packageId: PackageId; readonly sourcePackageId: PackageId }
  | {
      readonly kind: 'cycle'
      readonly packageId: PackageId
      /** Begins and ends with the package. */
      readonly cyclePath: readonly PackageId[]
      /** The selected package that leads there. */
      readonly rootPackageId: PackageId
    }

/** The selected features and all that they need, each behind those that it depends on. */
export function planFeatureInstall<Feature extends InstallCandidate>(
  candidates: Iterable<Feature>,
  selectedIds: readonly PackageId[],
): Result<readonly Feature[], InstallPlanFailure> {
  const byId = new Map<PackageId, Feature>()
  for (const candidate of candidates) {
    if (byId.has(candidate.id)) return Result.failure({ kind: 'duplicateNode', packageId: candidate.id })
    byId.set(candidate.id, candidate)
  }
  const needed = new Map<PackageId, readonly PackageId[]>()
  for (const rootPackageId of selectedIds) {
    if (!byId.has(rootPackageId)) {
      return Result.failure({ kind: 'unknownSelectedPackage', packageId: rootPackageId })
    }
    const reached = new Set([rootPackageId])
    // The loop also visits what it adds.
    for (const id of reached) {
      const dependsOn = byId.get(id)?.dependsOn ?? []
      const unknown = dependsOn.find((dependency) => !byId.has(dependency))
      if (unknown !== undefined) {
        return Result.failure({ kind: 'unknownDependency', packageId: unknown, sourcePackageId: id })
      }
      needed.set(id, dependsOn)
      for (const dependency of dependsOn) reached.add(dependency)
    }
    const [packageId, ...others] = cycleOf(needed)
    if (packageId !== undefined) {
      return Result.failure({ kind: 'cycle', packageId, cyclePath: [packageId, ...others, packageId], rootPackageId })
    }
  }
  const { components } = stronglyConnectedComponents(needed)
  return Result.success(components.flat().flatMap((id) => byId.get(id) ?? []))
}

/** The shortest way from a package back to itself, without its end. */
function cycleOf(needed: ReadonlyMap<PackageId, readonly PackageId[]>): readonly PackageId[] {
  for (const component of stronglyConnectedComponents(needed).components) {
    const [start] = component
    if (start === undefined) continue
    const ways = new Map<PackageId, readonly PackageId[]>([[start, [start]]])
    for (const [id, way] of ways) {
      const next = needed.get(id) ?? []
      if (next.includes(start)) return way
      for (const dependency of next) {
        if (!ways.has(dependency)) ways.set(dependency, [...way, dependency])
      }
    }
  }
  return []
}
