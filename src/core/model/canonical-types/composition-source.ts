import type { CompositeKeyClaim } from '#core/model/project/types/canonical-identity.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DelegatedActionContest } from './methods/delegated-action-contests.ts'

/** What disables a type for the whole project, with the declarations that contradict each other. */
export type CompositionSource = { readonly causes: readonly PackageTypeKey[] } & (
  | { readonly kind: 'contestedTypeName' | 'contributorPropertyConflict' }
  | { readonly kind: 'contestedCompositeKey'; readonly claims: readonly CompositeKeyClaim[] }
  | { readonly kind: 'contributorDelegatedActionConflict'; readonly contests: readonly DelegatedActionContest[] }
)
