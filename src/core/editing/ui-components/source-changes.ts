import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import {
  type UiForeignRowSource,
  type UiTableBandSource,
  UiValueSource,
} from '#core/model/ui-components/value-source.ts'
import { UiSourcePolicy } from '#core/validation/ui-components/source-policy.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'

/** What is chosen of a value of another row. */
export type RowPicks = Partial<Omit<UiForeignRowSource, 'kind'>>

/** The value once its type, row and property are chosen. */
export const pickedSource = ({ sourceDomainTypeId, rowId, propertyId }: RowPicks): UiValueSource =>
  sourceDomainTypeId === undefined || rowId === undefined || propertyId === undefined
    ? UiValueSource.unset
    : { kind: 'foreignRow', sourceDomainTypeId, rowId, propertyId }

export const EMPTY_BAND: UiTableBandSource = {
  kind: 'tableBand',
  table: UiValueSource.unset,
  position: UiValueSource.unset,
  edge: 'upper',
}

/** Whether a value can lie among the numbers of the property. */
export const isBandTable = ({ type }: DomainTypeProperty): boolean => UiSourcePolicy.isNumericListPropertyType(type)

/** The band among the numbers of another type, whose only list is taken at once. */
export function withBandType(
  band: UiTableBandSource,
  sourceDomainTypeId: DomainTypeId,
  properties: readonly DomainTypeProperty[],
): UiTableBandSource {
  const [only, ...others] = properties.filter(isBandTable)
  const hasOne = only !== undefined && others.length === 0
  return { ...band, sourceDomainTypeId, table: hasOne ? UiValueSource.property(only.id) : UiValueSource.unset }
}

/** An emptied field is as if nothing was chosen. */
export function typedSource(value: StaticValue): UiValueSource {
  const literal = value === null ? undefined : UiValueSource.literal(value)
  return literal?.kind === 'success' ? literal.value : UiValueSource.unset
}
