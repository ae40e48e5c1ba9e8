import { AncestorSlotVisibility, requirementReadsRow } from '#core/catalog/schema/row-evaluation.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { CatalogFinding } from './catalog-findings.ts'
import {
  fixedFieldsOf,
  type KnownFields,
  propertiesFilling,
  type RowReading,
  refOf,
  unsentFieldsOf,
} from './required-fields.ts'
import type { CatalogResourceIndex, SendingResource } from './sending-resources.ts'

/** A resource whose rows are sent only with some rows of its parent, and which then lacks fields. */
export type RowDecidedChild = {
  readonly slotNames: readonly KvxPropertyName[]
  readonly unsent: readonly UnsentField[]
}

type UnsentField = {
  readonly sending: SendingResource
  readonly fieldName: KvxPropertyName
  /** From the rows of the parent down to the field. */
  readonly path: readonly KvxPropertyName[]
}

/** Only resources that have a row for each row of the parent: others may have none. */
export const rowDecidedChildren = (
  { childrenOf }: CatalogResourceIndex,
  parent: SendingResource,
): readonly RowDecidedChild[] =>
  (childrenOf.get(parent) ?? []).flatMap((child): readonly RowDecidedChild[] => {
    if (child.holder?.sharesRow !== true || slotVisibility(child) !== 'open') return []
    const { slotNames } = child.holder
    const unsent = unsentBelow(child, slotNames, childrenOf)
    return unsent.length === 0 ? [] : [{ slotNames, unsent }]
  })

/** What is the same for all rows of the parent. */
const slotVisibility = ({ holder }: SendingResource) =>
  holder === undefined
    ? 'shown'
    : AncestorSlotVisibility.child(fixedFieldsOf(holder.parent).evaluation, holder.slotNames)

function unsentBelow(
  sending: SendingResource,
  path: readonly KvxPropertyName[],
  childrenOf: CatalogResourceIndex['childrenOf'],
): readonly UnsentField[] {
  const own = unsentFieldsOf(fixedFieldsOf(sending)).map((place) => {
    const [first] = place
    return { sending, fieldName: place.at(-1) ?? first, path: [...path, ...place.slice(0, -1)] }
  })
  const below = (childrenOf.get(sending) ?? []).flatMap((child) =>
    child.holder?.sharesRow === true && slotVisibility(child) === 'shown'
      ? unsentBelow(child, [...path, ...child.holder.slotNames], childrenOf)
      : [],
  )
  return [...own, ...below]
}

/** Told at the property by which the row decides. */
export const unsentChildFields = (
  children: readonly RowDecidedChild[],
  { level: { model, fields }, evaluation }: KnownFields,
  { properties }: RowReading,
): readonly CatalogFinding[] =>
  children.flatMap(({ slotNames, unsent }) => {
    const [property] = slotNames
      .flatMap((name) => requirementReadsRow(model, name))
      .flatMap((read) => propertiesFilling(fields.get(read), properties))
    if (property === undefined || AncestorSlotVisibility.child(evaluation, slotNames) !== 'shown') return []
    return unsent.map(({ sending, fieldName, path }) => ({
      property,
      neededBy: sending.package.packageId,
      demand: { kind: 'catalogRequiredUnbound', fieldName, path, resource: refOf(sending) },
    }))
  })
