/*
 * Renames the package in the mount that an item targets, and restores such a mount from stored
 * fields, with a refusal placed at `targetMountPath`.
 */
import { RestoreError } from '#core/values/errors/restore-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type DomainTypeMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import type { Result } from '#core/values/result.ts'

/** What leads to, or writes into, the rows of a domain type. */
type WithTargetMount = { readonly targetMountPath: DomainTypeMountPath }

export function renameTargetMount<Item extends WithTargetMount>(item: Item, oldId: PackageId, newId: PackageId): Item {
  const targetMountPath = MountPath.renamePackageId(item.targetMountPath, oldId, newId)
  // The same item comes back when the rename yields the same path, so a caller can tell by `===`
  // that nothing changed.
  return targetMountPath === item.targetMountPath ? item : { ...item, targetMountPath }
}

export const restoreTargetMount = (fields: {
  readonly targetMountPath?: unknown
}): Result<DomainTypeMountPath, RestoreError> =>
  RestoreError.at(['targetMountPath'], MountPath.restoreDomainType(fields.targetMountPath))
