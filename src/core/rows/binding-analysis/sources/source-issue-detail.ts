/*
 * Reduces the issue of a broken or detached source to what a finding shows, dropping fields such
 * as the source package and leaving out optional ones that have no value.
 */
import type { DetachedSourceReason } from './detached-sources.ts'
import type { BindingSourceIssue, NameTaken } from './source-issues.ts'

/** What a finding says of a source that leads to no property of the resource's rows. */
export type UnresolvableSourceDetail =
  | ({ readonly reason: 'differentMountPath' } & Pick<DetachedSourceReason, 'sourceMount' | 'currentMount'>)
  | {
      readonly reason: 'refChainInvalid' | 'parentProviderInvalid'
      readonly issue: Extract<BindingSourceIssue, { readonly kind: 'refChainInvalid' | 'parentProviderInvalid' }>
    }
  | { readonly reason: 'parentMissing' | 'mountPathUnresolvable' }
  | ({ readonly reason: 'propertyMissing' } & NameTaken)

export function unresolvableBindingSourceDetailOf(
  issue: BindingSourceIssue | DetachedSourceReason,
): UnresolvableSourceDetail {
  switch (issue.kind) {
    case 'differentMountPath': {
      const { sourceMount, currentMount } = issue
      // Without a current mount the key is left out, not set to undefined.
      return { reason: issue.kind, sourceMount, ...(currentMount && { currentMount }) }
    }
    case 'refChainInvalid':
    case 'parentProviderInvalid':
      return { reason: issue.kind, issue }
    case 'propertyMissing':
      return { reason: issue.kind, ...(issue.nameTaken && { nameTaken: issue.nameTaken }) }
    // Only mountPathUnresolvable and parentMissing arrive here, and their kind says everything. A
    // new kind that carries details needs its own case.
    default:
      return { reason: issue.kind }
  }
}
