import { actionTransformUsers } from '#core/model/packages/transform-references.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'

type InvalidTransform = { readonly packageId: PackageId; readonly transformId: ActionTransformId }

/** Whether one of the chosen packages, or one that it reads, uses one of the transforms. */
export function hasReachableInvalidActionTransform(
  structure: ProjectStructure,
  invalid: readonly InvalidTransform[],
  isChosen: (packageId: PackageId) => boolean,
): boolean {
  const ids = Map.groupBy(invalid, ({ packageId }) => packageId)
  const isInvalid = (packageId: PackageId, id: ActionTransformId) =>
    ids.get(packageId)?.some(({ transformId }) => transformId === id) ?? false
  const chosen = Array.from(structure.keys()).filter(isChosen)
  return structure
    .toArray()
    .filter((pkg) => actionTransformUsers(pkg, isInvalid).length > 0)
    .some(({ id }) => chosen.some((reader) => structure.dependencies.closureIncludes(reader, id)))
}
