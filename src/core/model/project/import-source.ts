/*
 * Gives a source to build on as a package and type id, and a failed choice as a refusal, which the
 * function turns into an application error. The kind of a refusal decides which ids or which error
 * it carries, so the switch reads them without further checks.
 */
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { ApplicationErrorMapping } from '#core/values/errors/application-error-mapping.ts'
import type { IdentifierFormatError } from '#core/values/errors/core-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'

/** A declaration on which an overlay of the asking package can build directly. */
export type ImportSource = {
  readonly verifiedDirectSourcePackageId: PackageId
  readonly verifiedDirectSourceTypeId: DomainTypeId
}

export type ImportSourceRefusal =
  | { readonly kind: 'invalidPackageId' | 'invalidDomainTypeId'; readonly error: IdentifierFormatError }
  | { readonly kind: 'packageNotReachable'; readonly packageId: PackageId }
  | { readonly kind: 'typeNotFound'; readonly packageId: PackageId; readonly typeId: DomainTypeId }

/** The refusal at the form field that it concerns. */
export function importSourceRefusalToApplicationError(refusal: ImportSourceRefusal): ApplicationError {
  switch (refusal.kind) {
    case 'invalidPackageId':
    case 'invalidDomainTypeId':
      // Both kinds carry a format error already, so it is mapped as it is and no field is named
      // here.
      return ApplicationErrorMapping.fromCore(refusal.error)
    case 'packageNotReachable':
      return ApplicationErrorMapping.typedValidation('directSourcePackageId', 'importSource.packageNotReachable', {
        package: refusal.packageId,
      })
    // The package was within reach here, so the type field takes the error; the package id still
    // goes along as a parameter.
    case 'typeNotFound':
      return ApplicationErrorMapping.typedValidation('directSourceTypeId', 'importSource.typeNotFound', {
        package: refusal.packageId,
        typeId: refusal.typeId,
      })
    default:
      // Reached by no known kind: a kind added to the union without a case stops being `never`
      // here and fails type checking.
      return assertNever(refusal)
  }
}
