import type { PackageDependency, PackageDependencyCollection } from '#core/model/package-sources/package-dependency.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { stronglyConnectedComponents } from '#core/values/collections/strongly-connected-components.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { PackageName } from '#core/values/names/names.ts'
import {
  type CyclicDependencyComponent,
  cycleThrough,
  cyclicComponentOf,
  type DependencyEdge,
  type PackageDependencyCycle,
} from './dependency-cycles.ts'

/** What the dependencies of a project are read from. */
export type DependentPackage = {
  readonly id: PackageId
  readonly name: PackageName
  readonly dependencies: PackageDependencyCollection
}

/** A package declares that it needs one that the project lacks. */
export type MissingDependency = {
  readonly dependentId: PackageId
  readonly dependentName: PackageName
  readonly dependency: PackageDependency
}

/** What a further dependency of a package on another one would be. */
type DependencyConnection = 'reached' | 'closesCycle' | 'newEdge'

export type NewCycleOptions = {
  /** The edge to report when it lies on a new cycle. */
  readonly preferred?: DependencyEdge
  /** A package that had another id before. */
  readonly rename?: { readonly oldId: PackageId; readonly newId: PackageId }
}

const remembered = new WeakChainCache<DependencyFacts>()

/** The same facts as long as no package comes, goes, moves or changes its id, its name or its dependencies. */
export function dependencyFactsOf(packages: Iterable<DependentPackage>): DependencyFacts {
  const dependents = Array.from(packages, ({ id, name, dependencies }) => ({ id, name, dependencies }))
  const inputs = dependents.map(({ dependencies }) => dependencies)
  const text = JSON.stringify(dependents.map(({ id, name }) => [id, name]))
  return cachedComputeWeakChain(remembered, inputs, text, () => new DependencyFacts(dependents))
}

/**
 * Which packages of a project depend on which. Packages are named by their ids, so that the answers outlive every
 * edit of what the packages hold.
 */
export class DependencyFacts {
  readonly #packages: ReadonlyMap<PackageId, DependentPackage>
  readonly #dependencies: ReadonlyMap<PackageId, readonly PackageId[]>
  readonly #dependents: ReadonlyMap<PackageId, readonly PackageId[]>
  readonly #componentOf: ReadonlyMap<PackageId, DependencyComponent>
  readonly #closures = new Map<PackageId, readonly PackageId[]>()
  readonly #readers = new Map<PackageId, readonly PackageId[]>()
  #missingDependencies?: readonly MissingDependency[]
  #cyclicComponents?: readonly CyclicDependencyComponent[]
  #dependenciesFirst?: readonly PackageId[]

  constructor(packages: readonly DependentPackage[]) {
    const ids = new Set(packages.map(({ id }) => id))
    const declared = packages.flatMap(({ id, dependencies }) =>
      Array.from(dependencies.keys(), (dependencyPackageId) => ({ packageId: id, dependencyPackageId })),
    )
    const dependents = Map.groupBy(declared, ({ dependencyPackageId }) => dependencyPackageId)
    this.#packages = new Map(packages.map((node) => [node.id, node]))
    this.#dependencies = new Map(
      packages.map(({ id, dependencies }) => [id, [...dependencies.keys()].filter((key) => ids.has(key))]),
    )
    this.#dependents = new Map([...dependents].map(([id, edges]) => [id, edges.map(({ packageId }) => packageId)]))
    this.#componentOf = componentsByPackage(this.#dependencies)
  }

  /** In project order, then in the order of declaration. */
  get missingDependencies(): readonly MissingDependency[] {
    this.#missingDependencies ??= [...this.#packages.values()].flatMap(({ id, name, dependencies }) =>
      Array.from(dependencies)
        .filter(({ packageId }) => !this.#packages.has(packageId))
        .map((dependency) => ({ dependentId: id, dependentName: name, dependency })),
    )
    return this.#missingDependencies
  }

  /** Every package stands behind all that it depends on; those of one cycle stand together. */
  get dependenciesFirst(): readonly PackageId[] {
    this.#dependenciesFirst ??= inStableOrder(new Set(this.#componentOf.values()))
    return this.#dependenciesFirst
  }

  get cyclicComponents(): readonly CyclicDependencyComponent[] {
    this.#cyclicComponents ??= Array.from(new Set(this.#componentOf.values())).flatMap(
      ({ packageIds }) => cyclicComponentOf(packageIds, this) ?? [],
    )
    return this.#cyclicComponents
  }

  nameOf(id: PackageId): PackageName {
    return this.#packages.get(id)?.name ?? unknownPackage(id)
  }

  /** The direct dependencies that the project holds, in the order of their declaration. */
  dependenciesOf(id: PackageId): readonly PackageId[] {
    return this.#dependencies.get(id) ?? unknownPackage(id)
  }

  /** The package and all that it reaches, the most derived first. */
  closureOf(id: PackageId): readonly PackageId[] {
    return cachedCompute(this.#closures, id, () => [
      id,
      ...this.dependenciesFirst.filter((other) => other !== id && this.closureIncludes(id, other)).reverse(),
    ])
  }

  /** The package and all that reach it, each behind those that it depends on. */
  readersOf(id: PackageId): readonly PackageId[] {
    return cachedCompute(this.#readers, id, () =>
      this.dependenciesFirst.filter((other) => this.closureIncludes(other, id)),
    )
  }

  closureIncludes(id: PackageId, otherId: PackageId): boolean {
    const component = this.#requireComponent(id)
    const other = this.#componentOf.get(otherId)
    return other !== undefined && (component === other || isBelow(component, other))
  }

  /** Whether the package reaches the other one, which does not reach it. */
  strictlyDependsOn(id: PackageId, otherId: PackageId): boolean {
    return isBelow(this.#requireComponent(id), this.#requireComponent(otherId))
  }

  /** The packages that declare a dependency on this one, which the project may lack. */
  directDependentsOf(id: PackageId): readonly PackageId[] {
    return this.#dependents.get(id) ?? []
  }

  /** All other packages that reach this one, in project order. */
  transitiveDependentsOf(id: PackageId): readonly PackageId[] {
    const direct = this.directDependentsOf(id)
    return [...this.#packages.keys()].filter(
      (other) => other !== id && direct.some((dependent) => this.closureIncludes(other, dependent)),
    )
  }

  dependencyConnection(id: PackageId, targetId: PackageId): DependencyConnection {
    if (this.closureIncludes(id, targetId)) return 'reached'
    return this.closureIncludes(targetId, id) ? 'closesCycle' : 'newEdge'
  }

  /**
   * The groups of packages that the package reaches, its own among them, each behind those that it depends on. The
   * search does not pass a group whose members are all skipped.
   */
  componentsReachedFrom(id: PackageId, skip: (id: PackageId) => boolean): readonly (readonly PackageId[])[] {
    const visited = new Set<DependencyComponent>()
    const reached: (readonly PackageId[])[] = []
    const visit = (component: DependencyComponent) => {
      if (visited.has(component)) return
      visited.add(component)
      if (component.packageIds.every(skip)) return
      component.dependencies.forEach(visit)
      reached.push(component.packageIds)
    }
    visit(this.#requireComponent(id))
    return reached
  }

  /** The packages on which no other one of them strictly depends, each once. */
  maximalFrontier(ids: Iterable<PackageId>): readonly PackageId[] {
    const distinct = [...new Set(ids)]
    const components = [...new Set(distinct.map((id) => this.#requireComponent(id)))]
    return distinct.filter((id) => !components.some((other) => isBelow(other, this.#requireComponent(id))))
  }

  /** The first cycle with an edge that lay on no cycle before. */
  cycleClosedSince(
    previous: DependencyFacts,
    { preferred, rename }: NewCycleOptions = {},
  ): PackageDependencyCycle | undefined {
    const renamed = (id: PackageId) => (id === rename?.oldId ? rename.newId : id)
    const known = new Set(
      cyclicEdgesOf(previous).map(({ packageId, dependencyPackageId }) =>
        edgeKey({ packageId: renamed(packageId), dependencyPackageId: renamed(dependencyPackageId) }),
      ),
    )
    const added = cyclicEdgesOf(this).filter((edge) => !known.has(edgeKey(edge)))
    const preferredKey = preferred && edgeKey(preferred)
    const edge = added.find((candidate) => edgeKey(candidate) === preferredKey) ?? added[0]
    return edge && cycleThrough(edge, this)
  }

  #requireComponent(id: PackageId): DependencyComponent {
    return this.#componentOf.get(id) ?? unknownPackage(id)
  }
}

/** Packages that reach each other. */
type DependencyComponent = {
  readonly index: number
  readonly packageIds: readonly PackageId[]
  readonly dependencies: readonly DependencyComponent[]
  /** The indices of all other components that it reaches, one bit each. */
  readonly below: Uint32Array
}

export const unknownPackage = (id: PackageId): never =>
  invariantViolation(`Invariant violation: the project holds no package ${id}`)

const edgeKey = ({ packageId, dependencyPackageId }: DependencyEdge): string => `${packageId} ${dependencyPackageId}`

const cyclicEdgesOf = (facts: DependencyFacts): readonly DependencyEdge[] =>
  facts.cyclicComponents.flatMap(({ dependencyEdges }) => dependencyEdges)

/** In an order in which each component stands behind those that it reaches. */
function componentsByPackage(
  dependencies: ReadonlyMap<PackageId, readonly PackageId[]>,
): ReadonlyMap<PackageId, DependencyComponent> {
  const { components } = stronglyConnectedComponents(dependencies)
  const componentOf = new Map<PackageId, DependencyComponent>()
  for (const [index, packageIds] of components.entries()) {
    // The component is not in the map yet, so that dependencies between its own members are left out.
    const reached = new Set(
      packageIds.flatMap((id) => dependencies.get(id) ?? []).flatMap((id) => componentOf.get(id) ?? []),
    )
    const component = { index, packageIds, dependencies: [...reached], below: indicesBelow(reached, index) }
    for (const id of packageIds) componentOf.set(id, component)
  }
  return componentOf
}

/** A component depends only on those with a smaller index. */
function indicesBelow(dependencies: Iterable<DependencyComponent>, index: number): Uint32Array {
  const bits = new Uint32Array((index >>> 5) + 1)
  const add = (word: number, at: number) => {
    bits[at] = (bits[at] ?? 0) | word
  }
  for (const dependency of dependencies) {
    dependency.below.forEach(add)
    add(1 << (dependency.index & 31), dependency.index >>> 5)
  }
  return bits
}

const isBelow = ({ below }: DependencyComponent, { index }: DependencyComponent): boolean =>
  (((below[index >>> 5] ?? 0) >>> (index & 31)) & 1) === 1

/** Of the components whose dependencies are all placed, the one with the smallest package id comes next. */
function inStableOrder(components: Iterable<DependencyComponent>): readonly PackageId[] {
  const waiting = Array.from(components, (component) => ({
    component,
    packageIds: component.packageIds.toSorted(compareIdentifierOrdinal),
  })).sort((a, b) => compareIdentifierOrdinal(a.packageIds[0] ?? '', b.packageIds[0] ?? ''))
  const placed = new Set<DependencyComponent>()
  const order: PackageId[] = []
  while (waiting.length > 0) {
    const position = waiting.findIndex(({ component }) => component.dependencies.every((other) => placed.has(other)))
    if (position === -1) return invariantViolation('Component graph contains a cycle')
    for (const { component, packageIds } of waiting.splice(position, 1)) {
      placed.add(component)
      order.push(...packageIds)
    }
  }
  return order
}
