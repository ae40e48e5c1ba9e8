import type { InstanceRowsChange } from '#core/editing/grid/grid-payload.ts'

/** In how many places rows changed: of a paste that is made again, some may fit and others not. */
export const sizeOfRowsChange = ({
  created,
  deleted,
  renames,
  values,
  overrides,
  suppressions,
}: InstanceRowsChange): number =>
  [created, deleted, renames, values, overrides, suppressions].reduce((size, changes) => size + changes.length, 0)
