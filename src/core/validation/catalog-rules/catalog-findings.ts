import type { DomainTypeProperty, EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { InstanceCellCause } from '#core/rows/checks/cell-causes.ts'
import { isUnsetCell, type ReadableRow, requiresCell } from '#core/rows/checks/cell-rules.ts'
import type { DomainTypeInstanceId, InlineElementId, PackageId } from '#core/values/names/identifiers.ts'

/** A row as it is sent, or an element of a list in one, which may have no id. */
export type SentRow = ReadableRow & { readonly id?: DomainTypeInstanceId | InlineElementId | undefined }

type DemandKind =
  'valueOutOfRange' | 'idNotNumber' | 'transformArgumentEmpty' | 'catalogRequired' | 'catalogRequiredUnbound'

type WithoutRowPackage<Cause> = Cause extends unknown ? Omit<Cause, 'rowPackageEditable'> : never

/** What the backend asks of a value, whoever stores the row. */
export type CatalogDemand = WithoutRowPackage<Extract<InstanceCellCause, { readonly kind: DemandKind }>>

export type CatalogFinding = {
  readonly property: DomainTypeProperty
  readonly demand: CatalogDemand
  /** Of an item in a list. */
  readonly index?: number
  /** Whose resource sends the value. */
  readonly neededBy: PackageId
}

/** Whether the type itself asks for the value that the row lacks, which is told by itself. */
export const isMissingAnyway = (
  property: DomainTypeProperty,
  row: ReadableRow,
  properties: EffectiveProperties,
): boolean => isUnsetCell(property, row) && requiresCell(property, row, properties)
