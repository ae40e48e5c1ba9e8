import type { PropertyId } from '#core/values/names/identifiers.ts'

/** Properties from a type down to one inside its elements. */
export type PropertyIdPath = readonly PropertyId[]

export const PropertyIdPath = {
  /** Every path is a prefix of itself. */
  isPrefix: (prefix: PropertyIdPath, path: PropertyIdPath): boolean =>
    prefix.every((propertyId, index) => path[index] === propertyId),
}
