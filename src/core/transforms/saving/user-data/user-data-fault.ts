import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { MasterLinkFinding } from '#core/model/bound-resources/master-links.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { BindingValidationError } from '#core/transforms/binding-checks/binding-issues.ts'
import { type ResourceSaveError, saveError } from '#core/transforms/saving/save-error.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import type { ValidationCode } from '#core/values/errors/validation-code.ts'

/** A mistake in a resource for player data, in the form in which it stands among its findings. */
export type UserDataFault =
  | { readonly kind: 'bindingError'; readonly issue: BindingValidationError }
  | { readonly kind: 'validationRefused'; readonly refusal: ApplicationError }
  | { readonly kind: 'masterLink'; readonly finding: MasterLinkFinding }

export type UserDataQuestion = {
  readonly resource: UserDataResource
  readonly bound: ProjectPackage
  readonly catalog: Catalog
}

/** The same when the catalog has the model of the resource. */
export type ModelledUserData = UserDataQuestion & { readonly model: ModelCatalog }

export type UserDataSaveErrors = readonly ResourceSaveError<UserDataFault>[]

/** `facts` go into the words; `part` is what is wrong as it was entered. */
export const refusedPart = (
  code: ValidationCode,
  facts: Readonly<Record<string, unknown>>,
  part: unknown,
): ResourceSaveError<UserDataFault> =>
  saveError({ kind: 'validationRefused', refusal: typedValidationError({ code, context: facts }) }, { code }, part)

export const bindingFault = (issue: BindingValidationError, part?: unknown): ResourceSaveError<UserDataFault> =>
  saveError({ kind: 'bindingError', issue }, issue, part)
