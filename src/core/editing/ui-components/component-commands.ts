/*
 * Builds the commands that add, change and remove a component of a package. The outer call fixes
 * the arguments, and the inner one works on the package as it is when the command runs. Each makes
 * that package editable, applies one change and pairs the edit with a result, while a failure on
 * the way is passed on.
 */
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { UiComponentTarget } from '#core/model/ui-components/component-target.ts'
import type { MappableError } from '#core/values/errors/application-error-mapping.ts'
import { CoreError } from '#core/values/errors/core-error.ts'
import type { UiComponentDefinitionId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type ComponentEdit, rebaseComponent } from './rebase-component.ts'

type NewUiComponent = {
  /** Made before the command, which may run again. */
  readonly id: UiComponentDefinitionId
  readonly target: UiComponentTarget
}

/** A component that shows nothing of its target yet. */
export const createUiComponent =
  ({ id, target }: NewUiComponent): PackageCommand<UiComponentDefinitionId, MappableError> =>
  ({ pkg }) =>
    Result.map(
      Result.flatMap(editablePackageFromPackage(pkg), (editable) =>
        EditablePackage.addUiComponent(editable, { id, target, items: new Map() }),
      ),
      (edit) => ({ edit, result: id }),
    )

/** Unfinished items are taken. All that others have changed since stays. Gives what it found and what it left. */
export const editUiComponent =
  (edit: ComponentEdit): PackageCommand<ComponentEdit, MappableError> =>
  ({ pkg }) => {
    // Looked up at run time, since the edit may rest on an older state. A component that is gone
    // by then gives a failure and is not made anew.
    const present = pkg.uiComponents.get(edit.base.id)
    if (present === undefined) return Result.failure(CoreError.notFound('UiComponentDefinition', edit.base.id))
    const edited = rebaseComponent(edit, present)
    // The result starts from `present`, not from `edit.base`, so its two sides differ only by what
    // this edit did. With the older base, undoing it would also take back what others had changed
    // in between.
    return Result.map(
      Result.flatMap(editablePackageFromPackage(pkg), (editable) =>
        EditablePackage.updateUiComponent(editable, edited),
      ),
      (changed) => ({ edit: changed, result: { base: present, edited } }),
    )
  }

export const deleteUiComponent =
  (definitionId: UiComponentDefinitionId): PackageCommand<undefined, MappableError> =>
  ({ pkg }) =>
    Result.map(
      Result.flatMap(editablePackageFromPackage(pkg), (editable) =>
        EditablePackage.removeUiComponent(editable, definitionId),
      ),
      (edit) => ({ edit, result: undefined }),
    )
