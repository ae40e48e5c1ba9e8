import type { InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import { isSameData } from '#core/values/json/static-value.ts'

/**
 * The errors that `owner` had before, as long as they say the same: they follow from more than it, and whoever reads
 * them should see by the object what has changed.
 */
export function lastingErrors<Owner extends object, E extends InstanceCellError>(
  lastErrors: WeakMap<Owner, readonly E[]>,
  owner: Owner,
  errors: readonly E[],
): readonly E[] {
  const last = lastErrors.get(owner)
  if (last !== undefined && isSameData(last, errors)) return last
  lastErrors.set(owner, errors)
  return errors
}
