/*
 * Adds an empty type to a package or removes a type from it, after checking that the package can
 * be edited. Both give the edit or an application error and leave the package they were given in
 * place.
 */
import { LocalDomainType } from '#core/model/domain-types/domain-type.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import { removeDomainType } from '#core/model/packages/package-edits.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type DomainTypeCommand, requireEditable, typeNameError, typeNameFrom } from './command-input.ts'

/** A type without properties; nothing but its name is asked for. */
export const createDomainTypeInPackage =
  ({ id, name: typed }: { readonly id: DomainTypeId; readonly name: string }): DomainTypeCommand<DomainTypeId> =>
  ({ pkg }) => {
    const input = Result.combine({ editable: () => requireEditable(pkg), name: () => typeNameFrom(typed, pkg) })
    return Result.flatMap(input, ({ editable, name }) => {
      // The name passed on is the checked one from typeNameFrom, not the text as typed, and errors
      // of the edit are worded with that same name.
      const added = EditablePackage.addDomainType(editable, LocalDomainType.empty({ id, name }))
      return Result.map(
        Result.mapError(added, (error) => typeNameError(error, name, pkg)),
        (edit) => ({ edit, result: id }),
      )
    })
  }

/** Takes its rows along, unless another declaration of the package shows them. */
export const removeDomainTypeInPackage =
  (typeId: DomainTypeId): DomainTypeCommand =>
  ({ pkg, project }) =>
    Result.flatMap(requireEditable(pkg), (editable) => {
      // Whether two declarations show the same rows depends on the project's type index, so the
      // edit gets that lookup as a function.
      const removed = removeDomainType(editable, typeId, (declaration) => project.typeIndex.rowTypeOf(declaration))
      return Result.map(Result.mapError(removed, toApplicationError), (edit) => ({ edit, result: undefined }))
    })
