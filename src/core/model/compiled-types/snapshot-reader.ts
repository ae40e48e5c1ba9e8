import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { requireCompiledSnapshot, type SnapshotReader } from './compiled-snapshot.ts'
import { PackageReadScope } from './package-read-scope.ts'
import { projectSnapshotReaderFor } from './project-snapshot-reader.ts'

/** Reads the types of one project, and makes the scopes in which its packages and their drafts are checked. */
export type DomainTypeSnapshotReader = SnapshotReader & {
  /** The key for caches of what follows from the types: the same for all projects with the same packages. */
  readonly snapshotReaderIdentity: SnapshotReader
  /** For any revision of one of the project's packages. */
  readonly scopeFor: (pkg: Package) => PackageReadScope
}

export const DomainTypeSnapshotReader = {
  /** Without a catalog, as editing reads types. */
  forStructure: (project: Project): DomainTypeSnapshotReader =>
    createDomainTypeSnapshotReader(project, projectSnapshotReaderFor(project)),

  require: requireCompiledSnapshot,
}

/** The snapshots are those of the project, read with the same catalog. */
const createDomainTypeSnapshotReader = (
  project: Project,
  snapshots: SnapshotReader,
  catalog?: Catalog,
): DomainTypeSnapshotReader => ({
  snapshotReaderIdentity: snapshots,
  getCompiledSnapshots: (pkg) => snapshots.getCompiledSnapshots(pkg),
  getCompiledSnapshotById: (pkg, typeId) => snapshots.getCompiledSnapshotById(pkg, typeId),

  scopeFor(pkg) {
    const bound = requirePackageRevision(project, pkg)
    const reader = bound.project === project ? snapshots : projectSnapshotReaderFor(bound.project, catalog)
    return PackageReadScope.of(bound, reader, catalog)
  },
})
