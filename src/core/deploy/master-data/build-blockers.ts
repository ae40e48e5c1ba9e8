import type { ActionListAuthoredTwice } from '#core/model/resources/resource-hierarchy.ts'
import type { ModelFieldsFailure } from '#core/transforms/binding-checks/documents/resource-model-fields.ts'
import type {
  ResourceBuildAnalysis,
  ResourceMountOccurrence,
  ResourceReferenceRefusal,
  ZuqTargetRefusal,
} from '#core/transforms/binding-checks/resources/resource-facts.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'

export type BuildBlockerCause =
  | ResourceReferenceRefusal
  | ResourceBuildAnalysis['causes'][number]
  | ResourceMountOccurrence
  | { readonly kind: 'actionSchemaRequiredForBuild'; readonly reason: ModelFieldsFailure }
  | ActionListAuthoredTwice
  | ZuqTargetRefusal

/** A resource that must be mended before master data can be built. Told apart by identity. */
export type BuildBlocker = {
  readonly packageId: PackageId
  readonly resourceId: MasterDataResourceId
  readonly resourceRefKey: string
  readonly cause: BuildBlockerCause
}
