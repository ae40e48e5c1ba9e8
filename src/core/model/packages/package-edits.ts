import type { ActionTransformInUse, ActionTransformUsage } from '#core/model/package-sources/package-error.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import type { ActionTransformId, DomainTypeId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { EditablePackage } from './editable-package.ts'
import { countReferencesOutlivingActionTransform } from './transform-references.ts'

/** In the order in which they are reported. */
const USAGES: readonly ActionTransformUsage[] = ['resourceBinding', 'delegation', 'domainType']

/**
 * Takes what the resources read of the type along, and its rows, unless another declaration of the package shows them.
 * `rowTypeOf` gives the type under which the rows of a declaration are stored, which the sources of an overlay tell.
 */
export function removeDomainType(
  pkg: EditablePackage,
  typeId: DomainTypeId,
  rowTypeOf: (declaration: PackageTypeKey) => PackageTypeKey,
): Result<EditablePackage, NotFoundError> {
  const remaining = pkg.domainTypes.remove(typeId)
  if (remaining.kind === 'failure') return remaining
  const rowTypeOfId = (domainTypeId: DomainTypeId) => rowTypeOf({ packageId: pkg.id, domainTypeId })
  const rowType = rowTypeOfId(typeId)
  const keepsRows = remaining.value.some(({ id }) => PackageTypeKey.equals(rowTypeOfId(id), rowType))
  return Result.success(
    EditablePackage.withFields(pkg, {
      domainTypes: remaining.value,
      masterDataResources: pkg.masterDataResources.withClearedLocalTypeRefs(typeId),
      userDataResources: pkg.userDataResources.withClearedLocalTypeRefs(typeId),
      ...(keepsRows
        ? {}
        : {
            authoredInstances: pkg.authoredInstances.removeByType(rowType),
            overlayInstances: pkg.overlayInstances.removeByType(rowType),
          }),
    }),
  )
}

/** Refused while something else in the package refers to the transform. */
export function removeActionTransform(
  pkg: EditablePackage,
  transformId: ActionTransformId,
): Result<EditablePackage, NotFoundError | ActionTransformInUse> {
  const actionTransforms = pkg.actionTransforms.remove(transformId)
  if (actionTransforms.kind === 'failure') return actionTransforms
  const references = countReferencesOutlivingActionTransform(pkg.structure, transformId)
  const usage = USAGES.find((kind) => references[kind] > 0)
  if (usage === undefined) {
    return Result.success(EditablePackage.withFields(pkg, { actionTransforms: actionTransforms.value }))
  }
  const count = references[usage]
  return Result.failure({ kind: 'actionTransformInUse', packageId: pkg.id, transformId, usage, count })
}
