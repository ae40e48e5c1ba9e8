import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

/** The property is there, but not on the rows of the resource. */
export type DetachedSourceReason = {
  readonly kind: 'differentMountPath'
  /** Absent when the resource has none. */
  readonly currentMount?: MountPath
  readonly sourceMount: MountPath
  readonly sourcePackageId: PackageId
}

/** A source that means a property of the resource's own rows, while these are rows of another type by now, or none. */
export function detachedSourceReason(
  { scopes, terminal }: BindingSource,
  currentMount: MountPath | undefined,
  bound: ProjectPackage,
): DetachedSourceReason | undefined {
  if (scopes.length > 0 || terminal.kind !== 'direct') return undefined
  const reason = { kind: 'differentMountPath', sourceMount: terminal.mountPath, sourcePackageId: bound.pkg.id } as const
  if (currentMount === undefined) return reason
  const [currentRows, sourceRows] = [bound.mountRootKey(currentMount), bound.mountRootKey(terminal.mountPath)]
  const isDetached = currentRows !== undefined && sourceRows !== undefined && currentRows !== sourceRows
  return isDetached ? { ...reason, currentMount } : undefined
}
