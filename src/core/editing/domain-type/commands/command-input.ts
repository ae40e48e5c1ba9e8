import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { PackageCommand, PackageCommandContext } from '#core/model/project/edits/package-command.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import {
  type MappableError,
  nameValidationCause,
  toApplicationError,
} from '#core/values/errors/application-error-mapping.ts'
import type { CoreError } from '#core/values/errors/core-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { BrandedText } from '#core/values/names/branded-text.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { DomainTypeName, type NameType, PropertyName } from '#core/values/names/names.ts'
import { freeName, suggestedPropertyName, suggestedTypeName } from '#core/values/names/suggested-names.ts'
import { Result } from '#core/values/result.ts'

/**
 * An edit of a type, made from plain data. It says what changes and finds the rest in the package that it is given:
 * the journal runs it again when others have changed the same type.
 */
export type DomainTypeCommand<Value = undefined> = PackageCommand<Value, ApplicationError>

export function requireDomainType(
  { domainTypes }: Package,
  typeId: DomainTypeId,
): Result<DomainType, ApplicationError> {
  const type = domainTypes.get(typeId)
  return type === undefined ? Result.failure(ApplicationError.notFound('DomainType', typeId)) : Result.success(type)
}

/** The package with the type as the step leaves it; the same package when that is how it was. */
export function withDomainType(
  pkg: Package,
  typeId: DomainTypeId,
  step: (type: DomainType) => Result<DomainType, ApplicationError>,
): Result<EditablePackage, ApplicationError> {
  const editable = requireEditable(pkg)
  if (editable.kind === 'failure') return editable
  const edited = Result.flatMap(requireDomainType(pkg, typeId), step)
  if (edited.kind === 'failure') return edited
  const { name } = edited.value
  return Result.mapError(EditablePackage.updateDomainType(editable.value, edited.value), (error) =>
    typeNameError(error, name, pkg),
  )
}

export const requireEditable = (pkg: Package): Result<EditablePackage, ApplicationError> =>
  Result.mapError(editablePackageFromPackage(pkg), toApplicationError)

/** The type with all that its sources give it, as it was before the command. */
export const resolvedTypeOf = ({ pkg, project }: PackageCommandContext, typeId: DomainTypeId): ResolvedType =>
  project.typeIndex.resolvedTypeInPackage(pkg, typeId)?.resolved ??
  invariantViolation(`Invariant violation: package ${pkg.id} declares no type ${typeId}`)

/** A refused name comes with one that would be taken. */
export const typeNameFrom = (
  typed: string,
  { domainTypes }: Package,
  ownId?: DomainTypeId,
): Result<DomainTypeName, ApplicationError> =>
  nameFrom(typed, DomainTypeName, suggestedTypeName(typed), (name) =>
    domainTypes.some((type) => type.name === name && type.id !== ownId),
  )

export const propertyNameFrom = (
  typed: string,
  isTaken: (name: string) => boolean,
): Result<PropertyName, ApplicationError> => nameFrom(typed, PropertyName, suggestedPropertyName(typed), isTaken)

function nameFrom<Name extends BrandedText<string>>(
  typed: string,
  nameType: NameType<Name>,
  nearest: Name | undefined,
  isTaken: (name: string) => boolean,
): Result<Name, ApplicationError> {
  // With an input method on, people type letters of double width.
  const text = typed.normalize('NFKC').trim()
  return Result.mapError(nameType.create(text), (error) =>
    typedValidationError({
      field: 'name',
      code: 'invalidName',
      cause: nameValidationCause(error),
      context: { typed: text, suggestion: nearest && freeName(nearest, isTaken) },
    }),
  )
}

export const typeNameError = (error: CoreError, name: DomainTypeName, { domainTypes }: Package): ApplicationError =>
  error.kind === 'duplicate' && error.entity === 'DomainTypeName'
    ? withFreeName(error, name, (other) => domainTypes.some((type) => type.name === other))
    : toApplicationError(error)

/** The refusal of a name that something else has, with the next one that is free; `nearest` is tried first. */
export function withFreeName(
  error: MappableError,
  name: string,
  isTaken: (name: string) => boolean,
  nearest = name,
): ApplicationError {
  const mapped = toApplicationError(error)
  if (mapped.kind !== 'validationError') return mapped
  return { ...mapped, field: 'name', context: { typed: name, suggestion: freeName(nearest, isTaken) } }
}
