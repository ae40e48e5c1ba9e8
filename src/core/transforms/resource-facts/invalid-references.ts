import { collectReferencedMounts, type ReferencedMount } from '#core/model/bindings/binding-references.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { isBindingMountOperable } from '#core/rows/binding-access/property-touches.ts'
import { InstanceTypeResolution, type ResolvedInstance } from '#core/rows/identity/instance-type-resolution.ts'
import type { DomainTypeId, DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

/** Rows that are gone, though player data names them: by its own mount, or by those of its bindings. */
export type InvalidUserDataReference = { readonly ownMount: boolean; readonly parameterNames: readonly string[] }

/** Nothing while all rows are there. The resource may be a draft. */
export function invalidUserDataReference(
  resource: UserDataResource,
  bound: ProjectPackage,
): InvalidUserDataReference | undefined {
  const ownMount = isMountLost(resource.ownMountPath, bound)
  const parameterNames = [...invalidParametersOf(resource, bound)]
  return ownMount || parameterNames.length > 0 ? { ownMount, parameterNames } : undefined
}

const isMountLost = (mountPath: MountPath | undefined, bound: ProjectPackage): boolean =>
  mountPath !== undefined && !isBindingMountOperable({ mountPath }, bound)

function invalidParametersOf(
  { declaredBindings, projectionBindings }: UserDataResource,
  bound: ProjectPackage,
): ReadonlySet<string> {
  const bindings: readonly { readonly parameterName: string; readonly mounts: readonly ReferencedMount[] }[] = [
    ...declaredBindings.toArray().map((binding) => ({
      parameterName: binding.parameterName,
      mounts: collectReferencedMounts(binding),
    })),
    ...projectionBindings.toArray().map(({ parameterName, targetMountPath: mountPath }) => ({
      parameterName,
      mounts: [{ mountPath }],
    })),
  ]
  const invalid = bindings.filter(({ mounts }) => mounts.some((mount) => !isBindingMountOperable(mount, bound)))
  return new Set(invalid.map(({ parameterName }) => parameterName))
}

/** Names a row, or what a package changes in one. */
export const instanceKeyText = (type: PackageTypeKey, id: DomainTypeInstanceId): string =>
  `${PackageTypeKey.toKeyString(type)}/${id}`

/** Rows of the package that no type describes any more. Changes of rows whose type is out of reach lose nothing. */
export function detectInvalidInstances(
  pkg: Package,
  project: Project,
  invalidTypeIds: ReadonlySet<DomainTypeId>,
): ReadonlySet<string> {
  const bound = requirePackageRevision(project, pkg)
  const isInvalid = ({ instance, resolution }: ResolvedInstance): boolean => {
    if ('sourceInstanceId' in instance) {
      const isWritten = resolution.kind !== 'resolved' && instance.overrides.size > 0
      return isWritten && bound.project.typeIndex.resolveCanonicalType(bound.pkg, instance.type) !== undefined
    }
    if (resolution.kind !== 'resolved') return true
    const { packageId, domainTypeId } = resolution.context.definitionRef
    return packageId === pkg.id && invalidTypeIds.has(domainTypeId)
  }
  const invalid = new Set<string>()
  for (const resolved of InstanceTypeResolution.resolveInstances(bound.pkg, bound.project, 'all')) {
    const { instance } = resolved
    const id = 'sourceInstanceId' in instance ? instance.sourceInstanceId : instance.id
    if (isInvalid(resolved)) invalid.add(instanceKeyText(instance.type, id))
  }
  return invalid
}
