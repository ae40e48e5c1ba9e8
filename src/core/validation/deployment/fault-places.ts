import type { RowPlace } from '#core/deploy/template/preflight/row-places.ts'
import type { InstanceCellCause } from '#core/rows/checks/cell-causes.ts'
import type { FindingPlace } from '#core/rows/checks/finding-place.ts'

/** Where people mend what is wrong. */
export type FaultPlaces = {
  readonly place: FindingPlace
  readonly rows?: readonly RowPlace[] | undefined
  /** Whether a finding at one of the rows tells the same. Without it all that do at the very cell. */
  readonly isToldBy?: ((cause: InstanceCellCause) => boolean) | undefined
  /** Subjects whose own faults are the cause. */
  readonly follows?: ReadonlySet<string> | undefined
}

/** What all rows with a fault have in common: the type, and the property in it. */
export function placeAround({ subject, inside, rowType }: RowPlace): FindingPlace {
  const path = inside.path.flatMap((step) => ('index' in step ? [] : [step]))
  return path.length === 0 ? { subject, rowType } : { subject, rowType, inside: { kind: 'property', path } }
}
