import type { PackageRef } from '#core/model/packages/package.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'

/** Why the ids of a type's rows cannot be computed anew. */
export type RecomputeRefusal = {
  /** The key refers to what cannot be resolved. */
  readonly keyUnresolvable: boolean
  readonly uncomposedRows: readonly DomainTypeInstanceId[]
  readonly collisions: readonly { readonly id: DomainTypeInstanceId; readonly rows: readonly DomainTypeInstanceId[] }[]
}

/** How to mend a row whose stored id differs from what its key gives. */
export type CompositeKeyIdDriftStep =
  | { readonly kind: 'compositeKeyIdDriftDefining' | 'compositeKeyIdDriftDependency' }
  | ({ readonly kind: 'compositeKeyIdDriftDefiningRefused' } & RecomputeRefusal)

export type RowsOfPackage = { readonly rowPackage: PackageRef; readonly rows: readonly DomainTypeInstanceId[] }

/** How to mend the id of a row. */
export type InstanceIdentityRepairStep =
  | {
      readonly kind:
        | 'duplicateInstanceId'
        | 'duplicateInstanceIdCompositeKey'
        | 'duplicateInstanceIdSingleEntry'
        | 'duplicateInstanceIdTypeOwnerMissing'
        | 'duplicateInstanceIdTypeDefinitionMissing'
        | 'duplicateInstanceIdTypeAmbiguous'
        | 'compositeKeyValueInvalid'
    }
  | {
      readonly kind: 'singleEntryIdDrift' | 'singleEntryIdDriftFixedIdTaken'
      readonly expectedId: DomainTypeInstanceId
    }
  | CompositeKeyIdDriftStep
  | {
      readonly kind: 'compositeKeyIdDriftSharedAcrossPackages'
      /** The drifted row. */
      readonly row: DomainTypeInstanceId
      /** The id under which rows of other packages are sent too. */
      readonly id: DomainTypeInstanceId
      readonly sharedWith: readonly RowsOfPackage[]
      readonly then: CompositeKeyIdDriftStep
    }

export type InstanceIdentityRepair = {
  readonly step: InstanceIdentityRepairStep
  /** Whether the row's package can be edited. */
  readonly inRowPackage: boolean
  readonly inMasterDataEditor: boolean
  readonly rowPackage: PackageRef
}
