/*
 * Brings together what can be asked about the compiled types of a project: an index of snapshots
 * and lineages by name, the registry, the snapshot reader and the structure. They are built in one
 * go and kept for the pair of package collection and catalog. The structure comes first because
 * the index takes its lineages from it, and the index reads through the same snapshot reader that
 * the context hands out.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type {
  CompiledSnapshot,
  CompiledSnapshots,
  SnapshotReader,
} from '#core/model/compiled-types/compiled-snapshot.ts'
import { NO_CATALOG } from '#core/model/compiled-types/enrichment-cache.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { buildPackageLineageMap, type PackageLineageMap } from './ancestor-chain.ts'
import { type CanonicalStructure, getCanonicalStructure } from './canonical-structure.ts'
import { CanonicalTypeRegistry } from './canonical-type-registry.ts'
import { canonicalTypesOf } from './canonical-types.ts'

/** The compiled types of a package by the names that it gives them. */
type SnapshotsByName = ReadonlyMap<DomainTypeName, CompiledSnapshot>

type ProjectSnapshotIndexEntry = {
  readonly pkg: Package
  readonly snapshots: SnapshotsByName
  readonly lineageByTypeName: PackageLineageMap['lineageByTypeName']
}

type ProjectSnapshotIndex = {
  readonly entries: readonly ProjectSnapshotIndexEntry[]
  /**
   * Holds the same maps as the entries, for a lookup by package id without a search through the
   * list.
   */
  readonly snapshotsByPackage: ReadonlyMap<PackageId, SnapshotsByName>
}

/** What code generation, its forecast, checks and editors ask about the types of one project revision. */
export type CanonicalContext = {
  readonly index: ProjectSnapshotIndex
  readonly registry: CanonicalTypeRegistry
  readonly snapshotReader: SnapshotReader
  readonly structure: CanonicalStructure
}

/**
 * The key is the package collection and not the project, so another project object with the same
 * collection gets the same context.
 */
const contexts = new WeakChainCache<CanonicalContext>()

/** The same context as long as the project's packages are the same. */
export const getProjectCanonicalContext = (project: Project, catalog?: Catalog): CanonicalContext =>
  cachedComputeWeakChain(contexts, [project.packages, catalog ?? NO_CATALOG], '', () => {
    const structure = getCanonicalStructure(project.structure)
    const snapshotReader = projectSnapshotReaderFor(project, catalog)
    return {
      index: buildProjectSnapshotIndex(project, snapshotReader, structure.lineageByPackage),
      registry: new CanonicalTypeRegistry(project, canonicalTypesOf(project.structure, catalog)),
      snapshotReader,
      structure,
    }
  })

function buildProjectSnapshotIndex(
  project: Project,
  snapshotReader: SnapshotReader,
  lineages: ReadonlyMap<PackageId, PackageLineageMap>,
): ProjectSnapshotIndex {
  // Entries follow the order in which the project gives its packages.
  const entries = Array.from(project, (pkg): ProjectSnapshotIndexEntry => {
    // The lineages of the structure are used where they exist; for a package that it does not list
    // they are derived from the resolved types.
    const { lineageByTypeName } =
      lineages.get(pkg.id) ?? buildPackageLineageMap(project.typeIndex.resolvedTypesInPackage(pkg))
    const snapshots = reindexSnapshotsByName(snapshotReader.getCompiledSnapshots(pkg))
    return { pkg, snapshots, lineageByTypeName }
  })
  return { entries, snapshotsByPackage: new Map(entries.map(({ pkg, snapshots }) => [pkg.id, snapshots])) }
}

/**
 * Kept by the snapshot collection itself, so a new context reuses the index of a package whose
 * collection is still the same object.
 */
const snapshotsByName = new WeakMap<CompiledSnapshots, SnapshotsByName>()

/**
 * If two snapshots had the same resolved name, the later one would take the place of the earlier.
 */
const reindexSnapshotsByName = (snapshots: CompiledSnapshots): SnapshotsByName =>
  cachedCompute(
    snapshotsByName,
    snapshots,
    () => new Map(Array.from(snapshots.values(), (snapshot) => [snapshot.resolved.name, snapshot])),
  )
