/*
 * Finds the number fields that a resource fills with the id of its row, and checks a row's id
 * against them. `idFieldsOf` needs no row and looks at the model's bindings first and the requests
 * of actions second, an order that the findings keep. `idsWithoutNumber` then tries the id of one
 * row on each field found.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { type IdNumberField, numberOfId } from '#core/rows/binding-analysis/id-numbers.ts'
import { idNumberFieldOf } from '#core/transforms/binding-checks/schema/id-number-fields.ts'
import type { ResourceFieldSources } from '#core/transforms/resource-facts/field-sources/resource-field-sources.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { type PackageId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { CatalogFinding, SentRow } from './catalog-findings.ts'

/** A field of whole numbers that takes the id of each row that the resource sends. */
export type IdField = {
  readonly field: IdNumberField
  /** The field of the resource's row in which it stands; absent for the program of the whole resource. */
  readonly fieldName?: KvxPropertyName
}

export function idFieldsOf(
  resource: MasterDataResource,
  sources: ResourceFieldSources,
  catalog: Catalog,
): readonly IdField[] {
  const readsId = (source: BindingSource): boolean => sources.directSource(source).kind === 'rowId'
  const fieldsIn = (bindings: ValueBindingCollection, holder: IdNumberField['holder']): readonly IdNumberField[] =>
    bindings.preferredBindings.toArray().flatMap((binding) => {
      // Only a binding that takes the id directly counts. The `|| []` drops both other bindings
      // and fields for which no number field is found.
      const isOfRow = binding.kind === 'domainProperty' && readsId(binding.source)
      return (isOfRow && idNumberFieldOf(binding, holder, catalog)) || []
    })
  const ofModel = fieldsIn(resource.declaredBindings, resource.location).map((field) => ({
    field,
    fieldName: KvxPropertyName.trusted(BindingParameterPath.topLevelName(field.fieldPath)),
  }))
  const ofRequests = MasterDataResource.programScopes(resource).flatMap(({ scope, program }) => {
    // Only concrete programs have request bindings of their own to look through.
    if (program?.kind !== 'concrete') return []
    const { actionName, requestBindings } = program
    // A program in an action property goes by that property's name, so it can be skipped when the
    // property is hidden. For other scopes the name is left out, and the field is then checked
    // whatever is hidden.
    return fieldsIn(requestBindings, { actionName }).map((field) => ({
      field,
      ...(scope.kind === 'actionProperty' && { fieldName: scope.propertyName }),
    }))
  })
  return [...ofModel, ...ofRequests]
}

/** The fields that get no number from the id of the row. */
export function idsWithoutNumber(
  fields: readonly IdField[],
  { id }: SentRow,
  properties: EffectiveProperties,
  neededBy: PackageId,
): readonly CatalogFinding[] {
  const property = properties.byId.get(RESERVED_ID)
  // An element of a list may have no id, and then there is nothing to turn into a number.
  if (id === undefined || property === undefined) return []
  // The same id can suit one field and fail another, because the type of the field decides. One
  // row may thus give several findings, each on the id property.
  return fields.flatMap(({ field }) =>
    numberOfId(id, field.type) === undefined ? [{ property, neededBy, demand: { kind: 'idNotNumber', ...field } }] : [],
  )
}
