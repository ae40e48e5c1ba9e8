import { masterDataRootBuild, type TracedRootBuild } from '#core/deploy/build/master-data-root-build.ts'
import type { ExplainedResult } from '#core/deploy/build/namespaces/build-refusals.ts'
import type { MasterDataBuildRefusal, NamespaceDeployment } from '#core/deploy/build/namespaces/namespace-judgement.ts'
import type { UncheckedRootReason } from '#core/deploy/build/namespaces/unchecked-roots.ts'
import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { RowReadFailure } from './row-read-failures.ts'

/** How far the rows below a root were built. Where nothing was, nobody knows whether they are right. */
export type RootBuildReach =
  | { readonly kind: 'unchecked'; readonly why: UncheckedRootReason }
  | { readonly kind: 'noMasterData' }
  | { readonly kind: 'built'; readonly trace: TracedRootBuild }

export function rootBuildReach(
  deployed: DeployedPackage,
  root: MasterDataResource,
  judgement: ExplainedResult<NamespaceDeployment>,
): RootBuildReach {
  if (judgement.kind === 'failure') return unchecked(unreadableRows(judgement))
  const { value: deployment, refusals = [] } = judgement
  switch (deployment.kind) {
    case 'serviceNotDeployable':
    case 'notNamespaceRoot':
      return unchecked({ kind: 'notUnderNamespace' })
    case 'bindingRefused':
    case 'namespaceNotBuilt':
    case 'nameMissing': {
      const namespace = ExternalResourceRef.masterData(deployed.pkg.id, root.id)
      return unchecked(explainedReason(refusals) ?? { kind: 'namespaceNotDeployed', namespace, deployment })
    }
    case 'namespaceCreated':
      return deployment.masterData === 'sent' ? masterDataReach(deployed, root) : { kind: 'noMasterData' }
    default:
      return assertNever(deployment)
  }
}

function masterDataReach(deployed: DeployedPackage, { id: rootResourceId }: MasterDataResource): RootBuildReach {
  const build = masterDataRootBuild({ ...deployed, rootResourceId })
  if (build.kind === 'failure') return unchecked(unreadableRows(build))
  const { value, refusals = [] } = build
  if (value.kind === 'traced') return { kind: 'built', trace: value }
  return unchecked(explainedReason(refusals) ?? { kind: 'deployRefused', error: value.error })
}

const unchecked = (why: UncheckedRootReason): RootBuildReach => ({ kind: 'unchecked', why })

const unreadableRows = (failure: RowReadFailure): UncheckedRootReason => ({
  kind: 'deployRefused',
  error: failure.error,
  ...(failure.compositionRefusal === undefined ? {} : { compositionSource: failure.compositionRefusal.source }),
})

/** Nothing when no refusal names a resource below the root. */
function explainedReason(refusals: readonly MasterDataBuildRefusal[]): UncheckedRootReason | undefined {
  const blockers = refusals.flatMap((refusal) => (refusal.kind === 'resourceBlocked' ? [refusal.blocker] : []))
  if (blockers.length > 0) return { kind: 'resourcesBlocked', blockers }
  const expansion = refusals.find((refusal) => refusal.kind === 'expansionRefused')
  return expansion && { kind: 'bindingExpansionRefused', cause: expansion.cause }
}
