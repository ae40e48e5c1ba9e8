import type { Collection } from '#core/values/collections/collection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { CyclicDependencyComponent, PackageDependencyCycle } from './dependency-cycles.ts'
import {
  type DependencyFacts,
  type DependentPackage,
  dependencyFactsOf,
  type MissingDependency,
  type NewCycleOptions,
  unknownPackage,
} from './dependency-facts.ts'
import type { ImportSource, ImportSourceRefusal } from './import-source.ts'

/** A package or its structure. */
type GraphPackage = DependentPackage & { readonly domainTypes: { has(id: DomainTypeId): boolean } }

/** Packages that all reach each other, or one that depends on itself. */
type CyclicPackageComponent<Package> = Omit<CyclicDependencyComponent, 'packageIds'> & {
  readonly packages: readonly Package[]
}

/** The dependency facts of one project, told in its packages. */
export class PackageDependencyGraph<Package extends GraphPackage> {
  readonly facts: DependencyFacts
  readonly #packages: Collection<PackageId, Package>
  readonly #closures = new Map<PackageId, readonly Package[]>()
  #cyclicComponents?: readonly CyclicPackageComponent<Package>[]
  #dependenciesFirst?: readonly Package[]

  /** `facts` are those of these packages. */
  constructor(packages: Collection<PackageId, Package>, facts: DependencyFacts = dependencyFactsOf(packages)) {
    this.#packages = packages
    this.facts = facts
  }

  /** Direct dependencies that the project holds, in the order of their declaration. */
  getDependencyPackages(pkg: Package): ReadonlyMap<PackageId, Package> {
    return byId(this.#packagesOf(this.facts.dependenciesOf(this.#idOf(pkg))))
  }

  /** All that the package reaches, itself included. */
  getTransitiveDependencyMap(pkg: Package): ReadonlyMap<PackageId, Package> {
    return byId(this.getDependencyClosurePackages(pkg))
  }

  /** The package and all that it reaches, the most derived first. */
  getDependencyClosurePackages(pkg: Package): readonly Package[] {
    const id = this.#idOf(pkg)
    return cachedCompute(this.#closures, id, () => this.#packagesOf(this.facts.closureOf(id)))
  }

  closureIncludes(pkg: Package, packageId: PackageId): boolean {
    return this.facts.closureIncludes(this.#idOf(pkg), packageId)
  }

  /** In project order. */
  getDirectDependents(packageId: PackageId): readonly Package[] {
    return this.#packagesOf(this.facts.directDependentsOf(packageId))
  }

  /** All other packages that reach this one, in project order. */
  getTransitiveReverseDependents(packageId: PackageId): readonly Package[] {
    return this.#packagesOf(this.facts.transitiveDependentsOf(packageId))
  }

  findMissingDependencies(): readonly MissingDependency[] {
    return this.facts.missingDependencies
  }

  findCyclicDependencyComponents(): readonly CyclicPackageComponent<Package>[] {
    this.#cyclicComponents ??= this.facts.cyclicComponents.map(({ packageIds, ...component }) => ({
      ...component,
      packages: this.#packagesOf(packageIds),
    }))
    return this.#cyclicComponents
  }

  /** The packages on which no other one of them strictly depends, each once. */
  maximalFrontier(packages: Iterable<Package>): readonly Package[] {
    return this.#packagesOf(this.facts.maximalFrontier(Array.from(packages, (pkg) => this.#idOf(pkg))))
  }

  cycleClosedSince(
    previous: PackageDependencyGraph<Package>,
    options?: NewCycleOptions,
  ): PackageDependencyCycle | undefined {
    return this.facts.cycleClosedSince(previous.facts, options)
  }

  /** Every package stands behind all that it depends on; those of one cycle stand together. */
  sortDependenciesFirstStable(): readonly Package[] {
    this.#dependenciesFirst ??= this.#packagesOf(this.facts.dependenciesFirst)
    return this.#dependenciesFirst
  }

  /** Checks the declaration that a person enters as the direct source of an overlay. */
  resolveImportSource(
    pkg: Package,
    packageIdText: string,
    typeIdText: string,
  ): Result<ImportSource, ImportSourceRefusal> {
    const packageId = PackageId.verify(packageIdText)
    if (packageId.kind === 'failure') return Result.failure({ kind: 'invalidPackageId', error: packageId.error })
    const typeId = DomainTypeId.verify(typeIdText)
    if (typeId.kind === 'failure') return Result.failure({ kind: 'invalidDomainTypeId', error: typeId.error })
    const ids = { packageId: packageId.value, typeId: typeId.value }
    if (!this.closureIncludes(pkg, ids.packageId)) {
      return Result.failure({ kind: 'packageNotReachable', packageId: ids.packageId })
    }
    if (!this.#packageOf(ids.packageId).domainTypes.has(ids.typeId)) {
      return Result.failure({ kind: 'typeNotFound', ...ids })
    }
    return Result.success({ verifiedDirectSourcePackageId: ids.packageId, verifiedDirectSourceTypeId: ids.typeId })
  }

  /** A package of another revision would get answers that are not about it. */
  requireRegistered(pkg: Package): void {
    if (this.#packages.get(pkg.id) !== pkg) {
      invariantViolation(`Invariant violation: package ${pkg.id} is not the one that the project holds`)
    }
  }

  #idOf(pkg: Package): PackageId {
    this.requireRegistered(pkg)
    return pkg.id
  }

  #packageOf(id: PackageId): Package {
    return this.#packages.get(id) ?? unknownPackage(id)
  }

  #packagesOf(ids: readonly PackageId[]): readonly Package[] {
    return ids.map((id) => this.#packageOf(id))
  }
}

const byId = <Package extends GraphPackage>(packages: readonly Package[]): ReadonlyMap<PackageId, Package> =>
  new Map(packages.map((pkg) => [pkg.id, pkg]))
