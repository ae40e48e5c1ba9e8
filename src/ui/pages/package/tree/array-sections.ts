import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import type { OfferedChildEntry } from '#core/catalog/models/child-resolution.ts'
import type { CreateLocation } from '#core/editing/resources/create/create-location.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

/** A list of a resource that holds other resources. */
type ArraySectionPlan = {
  readonly arrayProperty: KvxPropertyName
  /** The model that has the list, where an object stands between it and the resource. */
  readonly holder?: CatalogModelLocation | undefined
  readonly maxItems?: number | undefined
  /** Where a new element is to stand; absent when none can be added, or in more than one way. */
  readonly addLocation?: CreateLocation | undefined
}

type Sections = {
  readonly parentResourceId: MasterDataResourceId
  readonly entries: readonly OfferedChildEntry[]
  /** Lists that hold something, whether the catalog offers them or not. */
  readonly savedArrayProperties: readonly KvxPropertyName[]
}

/** In the order of the catalog; what it does not offer stands last. */
export function planArraySections({
  parentResourceId,
  entries,
  savedArrayProperties,
}: Sections): readonly ArraySectionPlan[] {
  const offered = Map.groupBy(entries, ({ sourceArrayProperty }) => sourceArrayProperty)
  return Array.from(new Set([...offered.keys(), ...savedArrayProperties]), (arrayProperty) => {
    const ways = offered.get(arrayProperty) ?? []
    const limits = ways.flatMap(({ maxItems }) => maxItems ?? [])
    const locations = new Map(
      ways.flatMap((way) => {
        const location = addLocationOf(way, parentResourceId)
        return location === undefined ? [] : [[JSON.stringify(location), location]]
      }),
    )
    const [addLocation] = locations.values()
    const [way] = ways
    return {
      arrayProperty,
      holder:
        way?.kind === 'conditionalIntermediate'
          ? { service: way.intermediateServiceName, modelName: way.intermediateModelName }
          : undefined,
      maxItems: limits.length === 0 ? undefined : Math.min(...limits),
      addLocation: locations.size === 1 ? addLocation : undefined,
    }
  })
}

function addLocationOf(way: OfferedChildEntry, parentResourceId: MasterDataResourceId): CreateLocation | undefined {
  const { sourceArrayProperty: arrayProperty } = way
  if (way.kind !== undefined && way.addDisabled) return undefined
  if (way.kind !== 'conditionalIntermediate') return { kind: 'arrayChild', parentResourceId, arrayProperty }
  return {
    kind: 'intermediateArrayChild',
    arrayProperty,
    intermediate: {
      parentResourceId,
      propertyName: way.intermediatePropertyName,
      service: way.intermediateServiceName,
      modelName: way.intermediateModelName,
    },
  }
}
