import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { introducedTransformSaveBlockers } from '#core/model/action-transforms/save-blockers.ts'
import { ActionTransformParameterCollection } from '#core/model/action-transforms/transform-parameter.ts'
import { collectTransformStructuralIssues } from '#core/model/action-transforms/transform-structure.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { nameValidationCause, toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { CoreError } from '#core/values/errors/core-error.ts'
import type { ActionTransformId } from '#core/values/names/identifiers.ts'
import { ActionTransformName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { withSuitedConditions } from './condition-changes.ts'
import { rebaseTransform, type TransformEdit } from './rebase-transform.ts'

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

/**
 * Unfinished outputs are taken; what would write one field twice is not, unless it was there before. All that others have
 * changed since stays.
 */
export const editActionTransform =
  (edit: TransformEdit): PackageCommand<undefined, ApplicationError> =>
  ({ pkg }) => {
    const present = pkg.actionTransforms.get(edit.base.id)
    if (present === undefined) {
      return Result.failure(toApplicationError(CoreError.notFound('ActionTransform', edit.base.id)))
    }
    const next = withSuitedConditions(rebaseTransform(edit, present), present)
    const blockers = introducedTransformSaveBlockers(present, next, collectTransformStructuralIssues(next))
    if (blockers.length > 0) {
      return Result.failure(toApplicationError({ kind: 'invalidActionTransformStructure', errors: blockers }))
    }
    const editable = Result.mapError(editablePackageFromPackage(pkg), toApplicationError)
    return Result.flatMap(editable, (own) => {
      const updated = EditablePackage.updateActionTransform(own, next)
      return Result.map(Result.mapError(updated, toApplicationError), (changed) => ({
        edit: changed,
        result: undefined,
      }))
    })
  }
