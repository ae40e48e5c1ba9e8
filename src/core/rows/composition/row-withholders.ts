import { OverlayDomainInstance } from '#core/model/instances/instance-records.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { RowRecordOutcome } from './overlay-evaluation.ts'
import type { RowComposition, RowEntry } from './row-composition.ts'

/** The packages that keep a row from being sent as one of its authors wrote it. */
type RowWithholders = {
  readonly authorIds: readonly PackageId[]
  readonly suppressorIds: readonly PackageId[]
  readonly overriderIds: ReadonlyMap<PropertyId, readonly PackageId[]>
}

/** `includes` tells whose overlays count. */
export function rowIdWithholders(
  { type, participants }: RowComposition,
  { records }: RowEntry,
  includes: (packageId: PackageId) => boolean,
): RowWithholders {
  const authorIds = new Set<PackageId>()
  const suppressorIds = new Set<PackageId>()
  const overriderIds = new Map<PropertyId, PackageId[]>()
  for (const record of records) {
    const { packageId } = record
    if (!participants.includes(packageId)) {
      invariantViolation(`record of '${packageId}' outside the participants of '${type.domainTypeId}'`)
    }
    if (record.kind === 'authored') {
      authorIds.add(packageId)
    } else if (includes(packageId) && holdsOnceUncovered(record.outcome)) {
      if (record.overlay.suppressed) suppressorIds.add(packageId)
      if (!OverlayDomainInstance.writesValues(record.overlay)) continue
      for (const propertyId of record.overlay.overrides.keys()) {
        entryOf(overriderIds, propertyId, (): PackageId[] => []).push(packageId)
      }
    }
  }
  return { authorIds: [...authorIds], suppressorIds: [...suppressorIds], overriderIds }
}

/** Whether the overlay works when nothing covers the row any more. A suppression covers itself too. */
function holdsOnceUncovered({ kind }: RowRecordOutcome): boolean {
  switch (kind) {
    case 'composed':
    case 'superseded':
    case 'overlayOnSuppressedRow':
      return true
    case 'conflicted':
    case 'unmatchedOverlay':
    case 'overlayOutsideDependencies':
      return false
    default:
      return assertNever(kind)
  }
}
