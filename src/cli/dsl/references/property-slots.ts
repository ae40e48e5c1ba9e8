import type { BuildContext, TypeEntry } from '#cli/dsl/records/build-context.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { PROPERTY_ID_PREFIX, RESERVED_ID, RESERVED_PROPERTY_NAME } from '#core/values/names/identifiers.ts'

/** Ids by name. */
export type PropertyIds = ReadonlyMap<string, string>

/** The properties that a name can mean on a type or in the records of a list. */
export type PropertySlots = {
  readonly typeName: string
  readonly declared: PropertyIds
  readonly published: PropertyIds
}

export const NO_PROPERTIES: PropertyIds = new Map()

export const slotsOfEntry = (entry: TypeEntry): PropertySlots => ({
  typeName: entry.name,
  declared: entry.propertyIdByName,
  published: entry.publishedProperties,
})

export const sortedNames = (properties: ReadonlyMap<string, unknown>): readonly string[] =>
  [...properties.keys()].sort(compareIdentifierOrdinal)

/** The id of a property that is written by its name, or as the id itself; nothing when neither is known. */
export function findPropertyId({ declared, published }: PropertySlots, written: string): string | undefined {
  if (written === RESERVED_PROPERTY_NAME) return RESERVED_ID
  const known = declared.get(written) ?? published.get(written)
  if (known !== undefined) return known
  // Nearly every name could be an id as well, so that only what looks like one, or is one of this type, is taken as such.
  const isId = written.startsWith(PROPERTY_ID_PREFIX) || has(declared, written) || has(published, written)
  return isId ? written : undefined
}

const has = (properties: PropertyIds, id: string): boolean => [...properties.values()].includes(id)

/** `slot` says to people where the name stands. A name that is not known is told, and stands in for the id. */
export function resolvePropertySlot(
  context: Pick<BuildContext, 'errors'>,
  slots: PropertySlots,
  written: string,
  slot: string,
): string {
  const id = findPropertyId(slots, written)
  if (id !== undefined) return id
  context.errors.push({
    kind: 'unresolvedPropertySlot',
    typeName: slots.typeName,
    slot,
    written,
    declaredProperties: sortedNames(slots.declared),
    publishedProperties: sortedNames(slots.published),
  })
  return written
}
