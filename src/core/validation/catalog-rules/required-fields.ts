import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import {
  AncestorSlotVisibility,
  CatalogRowEvaluation,
  requirementReadsRow,
} from '#core/catalog/schema/row-evaluation.ts'
import type { DomainTypeProperty, EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import type { FieldSource, ResourceFields } from '#core/transforms/resource-facts/field-sources/field-source.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import { createMutableStructuredValue, setOwnValue } from '#core/values/json/structured-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { type CatalogDemand, type CatalogFinding, isMissingAnyway, type SentRow } from './catalog-findings.ts'
import type { SendingResource } from './sending-resources.ts'

/** The fields of a resource's rows, or of an object in them. */
type Level = { readonly model: ModelCatalog; readonly fields: ResourceFields }

/** What is known of the fields, for one row or for all at once. */
export type KnownFields = {
  readonly level: Level
  readonly evaluation: CatalogRowEvaluation
  /** Those without a value, which the backend asks for. */
  readonly missing: readonly KvxPropertyName[]
  readonly objects: ReadonlyMap<KvxPropertyName, KnownFields>
  readonly isEmpty: boolean
  /** Rows for which no action is made are not sent. */
  readonly hasAction: boolean
}

export type RowReading = { readonly row: SentRow; readonly properties: EffectiveProperties }

/** Without a row only that is known which is the same for all. */
export function knownFieldsOf(level: Level, reading?: RowReading): KnownFields {
  const values = createMutableStructuredValue()
  const unknown = new Set<string>()
  const objects = new Map<KvxPropertyName, KnownFields>()
  for (const [name, source] of level.fields) {
    if (source.kind === 'object') {
      const object = knownFieldsOf(source, reading)
      objects.set(name, object)
      if (object.isEmpty) continue
      if (reading === undefined) unknown.add(name)
      else setOwnValue(values, name, {})
      continue
    }
    const value = givenBy(source, reading)
    if (value === 'unknown') unknown.add(name)
    else if (value !== undefined) setOwnValue(values, name, value.value)
  }
  const evaluation = CatalogRowEvaluation.of(level.model, values, unknown)
  const isGiven = (name: KvxPropertyName) =>
    unknown.has(name) || (Object.hasOwn(values, name) && !StaticValue.isEmptyForRequiredCheck(values[name]))
  const required = evaluation.missingRequiredFields()
  // Rows without their key are refused, whatever the catalog says of the field.
  const keys = level.model.keys.flatMap(({ fieldName }) =>
    isGiven(fieldName) || required.includes(fieldName) ? [] : [fieldName],
  )
  return {
    level,
    evaluation,
    missing: [...required, ...keys],
    objects,
    isEmpty: unknown.size === 0 && Object.keys(values).length === 0,
    hasAction: unknown.has('action') || !CatalogRowEvaluation.isAbsentValue(values.action),
  }
}

/** Nothing where the field gets no value. */
function givenBy(
  source: Exclude<FieldSource, { readonly kind: 'object' }>,
  reading: RowReading | undefined,
): { readonly value: StaticValue } | 'unknown' | undefined {
  switch (source.kind) {
    case 'static':
      return source
    case 'noValue':
      return undefined
    case 'rowId':
      return reading?.row.id === undefined ? 'unknown' : { value: reading.row.id }
    case 'rowProperty': {
      if (source.cell === 'notAuthored') return undefined
      if (source.cell === 'filledByTransform' || reading === undefined) return 'unknown'
      const value = PropertyValueRead.effectiveValue(reading.row, source.propertyId, reading.properties)
      return value === undefined ? undefined : { value }
    }
    default:
      return 'unknown'
  }
}

const fieldsOfAllRows = new WeakMap<SendingResource, KnownFields>()

/** What is the same in all rows that the resource sends. */
export const fixedFieldsOf = (sending: SendingResource): KnownFields =>
  cachedCompute(fieldsOfAllRows, sending, (level) => knownFieldsOf(level))

/** The places of fields that the backend asks for and that no row of the resource fills. */
export const unsentFieldsOf = ({
  missing,
  objects,
}: KnownFields): readonly (readonly [KvxPropertyName, ...KvxPropertyName[]])[] => [
  ...missing.flatMap((name): [KvxPropertyName][] => (objects.has(name) ? [] : [[name]])),
  ...Array.from(objects).flatMap(([name, object]) =>
    unsentFieldsOf(object).map((path): [KvxPropertyName, ...KvxPropertyName[]] => [name, ...path]),
  ),
]

/** Whether the rows of the resource can be part of what is sent for a row, whatever that row holds. */
export function isSentWith(sending: SendingResource, reading: RowReading): boolean {
  const { holder } = sending
  if (holder === undefined) return true
  const { parent, slotNames, sharesRow } = holder
  const fixed = fixedFieldsOf(parent)
  const isFixed = AncestorSlotVisibility.child(fixed.evaluation, slotNames) !== 'open'
  const known = isFixed || !sharesRow ? fixed : knownFieldsOf(parent, reading)
  // Where rows of another type decide, only the build knows.
  if (AncestorSlotVisibility.child(known.evaluation, slotNames) !== 'shown') return false
  return sharesRow ? isSentWith(parent, reading) : true
}

/** Fields that the backend asks for and that stay empty for the row. What no row fills is told at the resource. */
export const emptyRequiredFields = (
  sending: SendingResource,
  known: KnownFields,
  reading: RowReading,
): readonly CatalogFinding[] => missingIn(known, fixedFieldsOf(sending), { sending, reading, path: [] })

type Place = {
  readonly sending: SendingResource
  readonly reading: RowReading
  readonly path: readonly KvxPropertyName[]
}

function missingIn(known: KnownFields, fixed: KnownFields, place: Place): readonly CatalogFinding[] {
  const { reading, path, sending } = place
  const { fields, model } = known.level
  const findingAt = (
    property: DomainTypeProperty,
    kind: 'catalogRequired' | 'catalogRequiredUnbound',
    fieldName: KvxPropertyName,
  ) => ({
    property,
    neededBy: sending.package.packageId,
    demand: demandFor(kind, fieldName, place),
  })
  const found = known.missing.flatMap((name): readonly CatalogFinding[] => {
    const filling = propertiesFilling(fields.get(name), reading.properties)
    const [first] = filling
    if (first !== undefined) {
      const isTold = filling.some((property) => isMissingAnyway(property, reading.row, reading.properties))
      return isTold ? [] : [findingAt(first, 'catalogRequired', name)]
    }
    if (fixed.missing.includes(name)) return []
    const [deciding] = requirementReadsRow(model, name).flatMap((read) =>
      propertiesFilling(fields.get(read), reading.properties),
    )
    return deciding === undefined ? [] : [findingAt(deciding, 'catalogRequiredUnbound', name)]
  })
  const inObjects = Array.from(known.objects).flatMap(([name, object]) => {
    const fixedObject = fixed.objects.get(name)
    const isSent = !object.isEmpty && known.evaluation.fieldVisibility(name) === 'shown'
    return isSent && fixedObject ? missingIn(object, fixedObject, { ...place, path: [...path, name] }) : []
  })
  return [...found, ...inObjects]
}

/** The properties of the row from which a field is made; in the order of the model. */
export function propertiesFilling(
  source: FieldSource | undefined,
  properties: EffectiveProperties,
): readonly DomainTypeProperty[] {
  if (source?.kind === 'object') {
    return Array.from(source.fields.values()).flatMap((member) => propertiesFilling(member, properties))
  }
  const property =
    source?.kind === 'rowProperty' && source.cell === 'authored' ? properties.byId.get(source.propertyId) : undefined
  return property === undefined ? [] : [property]
}

function demandFor(
  kind: 'catalogRequired' | 'catalogRequiredUnbound',
  fieldName: KvxPropertyName,
  { path, sending }: Pick<Place, 'path' | 'sending'>,
): CatalogDemand {
  const field = { fieldName, ...(path.length > 0 && { path }) }
  return kind === 'catalogRequired' ? { kind, ...field } : { kind, ...field, resource: refOf(sending) }
}

/** How a finding names the resource. */
export const refOf = ({ package: holder, model }: SendingResource) => ({
  package: holder,
  service: model.serviceName,
  modelName: model.name,
})
