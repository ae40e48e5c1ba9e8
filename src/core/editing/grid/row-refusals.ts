import type { PackageRef } from '#core/model/packages/package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { InstanceCellCause } from '#core/rows/checks/cell-causes.ts'
import type { CompositeKeyFailureDetail } from '#core/rows/identity/keys/composite-key-failure.ts'
import { type TypedValidationError, typedValidationError } from '#core/values/errors/application-error.ts'
import type { DomainTypeInstanceId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PackageName } from '#core/values/names/names.ts'

/** Why rows are not written as the grid asks for it. Each kind is a validation code of its own. */
export type RowWriteRefusal =
  | { readonly kind: 'missingId'; readonly submittedId: string }
  /** Another row has the id, or keeps it because it cannot move. */
  | { readonly kind: 'rowIdTaken'; readonly type: PackageTypeKey; readonly rowId: DomainTypeInstanceId }
  /** A package changes values of a row of that id, and would change the new row. */
  | ({ readonly kind: 'rowIdChangedElsewhere'; readonly rowId: DomainTypeInstanceId } & PackageRef)
  | { readonly kind: 'singleEntryFixedId'; readonly rowId: DomainTypeInstanceId }
  | { readonly kind: 'rowIdFollowsKey'; readonly rowId: DomainTypeInstanceId }
  /** The row belongs to another package. */
  | { readonly kind: 'ownerRowIdWriteRefused' }
  | { readonly kind: 'pasteRenameRowAssignedTwice'; readonly rowId: DomainTypeInstanceId }
  | { readonly kind: 'rowKeyValueInvalid'; readonly failure: CompositeKeyFailureDetail }
  | {
      readonly kind: 'writeCreatesRowConflict'
      readonly rowId: DomainTypeInstanceId
      readonly packageNames: readonly PackageName[]
    }
  | {
      readonly kind: 'writeRefusedByDeploy'
      readonly rowId: DomainTypeInstanceId
      readonly propertyId: PropertyId
      /** As the finding of the cell would tell it. */
      readonly finding: InstanceCellCause
    }

export const refusedRow = (cause: RowWriteRefusal): TypedValidationError =>
  typedValidationError({ field: 'instanceId', code: cause.kind, cause })
