import type { CompiledSnapshots, SnapshotReader } from '#core/model/compiled-types/compiled-snapshot.ts'
import type { Package } from '#core/model/packages/package.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { type DomainTypeReadView, projectReadView } from './read-view.ts'

/** The types of a package by their ids, in the order in which it declares them. */
export type DomainTypeReadViews = ReadonlyMap<DomainTypeId, DomainTypeReadView>

/** Reads the types of one project as plain records. */
export type DomainTypeViewReader = {
  readonly getViews: (pkg: Package) => DomainTypeReadViews
}

const readers = new WeakMap<SnapshotReader, DomainTypeViewReader>()
const viewsOfSnapshots = new WeakMap<CompiledSnapshots, DomainTypeReadViews>()

/** The same reader for the same snapshots, and the same views as long as no type of the package changes. */
export const toViewReader = (snapshots: SnapshotReader): DomainTypeViewReader =>
  cachedCompute(readers, snapshots, () => ({
    getViews: (pkg) => cachedCompute(viewsOfSnapshots, snapshots.getCompiledSnapshots(pkg), viewsOf),
  }))

const viewsOf = (snapshots: CompiledSnapshots): DomainTypeReadViews =>
  new Map(Array.from(snapshots, ([id, snapshot]) => [id, projectReadView(snapshot)]))
