import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'

/** Who writes the property that a field reads: people on each row, transforms, or nobody. */
export type RowCellAuthor = 'authored' | 'filledByTransform' | 'notAuthored'

/** Where a field of the master data gets its value from, as far as that is known without any row. */
export type FieldSource =
  /** The same value for every row. */
  | { readonly kind: 'static'; readonly value: StaticValue }
  | { readonly kind: 'rowId' }
  /** A property of the row that the resource reads. */
  | { readonly kind: 'rowProperty'; readonly propertyId: PropertyId; readonly cell: RowCellAuthor }
  /** A bound field reads rows that are not those of the resource. */
  | { readonly kind: 'noValue'; readonly bound: boolean }
  /** Only a built row shows the value. */
  | { readonly kind: 'unknown' }
  | { readonly kind: 'assembledByDeploy' }
  /** An object whose members are bound one by one. */
  | { readonly kind: 'object'; readonly model: ModelCatalog; readonly fields: ResourceFields }
  | { readonly kind: 'childElements' }

export type ResourceFields = ReadonlyMap<KvxPropertyName, FieldSource>

/** Whether the repair of a field's value lies in the resource or in each row. */
export type FieldFill = 'sameForEveryRow' | 'perRow'

export function fieldFillOf(source: FieldSource): FieldFill {
  switch (source.kind) {
    case 'static':
    case 'noValue':
      return 'sameForEveryRow'
    case 'rowProperty':
      return source.cell === 'notAuthored' ? 'sameForEveryRow' : 'perRow'
    case 'object':
      return [...source.fields.values()].every((member) => fieldFillOf(member) === 'sameForEveryRow')
        ? 'sameForEveryRow'
        : 'perRow'
    default:
      return 'perRow'
  }
}
