import type { ExpansionFailure } from '#core/deploy/expansion/binding-expansion.ts'
import type { BuildBlocker } from '#core/deploy/master-data/build-blockers.ts'
import type { BuildRefusalError } from '#core/deploy/master-data/build-errors.ts'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import type { ParameterBindingError } from '#core/transforms/binding-checks/binding-issues.ts'
import type { ProgramPlacementRefusal } from '#core/transforms/binding-checks/resources/resource-facts.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'

export type NamespaceProperties = {
  /** By the names that the backend's templates use; the namespace's own name is `Name`. */
  readonly properties: ReadonlyMap<string, StaticValue>
  /** Absent or empty for a namespace without a name. */
  readonly nameValue?: string
  readonly warnings: readonly MasterDataBuildWarning[]
}

/** Why the properties of a namespace cannot be told. */
export type NamespaceNotBuiltReason =
  | { readonly kind: 'nonStaticBindings' }
  | { readonly kind: 'zeroEntries' }
  | { readonly kind: 'multipleEntries'; readonly count: number }
  | {
      readonly kind: 'expansionFailed'
      readonly blockers: readonly BuildBlocker[]
      readonly cause?: ExpansionFailure
    }

export type BindingRefusedNamespace = { readonly kind: 'bindingRefused'; readonly cause: ProgramPlacementRefusal }

export type NamespaceNotBuilt = { readonly kind: 'namespaceNotBuilt'; readonly reason: NamespaceNotBuiltReason }

export type NamelessNamespace = {
  readonly kind: 'nameMissing'
  readonly properties: NamespaceProperties
  /** The finding that the binding of the name is missing. */
  readonly keyGap?: Extract<ParameterBindingError, { readonly code: 'keyBindingMissing' }>
}

/** Whether rows are sent into a namespace. */
export type NamespaceMasterData = 'serviceHasNoMasterData' | 'rootHasNoChildren' | 'sent'

/** What becomes of a root resource when its package is deployed. */
export type NamespaceDeployment =
  | { readonly kind: 'serviceNotDeployable'; readonly reason: 'noServiceCatalog' | 'noRootModel' }
  | { readonly kind: 'notNamespaceRoot' }
  | BindingRefusedNamespace
  | NamespaceNotBuilt
  | NamelessNamespace
  | {
      readonly kind: 'namespaceCreated'
      readonly properties: NamespaceProperties
      readonly nameValue: string
      readonly masterData: NamespaceMasterData
    }

/** A build that stops before it has rows. */
export type RefusedRootBuild = { readonly kind: 'refused'; readonly error: BuildRefusalError | ApplicationError }
