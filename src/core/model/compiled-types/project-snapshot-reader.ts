/*
 * Compiles and enriches the types of a project's packages on demand and serves them through
 * readers that are shared between calls. A request first passes the project's registration check,
 * then reaches the types kept for the project's structure, which walk the dependency graph and
 * enrich whatever is lacking before they answer. Readers are cached by packages and catalog,
 * enriched types by structure and catalog, so a project with new packages but the same structure
 * object gets a new reader over the same types. The enrichment results go through one further
 * cache, which all structures share.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { structureTypeIndexOf } from '#core/model/project/types/type-index.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import {
  type CompiledSnapshot,
  type CompiledSnapshots,
  compileTypes,
  type SnapshotReader,
} from './compiled-snapshot.ts'
import type { Compilation } from './enrichment.ts'
import {
  type CompilationInput,
  CompilationInputInterner,
  NO_CATALOG,
  SharedEnrichmentCache,
} from './enrichment-cache.ts'

/**
 * The catalog is no parameter: whoever makes the function binds it, so one EnrichedTypes works
 * with a single catalog throughout.
 */
type EnrichPackage = (compilation: Compilation, inputs: readonly CompilationInput[]) => CompiledSnapshots

/** The enriched types of a project's structure, which outlive every edit of a row. */
class EnrichedTypes {
  readonly #structure: ProjectStructure
  readonly #enrichPackage: EnrichPackage
  /**
   * Holds enriched types and never merely compiled ones, since having a key here is what counts as
   * being enriched. The same live map is handed to each compilation as its dependencies.
   */
  readonly #byPackage = new Map<PackageId, CompiledSnapshots>()

  constructor(structure: ProjectStructure, enrichPackage: EnrichPackage) {
    this.#structure = structure
    this.#enrichPackage = enrichPackage
  }

  ofPackage(packageId: PackageId): CompiledSnapshots {
    // The callback itself fills the map, for this package and for those below it, and then returns
    // the entry it finds there.
    return cachedCompute(this.#byPackage, packageId, () => {
      const isEnriched = (id: PackageId) => this.#byPackage.has(id)
      // Circles have to come with dependencies before dependents. If p1 depends on p2, the circle
      // of p2 must be done first, or #enriched fails while the inputs of p1 are gathered.
      for (const circle of this.#structure.dependencies.componentsReachedFrom(packageId, isEnriched)) {
        if (!circle.every(isEnriched)) this.#enrichCircle(circle)
      }
      return this.#enriched(packageId)
    })
  }

  /**
   * Packages that all depend on each other, or a single one. Their types cannot wait for each other's enriched forms,
   * so the compiled ones of the others decide, and all that any of them reads outside the circle.
   */
  #enrichCircle(circle: readonly PackageId[]): void {
    const { dependencies } = this.#structure
    // With a circle of a and b, where a depends on b and c, and b on a, the set starts as b, c, a
    // and ends as c alone.
    const outside = new Set(circle.flatMap((id) => dependencies.dependenciesOf(id)))
    for (const id of circle) outside.delete(id)
    const below = Array.from(outside, (id) => this.#input('dependency', id, this.#enriched(id)))
    const enriched = circle.map((id) => {
      const others = circle.filter((other) => other !== id)
      const own = this.#input('package', id, this.#compiled(id))
      // In a circle of a, b and c, the inputs for a are its own compiled types, then those of b
      // and c, then the enriched ones from outside. A package on its own has no others, so just
      // its own and the outside ones remain.
      const inputs = [own, ...others.map((other) => this.#input('circle', other, this.#compiled(other))), ...below]
      const compilation = {
        pkg: own.pkg,
        compiled: own.contribution,
        dependencies: this.#byPackage,
        typeIndex: structureTypeIndexOf(this.#structure),
      }
      return [id, this.#enrichPackage(compilation, inputs)] as const
    })
    // Stored only once the whole circle is done. If a were stored while b still waits, b would
    // find enriched types of a in its dependencies, and the result would hang on the order within
    // the circle. A failure half way would also leave the circle partly stored.
    for (const [id, snapshots] of enriched) this.#byPackage.set(id, snapshots)
  }

  #input(key: CompilationInput['key'], packageId: PackageId, contribution: CompiledSnapshots): CompilationInput {
    return { key, pkg: this.#structure.require(packageId), contribution }
  }

  #compiled(packageId: PackageId): CompiledSnapshots {
    const typeIndex = structureTypeIndexOf(this.#structure)
    return compileTypes(packageId, typeIndex.resolvedTypesInPackage(this.#structure.require(packageId)))
  }

  /**
   * For packages whose circle has already been handled. A miss means that the order of the walk
   * was broken.
   */
  #enriched(packageId: PackageId): CompiledSnapshots {
    return (
      this.#byPackage.get(packageId) ??
      invariantViolation(`Invariant violation: the types of package ${packageId} are not enriched yet`)
    )
  }
}

/** The enriched types of one project, asked with its packages. */
class ProjectSnapshotReader implements SnapshotReader {
  readonly #project: Project
  readonly #types: EnrichedTypes

  constructor(project: Project, types: EnrichedTypes) {
    this.#project = project
    this.#types = types
  }

  getCompiledSnapshots(pkg: Package): CompiledSnapshots {
    // Beyond this point only the id counts, so the package object itself has to be checked here.
    this.#project.dependencyGraph.requireRegistered(pkg)
    return this.#types.ofPackage(pkg.id)
  }

  getCompiledSnapshotById(pkg: Package, typeId: DomainTypeId): CompiledSnapshot | undefined {
    return this.getCompiledSnapshots(pkg).get(typeId)
  }
}

class ProjectSnapshotReaderStore {
  readonly #cache = new SharedEnrichmentCache()
  readonly #interner = new CompilationInputInterner()
  readonly #types = new WeakChainCache<EnrichedTypes>()
  readonly #readers = new WeakChainCache<ProjectSnapshotReader>()

  /** The same reader as long as the project's packages are the same, so that it can be the key of a cache. */
  readerFor(project: Project, catalog?: Catalog): ProjectSnapshotReader {
    // The key is the packages object and not the project, so projects that share it share the
    // reader too. NO_CATALOG fills in for an absent catalog, because undefined cannot be a weak
    // key.
    return cachedComputeWeakChain(
      this.#readers,
      [project.packages, catalog ?? NO_CATALOG],
      '',
      () => new ProjectSnapshotReader(project, this.enrichedTypesOf(project.structure, catalog)),
    )
  }

  enrichedTypesOf(structure: ProjectStructure, catalog?: Catalog): EnrichedTypes {
    // Binds the catalog and leads every enrichment through the shared cache. The function is made
    // at each call but is used only if the structure and catalog have no types yet.
    const enrichPackage: EnrichPackage = (compilation, inputs) =>
      this.#cache.getOrEnrich(compilation, catalog, this.#interner.intern(inputs)).result
    return cachedComputeWeakChain(
      this.#types,
      [structure, catalog ?? NO_CATALOG],
      '',
      () => new EnrichedTypes(structure, enrichPackage),
    )
  }
}

const store = new ProjectSnapshotReaderStore()

export const projectSnapshotReaderFor = (project: Project, catalog?: Catalog): ProjectSnapshotReader =>
  store.readerFor(project, catalog)

/** For what is remembered for a project's structure and so must hold no rows. */
export const enrichedTypesOf = (structure: ProjectStructure, catalog?: Catalog): EnrichedTypes =>
  store.enrichedTypesOf(structure, catalog)
