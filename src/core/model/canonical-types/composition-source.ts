import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'

/** What disables a type for the whole project, with the declarations that contradict each other. */
export type CompositionSource = {
  readonly kind:
    | 'contestedTypeName'
    | 'contestedCompositeKey'
    | 'contributorPropertyConflict'
    | 'contributorDelegatedActionConflict'
  readonly causes: readonly PackageTypeKey[]
}
