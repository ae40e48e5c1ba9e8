/** What keeps a game from being published although each of its packages could be sent. */
type PublishRefusal = 'deployRefused'

/** What somebody who makes a game without code does next. */
export type SimpleNextAction =
  | { readonly kind: 'addFeature' | 'reviewMasterData' | 'publish' }
  | { readonly kind: 'completeRequiredMasterData' | 'fixErrors' | 'fixDeploymentIssues'; readonly count: number }
  | { readonly kind: 'reviewPublishRefusal'; readonly refusal: PublishRefusal }

type SimpleState = {
  readonly featureSelected: boolean
  /** Nothing before it was found out. */
  readonly deployPreflight:
    | { readonly [Name in 'requiredMasterDataEntries' | 'blockingEntries']: { readonly length: number } }
    | undefined
  /** Errors that people see in their tables. */
  readonly fixableErrorCount: number
  /** No table waits for rows. */
  readonly masterDataReviewed: boolean
  readonly publishRefusal: PublishRefusal | undefined
}

/** Nothing as long as nobody knows what a deployment would say. */
export function computeSimpleNextAction(state: SimpleState): SimpleNextAction | undefined {
  const { featureSelected, deployPreflight, fixableErrorCount, masterDataReviewed, publishRefusal } = state
  if (!featureSelected) return { kind: 'addFeature' }
  if (deployPreflight === undefined) return undefined
  const { requiredMasterDataEntries: required, blockingEntries: blocking } = deployPreflight
  if (required.length > 0) return { kind: 'completeRequiredMasterData', count: required.length }
  if (blocking.length > 0 && fixableErrorCount === 0) return { kind: 'fixDeploymentIssues', count: blocking.length }
  if (blocking.length === 0 && !masterDataReviewed) return { kind: 'reviewMasterData' }
  if (fixableErrorCount > 0) return { kind: 'fixErrors', count: fixableErrorCount }
  return publishRefusal === undefined ? { kind: 'publish' } : { kind: 'reviewPublishRefusal', refusal: publishRefusal }
}
