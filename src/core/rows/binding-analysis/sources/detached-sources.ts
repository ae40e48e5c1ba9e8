import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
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

/** A source that reads a property of the resource's own rows, while these are rows of another type by now. */
export function detachedSourceReason(
  { scopes, terminal }: BindingSource,
  resource: MasterDataResource,
  bound: ProjectPackage,
): DetachedSourceReason | undefined {
  const currentMount = bound.resolveEffectiveMountPath(resource)
  if (scopes.length > 0 || terminal.kind !== 'direct' || currentMount === undefined) return undefined
  const { mountPath: sourceMount } = terminal
  const [currentRows, sourceRows] = [bound.mountRootKey(currentMount), bound.mountRootKey(sourceMount)]
  const isDetached = currentRows !== undefined && sourceRows !== undefined && currentRows !== sourceRows
  return isDetached
    ? { kind: 'differentMountPath', currentMount, sourceMount, sourcePackageId: bound.pkg.id }
    : undefined
}
