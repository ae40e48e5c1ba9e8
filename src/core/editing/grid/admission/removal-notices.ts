import type { GridNotice, InstanceRowsChange } from '#core/editing/grid/grid-payload.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { InstanceIdChange } from '#core/rows/composition/id-changes/id-changes.ts'
import { rowIdKey } from '#core/rows/composition/id-changes/id-changes.ts'
import { findReferences } from '#core/rows/composition/id-changes/reference-rewriting.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import type { OverlayRecord } from '#core/rows/composition/row-composition.ts'
import { CompositeIdentityContext } from '#core/rows/identity/references/composite-identity-context.ts'
import { storedRowTypesReaching } from '#core/rows/identity/references/reference-reach.ts'
import type { DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'
import type { MadeMoves } from './row-moves.ts'

type RowsEdit = {
  readonly before: Project
  readonly after: Project
  readonly change: InstanceRowsChange
  readonly moves: MadeMoves
  /** The step that would bring lost rows back. */
  readonly takeBack?: 'undo' | 'redo'
}

type LostRow = { readonly type: PackageTypeKey; readonly id: DomainTypeInstanceId }

/** What an edit of rows broke elsewhere, or could not take along. */
export function noticesOfRowsEdit(edit: RowsEdit): readonly GridNotice[] {
  const { change, moves } = edit
  const hidden = change.suppressions.flatMap(({ target: { type, sourceInstanceId: id }, after }) =>
    after ? [{ type, id }] : [],
  )
  const gone = [...change.deleted, ...hidden]
  const unfollowed = moves.unfollowed.flatMap(({ changes }) => changes.map(({ type, oldId: id }) => ({ type, id })))
  const leftBehind = Map.groupBy(moves.leftBehind, ({ packageId }) => packageId)
  return [
    ...referencesLost(edit, [...gone, ...unfollowed]),
    ...overlaysWithoutEffect(edit, gone),
    ...Array.from(
      leftBehind,
      ([packageId, rows]): GridNotice => ({
        kind: 'keysLeftBehind',
        packageId,
        rows: rows.map(({ type, oldId: rowId, rowKey }) => ({ type, rowId, rowKey })),
      }),
    ),
  ]
}

type LostReference = Extract<GridNotice, { readonly kind: 'referencesLost' }>['references'][number]

function referencesLost({ before, after, takeBack }: RowsEdit, lost: readonly LostRow[]): readonly GridNotice[] {
  if (lost.length === 0) return []
  const types = PackageTypeKey.distinct(lost.map(({ type }) => type))
  const sought = [...new Map(lost.map((row) => [rowIdKey(row.type, row.id), row])).values()]
  const found = new Map<string, LostReference[]>()
  for (const { pkg, type } of storedRowTypesReaching(after, types)) {
    const isLost = ({ type: target, oldId }: InstanceIdChange): boolean =>
      isSeen(before, pkg.id, target, oldId) && !isSeen(after, pkg.id, target, oldId)
    for (const { target, ...reference } of findReferences({ pkg, type, index: after.typeIndex, ids: sought })) {
      if (!isLost(target)) continue
      const key = PackageTypeKey.toKeyString(target.type)
      const references = found.get(key) ?? []
      found.set(key, references)
      references.push({ ...reference, packageId: pkg.id, refId: target.oldId })
    }
  }
  return types.flatMap((targetType): GridNotice[] => {
    const references = found.get(PackageTypeKey.toKeyString(targetType))
    return references === undefined
      ? []
      : [{ kind: 'referencesLost', targetType, references, ...(takeBack && { takeBack }) }]
  })
}

/** Whether references of a package can name the row. */
function isSeen(project: Project, readerId: PackageId, type: PackageTypeKey, id: DomainTypeInstanceId): boolean {
  const reader = project.getPackage(readerId)
  if (reader === undefined) return false
  const rows = CompositeIdentityContext.forPackage(reader, project, 'package').rowsOfReference({
    declaringPackageId: type.packageId,
    targetTypeId: type.domainTypeId,
  })
  return rows !== undefined && rows.match(id).kind !== 'missing'
}

/** Changes of other packages to rows that are gone. */
function overlaysWithoutEffect({ before, after, change }: RowsEdit, gone: readonly LostRow[]): readonly GridNotice[] {
  const overlays = PackageTypeKey.distinct(gone.map(({ type }) => type)).flatMap((type) => {
    const dead = deadOverlays(after, type, change.packageId)
    const known = new Set(deadOverlays(before, type, change.packageId).map(({ overlay }) => overlay))
    return dead.filter(({ overlay }) => !known.has(overlay))
  })
  return overlays.length === 0 ? [] : [{ kind: 'overlaysWithoutEffect', overlays }]
}

function deadOverlays(project: Project, type: PackageTypeKey, exceptPackageId: PackageId): readonly OverlayRecord[] {
  const rows = composeProjectRows(project, type)
  if (rows.kind === 'unresolved') return []
  return rows.composition.overlayRecords.filter(
    ({ packageId, outcome }) =>
      packageId !== exceptPackageId &&
      (outcome.kind === 'unmatchedOverlay' || outcome.kind === 'overlayOnSuppressedRow'),
  )
}
