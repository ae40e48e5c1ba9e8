/*
 * Finds the places where a player data resource names rows that cannot be used any more. The
 * resource's own mount and the mounts of its bindings are put to the same test,
 * `isBindingMountOperable`, and the two results are returned together, or undefined when neither
 * finds anything.
 */
import { collectReferencedMounts, type ReferencedMount } from '#core/model/bindings/binding-references.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { isBindingMountOperable } from '#core/rows/binding-access/property-touches.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

/** Rows that are gone, though player data names them: by its own mount, or by those of its bindings. */
type InvalidUserDataReference = { readonly ownMount: boolean; readonly parameterNames: readonly string[] }

/** Nothing while all rows are there. The resource may be a draft. */
export function invalidUserDataReference(
  resource: UserDataResource,
  bound: ProjectPackage,
): InvalidUserDataReference | undefined {
  const ownMount = isMountLost(resource.ownMountPath, bound)
  const parameterNames = [...invalidParametersOf(resource, bound)]
  return ownMount || parameterNames.length > 0 ? { ownMount, parameterNames } : undefined
}

/**
 * A resource without a mount of its own has nothing to lose, so it is not reported here.
 */
const isMountLost = (mountPath: MountPath | undefined, bound: ProjectPackage): boolean =>
  mountPath !== undefined && !isBindingMountOperable({ mountPath }, bound)

function invalidParametersOf(
  { declaredBindings, projectionBindings }: UserDataResource,
  bound: ProjectPackage,
): ReadonlySet<string> {
  // Both kinds of binding are brought to one shape: a declared binding can refer to several
  // mounts, a projection binding has just its target.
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
  // One unusable mount is enough to list a parameter. The set names it once, even if it occurs in
  // both kinds of binding.
  return new Set(invalid.map(({ parameterName }) => parameterName))
}
