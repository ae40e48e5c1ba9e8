import type { AuthoredBucket } from '#core/model/instances/instance-collections.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import {
  composeCanonicalRows,
  type RowComposition,
  type UnresolvedRowsReason,
} from '#core/rows/composition/row-composition.ts'
import type { RowKey } from '#core/rows/identity/row-key.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { conflictViewerRows, ownRow, settledHostRows, type ViewerRow } from './views/viewer-rows.ts'

/** The rows of a type that one package sees: its own first, at the end those on which packages disagree. */
export type HostRows = {
  readonly entries: ReadonlyMap<RowKey, ViewerRow>
  /** What they were made of, with the rows that packages take away. */
  readonly composition: RowComposition
}

export type HostRowsResult =
  | { readonly kind: 'composed'; readonly composition: HostRows }
  | { readonly kind: 'unresolved'; readonly reason: UnresolvedRowsReason }

const rowsOfComposition = new WeakChainCache<HostRows>()

/**
 * The same rows as long as none of them changes. `viewer` can be a revision that the project does not hold yet, such as
 * one with a further dependency.
 */
export function composeHostRows({
  project,
  viewer,
  type,
}: {
  readonly project: Project
  readonly viewer: Package
  readonly type: PackageTypeKey
}): HostRowsResult {
  const bound = requirePackageRevision(project, viewer)
  const scope = { kind: 'closure', packageId: viewer.id } as const
  const rows = composeCanonicalRows({ project: bound.project, type, scope, includeSuppressed: true })
  if (rows.kind === 'unresolved') return rows
  const { composition } = rows
  const { structure } = bound.project
  const hostRows = cachedComputeWeakChain(rowsOfComposition, [composition, structure], viewer.id, (): HostRows => {
    const viewed = { project: bound.project, composition, viewerId: viewer.id }
    const seen = [...settledHostRows(viewed).rows, ...conflictViewerRows(viewed)]
    return { entries: byRowKey(seen), composition }
  })
  return { kind: 'composed', composition: hostRows }
}

const rowsOfBuckets = new WeakMap<AuthoredBucket, ReadonlyMap<RowKey, ViewerRow>>()

/** The rows of a type that a package writes itself, the same as long as none of them changes. */
export const ownRows = (pkg: Package, type: PackageTypeKey): ReadonlyMap<RowKey, ViewerRow> =>
  cachedCompute(rowsOfBuckets, pkg.authoredInstances.getByType(type), ({ rows }) => byRowKey(rows.map(ownRow)))

const byRowKey = (rows: readonly ViewerRow[]): ReadonlyMap<RowKey, ViewerRow> =>
  new Map(rows.map((row) => [row.rowKey, row]))
