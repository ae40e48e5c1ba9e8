import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { classifyCompositeKeyScalarValue } from '#core/model/domain-types/identity/composite-key-members.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PropertyName } from '#core/values/names/names.ts'

/** As the game reads it: a number stays a number. */
export type MetadataMemberValue = string | number | boolean

export type MetadataMember = { readonly name: PropertyName; readonly value: MetadataMemberValue }

/** Models whose records carry the text in their inner models, by service and name. */
const DISPLAY_ITEM_CARRIERS: ReadonlyMap<string, readonly KvxPropertyName[]> = new Map([
  ['showcase/DisplayItem', ['salesItem', 'salesItemGroup'].map(KvxPropertyName.trusted)],
])

const PRESENT_KEY = 'present'
const VALUE_KEY = 'value'

/**
 * The text in a record of the master data from which the game learns the key of the record's row. Its writer and the
 * generated reader agree on these names.
 */
export const CompositeKeyMetadata = {
  fieldName: KvxPropertyName.trusted('metadata'),
  presentKey: PRESENT_KEY,
  valueKey: VALUE_KEY,

  /** The fields whose models carry the text in place of the model itself. */
  displayItemCarrierProperties: ({
    serviceName,
    name,
  }: Pick<ModelCatalog, 'serviceName' | 'name'>): readonly KvxPropertyName[] | undefined =>
    DISPLAY_ITEM_CARRIERS.get(`${serviceName}/${name}`),

  /** Whether the game can learn the key from the text; given the members of the key, or what is generated for them. */
  isRestoreShape: (members: readonly unknown[] | undefined): boolean => members !== undefined && members.length > 0,

  /** Nothing for a value that no id could hold. */
  normalizeMemberValue(stored: StaticValue | undefined): MetadataMemberValue | undefined {
    const value = classifyCompositeKeyScalarValue(stored)
    return value.kind === 'scalar' ? value.native : undefined
  },

  /** The members come in the order of the id. */
  format: (members: readonly MetadataMember[]): string =>
    `{${members.map(({ name, value }) => `"${name}":{"${PRESENT_KEY}":true,"${VALUE_KEY}":${JSON.stringify(value)}}`).join(',')}}`,
}
