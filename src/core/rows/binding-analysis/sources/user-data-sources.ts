/*
 * Sorts the sources of a user data resource by whether they read its own rows, read a property
 * elsewhere or read nothing. Each source of each declared binding goes through
 * inspectBindingSourceProperty and lands in exactly one of three lists, in the order of the
 * bindings.
 */
import { getStructuralBindingSources } from '#core/model/bindings/binding-kinds.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { resolveUserDataMountContext } from '#core/model/bound-resources/user-data-mounts.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { inspectBindingSourceProperty } from './source-inspection.ts'
import type { SourcePropertyFailure } from './source-property.ts'

type UserDataSource = { readonly parameterName: ValueBinding['parameterName']; readonly source: BindingSource }

/** The property is there, but not on the rows of the resource. */
export type DetachedSourceReason = {
  readonly kind: 'differentMountPath'
  /** Absent when the resource has none. */
  readonly currentMount?: MountPath
  readonly sourceMount: MountPath
  readonly sourcePackageId: PackageId
}

/**
 * Entries stand for sources and not for bindings, so a parameter name appears once for each source
 * that its binding has.
 */
export type ClassifiedUserDataSources = {
  readonly resolvedSources: readonly UserDataSource[]
  readonly detachedSources: readonly (UserDataSource & { readonly diagnosticReason: DetachedSourceReason })[]
  readonly brokenSources: readonly (UserDataSource & { readonly diagnosticReason: SourcePropertyFailure })[]
}

/** Tells the sources of a user data resource that read its own rows from all others. */
export function classifyUserDataBindingSources(
  resource: UserDataResource,
  bound: ProjectPackage,
): ClassifiedUserDataSources {
  // This is the effective mount, so rows that the resource takes over count as its own.
  const { effectiveTypeMount: currentMount } = resolveUserDataMountContext(bound.pkg.structure, resource)
  const resolvedSources: UserDataSource[] = []
  const detachedSources: ClassifiedUserDataSources['detachedSources'][number][] = []
  const brokenSources: ClassifiedUserDataSources['brokenSources'][number][] = []
  for (const binding of resource.declaredBindings) {
    for (const source of getStructuralBindingSources(binding)) {
      const entry = { parameterName: binding.parameterName, source }
      const inspection = inspectBindingSourceProperty({ source, resource, bound })
      if (inspection.kind === 'failure') {
        brokenSources.push({ ...entry, diagnosticReason: inspection.error })
        continue
      }
      const { propertyKey, sourcePackageId } = inspection.value
      const propertyId = BindingSource.getPropertyId(source)
      // Property keys are compared because they are the same for all mounts of one row source;
      // comparing paths would detach a source that reaches the same rows by another mount. Without
      // a current mount, each source that resolves is detached.
      if (currentMount !== undefined && bound.mountPropertyKey(currentMount, propertyId) === propertyKey) {
        resolvedSources.push(entry)
        continue
      }
      // For a detached source this is the mount written in the source, kept beside the current one
      // so that a finding can show both.
      const sourceMount = BindingSource.getMountPath(source)
      detachedSources.push({
        ...entry,
        diagnosticReason: { kind: 'differentMountPath', currentMount, sourceMount, sourcePackageId },
      })
    }
  }
  return { resolvedSources, detachedSources, brokenSources }
}
