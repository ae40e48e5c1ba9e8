/*
 * Finds the lists of numbers for which the catalog sets bounds, and tells which numbers of a row
 * lie outside them. The bounds are gathered once per catalog from its master data formats, then
 * matched with the fields that a resource fills from cells, and only the last step needs a row. A
 * finding carries the index in the list, so that the single number can be pointed at.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { MasterDataElement } from '#core/catalog/models/master-data-format.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { collectNumericRangeViolations } from '#core/catalog/values/catalog-value-issues.ts'
import type { NumericBoundary } from '#core/catalog/values/numeric-boundary.ts'
import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import type { ResourceFields } from '#core/transforms/resource-facts/field-sources/field-source.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { CatalogFinding, SentRow } from './catalog-findings.ts'

type NumericRange = { readonly minimum?: NumericBoundary; readonly maximum?: NumericBoundary }

/** A property whose numbers the backend takes only within bounds. */
export type BoundedProperty = NumericRange & {
  readonly propertyId: PropertyId
  /** The field of the resource's row that holds the numbers, or the object with them. */
  readonly fieldName: KvxPropertyName
}

type RangesOfModels = ReadonlyMap<ModelCatalog, ReadonlyMap<string, NumericRange>>

const rangesOfCatalog = new WeakMap<Catalog, RangesOfModels>()

/** The lists of numbers with bounds, by the model that holds them. */
const rangesOf = (catalog: Catalog): RangesOfModels =>
  cachedCompute(rangesOfCatalog, catalog, () => {
    const ranges = new Map<ModelCatalog, Map<string, NumericRange>>()
    // The bounds stand on the children but are kept under the model of the element that holds
    // them. Should a model occur twice with the same key, the later range replaces the earlier.
    const add = ({ modelRef, children = [] }: MasterDataElement): void => {
      const model = modelRef && catalog.getModel(modelRef.service, modelRef.model)
      for (const { jsonKey, minimumValue: minimum, maximumValue: maximum } of children) {
        // Skips a child without bounds, or one whose parent has no known model; the descent below
        // goes on regardless, as deeper elements may have both.
        if (model === undefined || (minimum === undefined && maximum === undefined)) continue
        const range = { ...(minimum !== undefined && { minimum }), ...(maximum !== undefined && { maximum }) }
        entryOf(ranges, model, () => new Map<string, NumericRange>()).set(jsonKey, range)
      }
      children.forEach(add)
    }
    for (const { masterData } of catalog) masterData?.elements.forEach(add)
    return ranges
  })

export function boundedPropertiesOf(
  { model, fields }: { readonly model: ModelCatalog; readonly fields: ResourceFields },
  catalog: Catalog,
): readonly BoundedProperty[] {
  // May be undefined for this model, yet the fields must still be walked, because an object among
  // them has a model of its own.
  const ranges = rangesOf(catalog).get(model)
  return Array.from(fields).flatMap(([fieldName, source]): readonly BoundedProperty[] => {
    if (source.kind === 'object') {
      // The inner field name gives way to the outer one: numbers in `rankThreshold.values` are
      // filed under `rankThreshold`, the name by which the caller asks whether the field is
      // hidden.
      return boundedPropertiesOf(source, catalog).map((inner) => ({ ...inner, fieldName }))
    }
    // Only cells written by hand are bounded here; a value that a transform fills in is not read
    // from the row.
    const range = source.kind === 'rowProperty' && source.cell === 'authored' ? ranges?.get(fieldName) : undefined
    // The second condition adds no case, since a range exists only for a `rowProperty`; it lets
    // the type checker narrow `source`.
    return range === undefined || source.kind !== 'rowProperty'
      ? []
      : [{ propertyId: source.propertyId, fieldName, ...range }]
  })
}

/** The numbers of a row that lie outside. */
export const numbersOutOfRange = (
  bounded: readonly BoundedProperty[],
  row: SentRow,
  properties: EffectiveProperties,
  neededBy: PackageId,
): readonly CatalogFinding[] =>
  bounded.flatMap(({ propertyId, ...range }) => {
    // The ranges come from the resource and the properties from the reader, so a property may be
    // absent, and it is then passed over.
    const property = properties.byId.get(propertyId)
    if (property === undefined) return []
    const sent = PropertyValueRead.effectiveValue(row, propertyId, properties)
    // Each number outside gives its own finding: 200 at index 2 against a maximum of 100 becomes
    // bound `maximum`, limit 100, value 200.
    return collectNumericRangeViolations(sent, range).map((found) => {
      const { index, value } = found
      const bound =
        found.kind === 'belowMinimum'
          ? ({ bound: 'minimum', limit: found.minimum } as const)
          : ({ bound: 'maximum', limit: found.maximum } as const)
      return { property, index, neededBy, demand: { kind: 'valueOutOfRange', ...bound, value } }
    })
  })
