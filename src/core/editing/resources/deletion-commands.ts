import { editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import { removeActionTransform } from '#core/model/packages/package-edits.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import { type DeletedResource, removeResource } from '#core/validation/deletion/resource-deletion.ts'
import type { MappableError } from '#core/values/errors/application-error-mapping.ts'
import type { ActionTransformId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** With all that stands below it. */
export const deleteResourceInPackage =
  (target: DeletedResource): PackageCommand<undefined, MappableError> =>
  ({ pkg }) =>
    Result.map(
      Result.flatMap(editablePackageFromPackage(pkg), (editable) => removeResource(editable, target)),
      (edit) => ({ edit, result: undefined }),
    )

/** Refused while something else in the package uses the transform. */
export const deleteActionTransformInPackage =
  (transformId: ActionTransformId): PackageCommand<undefined, MappableError> =>
  ({ pkg }) =>
    Result.map(
      Result.flatMap(editablePackageFromPackage(pkg), (editable) => removeActionTransform(editable, transformId)),
      (edit) => ({ edit, result: undefined }),
    )
