import { CatalogTypeParser, type ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import { CatalogValue } from '#core/catalog/values/catalog-value.ts'
import { KvxActionParameterName, type KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'

export type ModelKey = {
  /** Name under which requests and resource names carry the key. */
  readonly externalName: KvxPropertyName
  /** Property of the key's model that holds its value. Some models keep the value of a key in no property. */
  readonly fieldName: KvxPropertyName
  readonly parsedType: ParsedCatalogType
}

export type ModelKeySource = 'parentKey' | 'ownKey'

type ModelKeyChainEntry = { readonly key: ModelKey; readonly source: ModelKeySource }

/** All keys that identify an entry of a model: those of its parents from the outside in, then its own. */
export class ModelKeyChain {
  /** A parent key that the model declares again as its own is left out. */
  readonly effectiveEntries: readonly ModelKeyChainEntry[]
  readonly fieldNames: readonly KvxPropertyName[]
  readonly orderedExternalNames: readonly KvxPropertyName[]
  private readonly sources: ReadonlyMap<KvxActionParameterName, ModelKeySource>

  constructor({ parentKeys, keys }: { readonly parentKeys: readonly ModelKey[]; readonly keys: readonly ModelKey[] }) {
    const ownNames = new Set(keys.map((key) => key.externalName))
    this.effectiveEntries = [
      ...parentKeys
        .filter((key) => !ownNames.has(key.externalName))
        .map((key): ModelKeyChainEntry => ({ key, source: 'parentKey' })),
      ...keys.map((key): ModelKeyChainEntry => ({ key, source: 'ownKey' })),
    ]
    this.fieldNames = this.effectiveEntries.map(({ key }) => key.fieldName)
    this.orderedExternalNames = this.effectiveEntries.map(({ key }) => key.externalName)
    this.sources = new Map(
      this.effectiveEntries.map(({ key, source }) => [
        KvxActionParameterName.fromKvxPropertyName(key.externalName),
        source,
      ]),
    )
  }

  /** Which kind of key an action parameter of that name fills. */
  sourceOfActionParameter(name: KvxActionParameterName): ModelKeySource | undefined {
    return this.sources.get(name)
  }

  /** Primitive type of a reference to the model by key: that of its last own key, which tells siblings apart. */
  getReferenceValueType(): PrimitiveType {
    const last = this.effectiveEntries.findLast(({ source }) => source === 'ownKey')
    return (last && CatalogTypeParser.scalarOrRefPrimitive(last.key.parsedType)) ?? CatalogValue.referencePrimitive
  }
}
