import type { MasterLinkFinding } from '#core/model/bound-resources/master-links.ts'
import type { UnadoptedArrayMembership } from '#core/rows/binding-access/array-membership-adoption.ts'
import type { BindingValidationError } from '#core/transforms/binding-checks/binding-issues.ts'
import type { BindingValidationWarning } from '#core/transforms/binding-checks/binding-warnings.ts'
import type { UnreadUserData } from '#core/transforms/binding-checks/user-data/unread-user-data.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'

type FindingFields = {
  readonly bindingError: { readonly issue: BindingValidationError }
  readonly bindingWarning: { readonly issue: BindingValidationWarning }
  /** The resource cannot be judged, or could not be saved as it is. */
  readonly validationRefused: { readonly refusal: ApplicationError }
  /** The mount leads nowhere, or those of the parameters do. */
  readonly mountsUnresolved: { readonly ownMount: boolean; readonly parameterNames: readonly string[] }
  readonly masterLink: { readonly finding: MasterLinkFinding }
  readonly arrayMembershipUnadopted: { readonly membership: UnadoptedArrayMembership }
  readonly unread: { readonly finding: UnreadUserData }
}

/** What is wrong with a resource for the data of players. */
export type UserDataFinding = {
  [Kind in keyof FindingFields]: { readonly kind: Kind } & FindingFields[Kind]
}[keyof FindingFields]
