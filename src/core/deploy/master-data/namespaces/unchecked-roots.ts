import type { ExpansionFailure } from '#core/deploy/expansion/binding-expansion.ts'
import type { BuildBlocker } from '#core/deploy/master-data/build-blockers.ts'
import type { BuildRefusalError } from '#core/deploy/master-data/build-errors.ts'
import type { CompositionSource } from '#core/model/canonical-types/composition-source.ts'
import type { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { NamespaceDeployment } from './namespace-judgement.ts'

/** Why nobody knows whether the rows below a root are right. */
export type UncheckedRootReason =
  | { readonly kind: 'notUnderNamespace' }
  | { readonly kind: 'resourcesBlocked'; readonly blockers: readonly BuildBlocker[] }
  | { readonly kind: 'bindingExpansionRefused'; readonly cause: ExpansionFailure }
  /** The rows of the package cannot be read, or not as the resources need them. */
  | {
      readonly kind: 'deployRefused'
      readonly error: ApplicationError | BuildRefusalError
      /** Declarations that contradict each other. */
      readonly compositionSource?: CompositionSource
    }
  | {
      readonly kind: 'namespaceNotDeployed'
      readonly namespace: ExternalResourceRef
      readonly deployment: NamespaceDeployment
    }
