import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { UiRowElementCondition } from '#core/model/ui-components/condition.ts'
import type { UiForeignRowSource, UiTableBandSource } from '#core/model/ui-components/value-source.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'
import type { RowElementTarget } from './embedded-parent.ts'
import type { CompanionIssue, ParentRowIssue } from './item-issue.ts'
import type { UiItemOwner } from './item-owner.ts'
import { UiSourcePolicy } from './source-policy.ts'

/** Another type of the package, of which a component reads rows. */
export type CompanionOwner = UiItemOwner & { readonly isProjectSingleEntry: boolean }

export type CompanionLookup = (typeId: DomainTypeId) => CompanionOwner | undefined

/** A value of a row that the condition names. The row itself is judged with the other typed values. */
export function checkForeignRowSource(
  { propertyId }: UiForeignRowSource,
  owner: UiItemOwner | undefined,
): CompanionIssue | undefined {
  return owner === undefined
    ? { kind: 'typeGone' }
    : checkProperty(owner, propertyId, UiSourcePolicy.isNamedRowPropertyType)
}

/** The list of numbers in which a bound of a gauge is looked for. */
export function checkTableBandSource(
  { sourceDomainTypeId, table }: UiTableBandSource,
  companionOf: CompanionLookup,
): CompanionIssue | undefined {
  if (sourceDomainTypeId === undefined || table.kind === 'unset') return undefined
  const owner = companionOf(sourceDomainTypeId)
  if (owner === undefined) return { kind: 'typeGone' }
  if (!owner.isProjectSingleEntry) return { kind: 'severalRows', typeName: owner.name }
  return table.kind === 'property'
    ? checkProperty(owner, table.propertyId, UiSourcePolicy.isNumericListPropertyType)
    : { kind: 'propertyUnfit', propertyName: owner.name }
}

/** The list of the row above in which the shown row has its place. */
export function checkRowElementCondition(
  { source, list }: UiRowElementCondition,
  shown: { readonly name: string; readonly parent: RowElementTarget },
  listOwner: UiItemOwner | undefined,
): ParentRowIssue | undefined {
  if (source === undefined || list.kind === 'unset') return undefined
  if (shown.parent.kind === 'unsupported') return { kind: 'noParentRow', typeName: shown.name }
  if (listOwner === undefined) return { kind: 'typeGone' }
  if (!RowSourceCoordinate.equals(listOwner.rows, shown.parent.coordinate)) {
    return { kind: 'otherParentRow', typeName: shown.parent.displayName }
  }
  return list.kind === 'property'
    ? checkProperty(listOwner, list.propertyId, UiSourcePolicy.isBoolListPropertyType)
    : { kind: 'propertyUnfit', propertyName: listOwner.name }
}

function checkProperty(owner: UiItemOwner, propertyId: PropertyId, isFit: (type: PropertyType) => boolean) {
  const property = owner.properties.byId.get(propertyId)
  if (property === undefined) return { kind: 'propertyGone' } as const
  return isFit(property.type) ? undefined : ({ kind: 'propertyUnfit', propertyName: property.name } as const)
}
