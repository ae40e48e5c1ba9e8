import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ActionProgram } from '#core/model/bindings/action-program.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { nextArrayElement } from '#core/model/resources/resource-hierarchy.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { type MappableError, toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { ResourceEdit } from './edited-fields.ts'
import { withResourceEdit } from './resource-commands.ts'

type SecondAction = {
  /** The draft of the resource that holds the first action. */
  readonly edit: ResourceEdit<MasterDataResource>
  /** The list of actions. */
  readonly propertyName: KvxPropertyName
  /** Made before the command, which may run again, like those for the actions that the list has. */
  readonly newId: MasterDataResourceId
  readonly movedIds: readonly MasterDataResourceId[]
}

/**
 * A resource has one action for each field. For a further one in a list, those that it has become resources of their own
 * below it, which send the same. The new one stands behind them, still without an action. Gives its id.
 */
export const addSecondAction =
  ({ edit, propertyName, newId, movedIds }: SecondAction): PackageCommand<MasterDataResourceId, ApplicationError> =>
  ({ pkg, project, catalog }) => {
    const applied = withResourceEdit(project, pkg, edit)
    if (applied.kind === 'failure') return Result.failure(toApplicationError(applied.error))
    const holder = applied.value.pkg.masterDataResources.get(edit.edited.id)
    const editable = editablePackageFromPackage(applied.value.pkg)
    if (editable.kind === 'failure') return Result.failure(toApplicationError(editable.error))
    const model = holder && actionModelOf(catalog.getModelFor(holder.location), propertyName)
    if (holder === undefined || model === undefined) {
      return Result.failure(typedValidationError({ code: 'userDataBinding.parameterNotInSchema' }))
    }
    const groups = holder.actionPropertyBindings
    const programs = groups.flatMap((group) => (group.propertyName === propertyName ? [group.program] : []))
    // Others may have made resources of them meanwhile. The new one keeps its id, by which later edits know it.
    const moved = programs.map((program, index) => ({ program, id: movedIds[index] }))
    const rest = { ...holder, actionPropertyBindings: groups.filter((group) => group.propertyName !== propertyName) }
    let edited: Result<EditablePackage, MappableError> = EditablePackage.updateMasterDataResource(editable.value, rest)
    for (const { program, id } of [...moved, { program: undefined, id: newId }]) {
      if (id === undefined) return Result.failure(typedValidationError({ code: 'missingId' }))
      edited = Result.flatMap(edited, (next) =>
        EditablePackage.addMasterDataResource(next, actionResource({ id, holder, program, propertyName, model, next })),
      )
    }
    return Result.map(Result.mapError(edited, toApplicationError), (next) => ({ edit: next, result: newId }))
  }

const actionModelOf = (model: ModelCatalog | undefined, propertyName: KvxPropertyName) => {
  const found = model?.getModelRef(propertyName)
  return found && { service: found.ref.targetService, modelName: found.ref.targetModel }
}

/** It reads the rows of the resource above, and takes keys from the same reference. */
const actionResource = ({
  id,
  holder,
  program,
  propertyName,
  model: location,
  next,
}: {
  readonly id: MasterDataResourceId
  readonly holder: MasterDataResource
  readonly program: ActionProgram | undefined
  readonly propertyName: KvxPropertyName
  readonly model: MasterDataResource['location']
  readonly next: EditablePackage
}): MasterDataResource => ({
  id,
  location,
  parent: nextArrayElement(next.masterDataResources, holder.id, propertyName),
  declaredBindings: ValueBindingCollection.empty(),
  resourceLinks: { resourceRef: holder.resourceLinks.resourceRef, zuqMounts: [] },
  ...(program && { actionProgram: program }),
  actionPropertyBindings: [],
})
