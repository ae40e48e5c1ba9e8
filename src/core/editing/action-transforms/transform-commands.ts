import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { ActionTransformParameterCollection } from '#core/model/action-transforms/transform-parameter.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { nameValidationCause, toApplicationError } from '#core/values/errors/application-error-mapping.ts'

import type { ActionTransformId } from '#core/values/names/identifiers.ts'
import { ActionTransformName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'

export type NewActionTransform = {
  /** Made before the command, which may run again. */
  readonly id: ActionTransformId
  /** As it was typed. */
  readonly name: string
  readonly category: ActionCategory
}

/** A transform that takes nothing and sends nothing yet. */
export const createActionTransform =
  ({ id, name: typed, category }: NewActionTransform): PackageCommand<ActionTransformId, ApplicationError> =>
  ({ pkg }) => {
    const editable = Result.mapError(editablePackageFromPackage(pkg), toApplicationError)
    const name = Result.mapError(ActionTransformName.create(typed.trim()), (error) =>
      typedValidationError({ field: 'name', code: 'invalidName', cause: nameValidationCause(error) }),
    )
    return Result.flatMap(Result.combine({ editable: () => editable, name: () => name }), (input) => {
      const transform: ActionTransform = {
        id,
        name: input.name,
        category,
        parameters: ActionTransformParameterCollection.of([]),
        outputs: [],
        importedResourceRefs: [],
      }
      const added = EditablePackage.addActionTransform(input.editable, transform)
      return Result.map(Result.mapError(added, toApplicationError), (edit) => ({ edit, result: id }))
    })
  }
