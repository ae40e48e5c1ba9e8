import type { BuildBlocker } from '#core/deploy/build/build-blockers.ts'
import type { BuildRefusalError } from '#core/deploy/build/build-errors.ts'
import type { ExpansionFailure } from '#core/deploy/expansion/binding-expansion.ts'
import type { CompositionSource } from '#core/model/canonical-types/composition-source.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { MasterDataBuildRefusal, NamespaceDeployment } from './namespace-judgement.ts'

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

type ByRoot<T> = ReadonlyMap<MasterDataResourceId, T>

/** Only the reasons that the refusals of the same root don't tell already. */
export const filterUncheckedBesideRefusals = (
  rootPackageId: PackageId,
  reasons: ByRoot<UncheckedRootReason>,
  refusals: ByRoot<readonly MasterDataBuildRefusal[]>,
): ByRoot<UncheckedRootReason> =>
  new Map(
    Array.from(reasons).flatMap(([rootId, reason]) => {
      const left = reasonBeside(reason, refusals.get(rootId) ?? [], rootPackageId)
      return left === undefined ? [] : [[rootId, left] as const]
    }),
  )

function reasonBeside(
  reason: UncheckedRootReason,
  refusals: readonly MasterDataBuildRefusal[],
  rootPackageId: PackageId,
): UncheckedRootReason | undefined {
  if (refusals.length === 0) return reason
  switch (reason.kind) {
    case 'notUnderNamespace':
    case 'deployRefused':
      return reason
    case 'resourcesBlocked': {
      const told = new Set(refusals.flatMap((refusal) => (refusal.kind === 'resourceBlocked' ? [refusal.blocker] : [])))
      const blockers = reason.blockers.filter((blocker) => !told.has(blocker))
      return blockers.length === 0 ? undefined : { ...reason, blockers }
    }
    case 'namespaceNotDeployed': {
      const namespace = ExternalResourceRef.keyOf(reason.namespace)
      const isTold = refusals.some(
        ({ rootResourceId, result }) =>
          result === reason.deployment &&
          ExternalResourceRef.masterDataKey(rootPackageId, rootResourceId) === namespace,
      )
      return isTold ? undefined : reason
    }
    case 'bindingExpansionRefused': {
      const isTold = refusals.some((refusal) => refusal.kind === 'expansionRefused' && refusal.cause === reason.cause)
      return isTold ? undefined : reason
    }
    default:
      return assertNever(reason)
  }
}
