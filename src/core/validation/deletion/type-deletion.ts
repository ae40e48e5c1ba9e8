import type { DomainTypeLocalDeletion } from '#core/model/bound-resources/deletion-plans.ts'
import type { ClearedBinding } from '#core/model/packages/cleared-bindings.ts'
import type { PackageDeletionImpact } from './package-impact.ts'

export type DomainTypeDeletionImpact = DomainTypeLocalDeletion & {
  readonly clearedBindings: readonly ClearedBinding[]
  /** Rows of the package whose type it no longer declares. */
  readonly unhostedRowCount: number
  readonly inPackage?: PackageDeletionImpact
  readonly dependents: readonly PackageDeletionImpact[]
}
