import type { MasterLinkFinding } from '#core/model/bound-resources/master-links.ts'
import type { PackageResourceDiagnostic } from '#core/model/packages/resource-diagnostics.ts'
import type { UnadoptedArrayMembership } from '#core/rows/binding-access/array-membership-adoption.ts'
import type { BindingValidationError } from '#core/transforms/binding-checks/binding-issues.ts'
import type { UnresolvedReference } from '#core/transforms/binding-checks/documents/expression-findings.ts'
import type {
  DroppedLoaderLiterals,
  UnreadUserData,
} from '#core/transforms/binding-checks/user-data/unread-user-data.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { MasterDataResourceId, PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import type { MasterDataProblem } from './resource-problems.ts'

type Inspected = {
  readonly packageId: PackageId
  readonly packageEditable: boolean
  readonly hasMountPathError: boolean
  readonly hasAnyIssue: boolean
  readonly packageResourceDiagnostics: readonly PackageResourceDiagnostic[]
  readonly invalidBindingParameters: ReadonlySet<string>
}

export type LoaderLiteralReport = {
  readonly resourceId: UserDataResourceId
  readonly errors: readonly Extract<BindingValidationError, { readonly code: 'loaderConstructorLiteralInvalid' }>[]
}

export type MasterDataInspection = Inspected & {
  readonly kind: 'masterData'
  readonly resourceId: MasterDataResourceId
  readonly hasResourceValidationError: boolean
  readonly unresolvedExpressionReferences: readonly UnresolvedReference[]
  readonly problems: readonly MasterDataProblem[]
}

export type UserDataInspection = Inspected & {
  readonly kind: 'userData'
  readonly resourceId: UserDataResourceId
  readonly masterLinkFindings: readonly MasterLinkFinding[]
  readonly unadoptedArrayMemberships: readonly UnadoptedArrayMembership[]
  readonly bindingTypeErrors: readonly BindingValidationError[]
  readonly validationRefusal?: ApplicationError
  readonly loaderLiteralReport?: LoaderLiteralReport
  readonly droppedLoaderCtorLiterals?: DroppedLoaderLiterals
  readonly unread?: UnreadUserData
}

/** All that a page shows about one stored resource. */
export type ResourceInspection = MasterDataInspection | UserDataInspection
