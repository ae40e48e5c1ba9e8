/*
 * These types say why a resource stops a master data build. A blocker names the resource by
 * package, id and reference key and carries one cause, whose `kind` decides which further fields a
 * reader finds on it.
 */
import type { ResourceStructureOccurrence } from '#core/model/resources/master-data/resource-structure.ts'
import type { ActionListAuthoredTwice } from '#core/model/resources/resource-hierarchy.ts'
import type { GlobalBindingError } from '#core/transforms/binding-checks/binding-issues.ts'
import type { ModelFieldsFailure } from '#core/transforms/binding-checks/documents/resource-model-fields.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'

/**
 * The part that both zuq causes share; the `kind` joined to it below tells them apart.
 */
type MountedZuqResource = {
  readonly mountedResourceId: MasterDataResourceId
  readonly mountIndex: number
  readonly parameterName: string
}

/** An action is chosen for a model that is none. */
export type ProgramPlacementRefusal = {
  readonly kind: 'programPlacement'
  /**
   * Narrowed to the one error code, so that no other binding error fits in here.
   */
  readonly issue: Extract<GlobalBindingError, { readonly code: 'targetNotBindable' }>
  readonly scope: 'unavailableRootProgram'
}

export type BuildBlockerCause =
  | { readonly kind: 'resourceRefUnresolved' | 'resourceRefRequiredForResourceKey' }
  | ProgramPlacementRefusal
  | ResourceStructureOccurrence
  | {
      readonly kind: 'mountPathUnresolved'
      /**
       * `mountOwner` may be absent, so a reader has to manage without it.
       */
      readonly diagnostic: { readonly code: 'mountPathUnresolved'; readonly mountOwner?: MasterDataResourceId }
    }
  | { readonly kind: 'actionSchemaRequiredForBuild'; readonly reason: ModelFieldsFailure }
  | ActionListAuthoredTwice
  | (MountedZuqResource & { readonly kind: 'zuqMountTargetUnresolved' })
  | (MountedZuqResource & {
      readonly kind: 'zuqMountTargetAmbiguous'
      readonly ownerPackageIds: readonly PackageId[]
    })

/** A resource that must be mended before master data can be built. Told apart by identity. */
export type BuildBlocker = {
  readonly packageId: PackageId
  readonly resourceId: MasterDataResourceId
  readonly resourceRefKey: string
  /**
   * Two blockers with equal fields still count as two, so compare the objects themselves and do
   * not copy them on the way.
   */
  readonly cause: BuildBlockerCause
}
