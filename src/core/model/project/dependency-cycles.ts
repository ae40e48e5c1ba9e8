import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { PackageName } from '#core/values/names/names.ts'

export type DependencyEdge = { readonly packageId: PackageId; readonly dependencyPackageId: PackageId }

/** A closed path along dependencies: its first package stands at its end again. */
export type PackageDependencyCycle = {
  readonly packageIds: readonly PackageId[]
  readonly packageNames: readonly PackageName[]
}

/** Packages that all reach each other, or one that depends on itself. */
export type CyclicDependencyComponent = {
  readonly packageIds: readonly PackageId[]
  /** All dependencies between the members. */
  readonly dependencyEdges: readonly DependencyEdge[]
  readonly representativeCycle: PackageDependencyCycle
}

/** How the packages of a project depend on each other. */
type DependencyNetwork = {
  /** Dependencies that the project holds, in the order in which the package declares them. */
  dependenciesOf(id: PackageId): readonly PackageId[]
  nameOf(id: PackageId): PackageName
}

export const PackageDependencyCycle = {
  containsEdge: ({ packageIds }: PackageDependencyCycle, { packageId, dependencyPackageId }: DependencyEdge): boolean =>
    packageIds.some((id, index) => id === packageId && packageIds[index + 1] === dependencyPackageId),
}

/** Nothing for a package on its own. */
export function cyclicComponentOf(
  packageIds: readonly PackageId[],
  network: DependencyNetwork,
): CyclicDependencyComponent | undefined {
  const members = new Set(packageIds)
  const internal = new Map(
    packageIds.map((id) => [id, network.dependenciesOf(id).filter((dependency) => members.has(dependency))]),
  )
  const dependencyEdges = [...internal].flatMap(([packageId, dependencies]) =>
    dependencies.map((dependencyPackageId) => ({ packageId, dependencyPackageId })),
  )
  if (dependencyEdges.length === 0) return undefined
  return {
    packageIds,
    dependencyEdges,
    representativeCycle: cycleOf(closedFromFirstName(firstCircle(internal), network), network),
  }
}

/** The shortest cycle that starts with the edge. */
export function cycleThrough(
  { packageId, dependencyPackageId }: DependencyEdge,
  network: DependencyNetwork,
): PackageDependencyCycle {
  const reachedFrom = new Map<PackageId, PackageId | undefined>([[dependencyPackageId, undefined]])
  for (const reached of reachedFrom.keys()) {
    if (reached === packageId) break
    for (const next of network.dependenciesOf(reached)) if (!reachedFrom.has(next)) reachedFrom.set(next, reached)
  }
  if (!reachedFrom.has(packageId)) {
    return invariantViolation(`Dependency edge ${packageId} -> ${dependencyPackageId} is on no cycle`)
  }
  const path: PackageId[] = []
  for (let id: PackageId | undefined = packageId; id !== undefined; id = reachedFrom.get(id)) path.unshift(id)
  return cycleOf([packageId, ...path], network)
}

const cycleOf = (packageIds: readonly PackageId[], network: DependencyNetwork): PackageDependencyCycle => ({
  packageIds,
  packageNames: packageIds.map((id) => network.nameOf(id)),
})

/** Follows the first dependency of each member until one comes back. */
function firstCircle(internal: ReadonlyMap<PackageId, readonly PackageId[]>): readonly PackageId[] {
  const walked: PackageId[] = []
  for (let [member] = internal.keys(); member !== undefined; ) {
    const start = walked.indexOf(member)
    if (start !== -1) return walked.slice(start)
    walked.push(member)
    const next = internal.get(member)?.[0]
    if (next === undefined) return invariantViolation(`Cyclic component member ${member} has no internal dependency`)
    member = next
  }
  return walked
}

/** Starts at the package whose name, then id, comes first, so that the same circle is always told alike. */
function closedFromFirstName(circle: readonly PackageId[], network: DependencyNetwork): readonly PackageId[] {
  const [first] = circle.toSorted(
    (a, b) => compareIdentifierOrdinal(network.nameOf(a), network.nameOf(b)) || compareIdentifierOrdinal(a, b),
  )
  if (first === undefined) return circle
  const start = circle.indexOf(first)
  return [...circle.slice(start), ...circle.slice(0, start), first]
}
