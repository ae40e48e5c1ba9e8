import type { OutsideViewFinding } from '#core/deploy/rows/views/outside-view-inspector.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { FieldPlace } from '#core/rows/checks/finding-place.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'

/** Names that actions of a resource give although nothing that is deployed has them. */
export type MissingTargets = {
  readonly field: FieldPlace
  readonly location: KvxResourceLocation
  readonly names: readonly string[]
  /** The resource below which they would have to be added. */
  readonly holder: { readonly packageId: PackageId; readonly resourceId: MasterDataResourceId }
}

/** An action names a namespace that differs in a letter or two from one of the project. */
type MisspeltNamespace = { readonly field: FieldPlace; readonly name: string; readonly meant?: string }

type RefusedRead<Refusal> = Extract<OutsideViewFinding, { readonly refusal: Refusal }>

type ProblemFields = {
  readonly duplicateNamespaceName: {
    readonly refusal: ApplicationError
    readonly serviceName: KvxServiceName
    readonly namespaceName: string
  }
  readonly bindingPropertyReadsNothing: { readonly cause: RefusedRead<'readsNothing'> }
  readonly bindingPropertyOutsideView: {
    readonly cause: RefusedRead<'valuesRefused'>
    readonly deployRefusal: ApplicationError
  }
  /** An action names what nothing deployed is called. */
  readonly missingTargets: MissingTargets
  readonly misspeltNamespace: MisspeltNamespace
}

/** What only the deployment finds wrong with a resource. */
export type DeployProblem = {
  [Code in keyof ProblemFields]: { readonly kind: 'deployProblem'; readonly code: Code } & ProblemFields[Code]
}[keyof ProblemFields]

export const isDeployProblem = (source: object): source is DeployProblem =>
  'kind' in source && source.kind === 'deployProblem'
