import {
  type AuthoredDomainInstance,
  type InstanceValues,
  OverlayDomainInstance,
} from '#core/model/instances/instance-records.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { type NamedRowConflict, namedRowCompositionConflict } from '#core/rows/composition/named-row-conflicts.ts'
import type { RowCompositionConflict } from '#core/rows/composition/overlay-evaluation.ts'
import { type ComposedRow, composeCanonicalRows, type RowComposition } from '#core/rows/composition/row-composition.ts'
import {
  type AncestorRowTarget,
  type AuthoredRowTarget,
  type OverlayRowTarget,
  RowKey,
} from '#core/rows/identity/row-key.ts'
import { cachedCompute, cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'

type SeenRow = {
  readonly id: DomainTypeInstanceId
  readonly values: InstanceValues
  readonly rowKey: RowKey
}

/** A row that the package writes itself. */
type LocalRow = SeenRow & {
  readonly origin: 'local'
  readonly sourceTarget: AuthoredRowTarget
  /** Packages whose rows of the id this one replaces. */
  readonly note?: { readonly kind: 'shadow'; readonly packages: readonly PackageRef[] }
}

/** A row of a type as one package sees it. */
export type ViewerRow = LocalRow | (SeenRow & ForeignRow)

type ForeignRow =
  | {
      readonly origin: 'ancestor' | 'suppressed' | 'overlaid'
      /** The row as its author stores it. */
      readonly sourceTarget: AncestorRowTarget
      /** Where the package writes what it changes in the row. */
      readonly overlayTarget: OverlayRowTarget
    }
  | {
      readonly origin: 'conflict'
      readonly sourceTarget: AncestorRowTarget
      readonly overlayTarget?: OverlayRowTarget
      readonly note: {
        readonly kind: 'conflict'
        /** As this package has the row. */
        readonly variantPackage: PackageRef
        readonly conflicts: readonly NamedRowConflict[]
        readonly conflictPackages: readonly PackageRef[]
        readonly suppressed: boolean
      }
    }

type ViewedRows = {
  readonly project: Project
  /** With the rows that packages take away. */
  readonly composition: RowComposition
  readonly viewerId: PackageId
}

type SettledHostRows = {
  readonly rows: readonly ViewerRow[]
  /** Rows that the viewer takes away, though another package does so already. */
  readonly dormantSuppressions: ReadonlyMap<DomainTypeInstanceId, PackageId>
}

/** The package's own rows, then those of others. Rows that another package takes away are not shown. */
export function settledHostRows({ project, composition, viewerId }: ViewedRows): SettledHostRows {
  const local: ViewerRow[] = []
  const others: ViewerRow[] = []
  const dormantSuppressions = new Map<DomainTypeInstanceId, PackageId>()
  for (const row of composition.rows) {
    const { instance, authorPackageId, suppressorIds } = row
    if (authorPackageId === viewerId) {
      local.push(localRow(project, row))
      continue
    }
    const otherSuppressor = suppressorIds.find((id) => id !== viewerId)
    if (otherSuppressor !== undefined) {
      if (suppressorIds.includes(viewerId)) dormantSuppressions.set(instance.id, otherSuppressor)
      continue
    }
    others.push(cachedComputeTwoLevel(rowsOfOthers, row, viewerId, rowOfOther))
  }
  return { rows: [...local, ...others], dormantSuppressions }
}

function localRow(project: Project, { instance, shadowedAuthorPackageIds }: ComposedRow): ViewerRow {
  const row = ownRow(instance)
  if (shadowedAuthorPackageIds.length === 0) return row
  const packages = shadowedAuthorPackageIds.map((packageId) => project.packageRef(packageId))
  return { ...row, note: { kind: 'shadow', packages } }
}

const ownRows = new WeakMap<AuthoredDomainInstance, LocalRow>()

/** A row as the package sees it that writes it. */
export const ownRow = (instance: AuthoredDomainInstance): LocalRow =>
  cachedCompute(ownRows, instance, ({ type, id, rowKey, values }) => {
    const sourceTarget: AuthoredRowTarget = { kind: 'authored', type, id, rowKey }
    return { origin: 'local', id, values, rowKey: RowKey.encode(sourceTarget), sourceTarget }
  })

/** An edit leaves all rows but its own the same, so that a table draws only these again. */
const rowsOfOthers = new WeakMap<ComposedRow, Map<PackageId, ViewerRow>>()

function rowOfOther(row: ComposedRow, viewerId: PackageId): ViewerRow {
  const { instance, suppressorIds, overlayWriterIds } = row
  const isChanged = overlayWriterIds.includes(viewerId)
  const sourceTarget = ancestorTargetOf(row)
  return {
    origin: suppressorIds.includes(viewerId) ? 'suppressed' : isChanged ? 'overlaid' : 'ancestor',
    id: instance.id,
    values: instance.values,
    rowKey: RowKey.encode(sourceTarget),
    sourceTarget,
    overlayTarget: overlayTargetOf(row),
  }
}

const ancestorTargetOf = ({ instance: { type, rowKey }, authorPackageId }: ComposedRow): AncestorRowTarget => ({
  kind: 'ancestor',
  packageId: authorPackageId,
  type,
  rowKey,
})

const overlayTargetOf = ({ instance: { type, id } }: ComposedRow): OverlayRowTarget => ({
  kind: 'overlay',
  type,
  sourceInstanceId: id,
})

/** A row on which packages disagree, once for each of them as that package alone has it. */
export function conflictViewerRows({ project, composition, viewerId }: ViewedRows): readonly ViewerRow[] {
  const { type, conflicts, participants } = composition
  const closures = new Map<PackageId, RowComposition | undefined>()
  const rowOf = (packageId: PackageId, rowId: DomainTypeInstanceId): ComposedRow | undefined => {
    if (!closures.has(packageId)) {
      const scope = { kind: 'closure', packageId } as const
      const rows = composeCanonicalRows({ project, type, scope, includeSuppressed: true })
      closures.set(packageId, rows.kind === 'composed' ? rows.composition : undefined)
    }
    const [row, ...duplicates] = closures.get(packageId)?.entries.get(rowId)?.rows ?? []
    return duplicates.length === 0 ? row : undefined
  }
  return Array.from(Map.groupBy(conflicts, ({ rowId }) => rowId)).flatMap(([rowId, ofRow]) => {
    const involved = new Set(ofRow.flatMap(packagesOfConflict))
    const conflictPackages = Array.from(involved, (packageId) => project.packageRef(packageId))
    const named = ofRow.map((conflict) => namedRowCompositionConflict(project, type, conflict))
    return participants
      .filter((packageId) => involved.has(packageId))
      .flatMap((variantPackageId): ViewerRow[] => {
        const row = rowOf(variantPackageId, rowId)
        if (row === undefined) return []
        const sourceTarget: AncestorRowTarget = { ...ancestorTargetOf(row), variantPackageId }
        const overlay =
          variantPackageId === viewerId ? undefined : project.getPackage(viewerId)?.overlayInstances.get(type, rowId)
        const { values } = row.instance
        return [
          {
            origin: 'conflict',
            id: rowId,
            values: overlay === undefined ? values : OverlayDomainInstance.applyTo(overlay, values),
            rowKey: RowKey.encode(sourceTarget),
            sourceTarget,
            ...(row.authorPackageId === viewerId ? {} : { overlayTarget: overlayTargetOf(row) }),
            note: {
              kind: 'conflict',
              variantPackage: project.packageRef(variantPackageId),
              conflicts: named,
              conflictPackages,
              suppressed: row.suppressorIds.length > 0,
            },
          },
        ]
      })
  })
}

const packagesOfConflict = (conflict: RowCompositionConflict): readonly PackageId[] =>
  conflict.kind === 'overlayOnShadowedRow' ? [conflict.overlayPackageId, conflict.authorPackageId] : conflict.packageIds
