import type { CatalogText } from '#core/catalog/values/catalog-text.ts'
import type { CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import type { Requirement } from '#core/values/conditions/requirement.ts'
import type { RequirementCondition } from '#core/values/conditions/requirement-condition.ts'
import { type KvxModelName, KvxPropertyName, type KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { ZuqFormat } from '#core/values/names/zuq-format.ts'
import { recordClass } from '#core/values/record-class.ts'
import { Result } from '#core/values/result.ts'
import { type ModelKey, ModelKeyChain } from './model-key-chain.ts'
import { isTransactionServiceName } from './transaction-models.ts'

/** Value that a field takes when none is given. */
export type CatalogDefaultValue = string | number | boolean

export type ModelProperty = CatalogTypedField & {
  readonly requirement: Requirement
  readonly description: CatalogText
  readonly zuqFormat?: ZuqFormat
  readonly defaultValue?: CatalogDefaultValue
  /** The property holds the signed-in player. */
  readonly isCurrentUser: boolean
}

/** The master data model by which the entries of a model are defined. */
export type MasterLink =
  { readonly kind: 'none' } | { readonly kind: 'optional' | 'required'; readonly modelName: KvxModelName }

/** Master data is defined by the game team, user data is held for each player; the rest is run-time data and values. */
type ModelDataKind = 'masterData' | 'userData' | 'other'

/** A property that holds values of another model. */
export type ModelRef = {
  readonly propertyName: KvxPropertyName
  readonly targetService: KvxServiceName
  readonly targetModel: KvxModelName
  /** When the property applies; absent when it always does. */
  readonly condition?: RequirementCondition
}

type ZuqRefFieldRefusal =
  | { readonly reason: 'notTopLevelField' }
  | { readonly reason: 'notZuqField'; readonly catalogType: string }
  | { readonly reason: 'zuqFormatMismatch'; readonly catalogZuqFormat?: string }

type ModelRecord = {
  readonly serviceName: KvxServiceName
  readonly name: KvxModelName
  readonly description: CatalogText
  /** "User" stands for the player and names no model; other names may name none either. */
  readonly parent?: KvxModelName
  readonly listable: boolean
  readonly parentKeys: readonly ModelKey[]
  readonly keys: readonly ModelKey[]
  readonly properties: ReadonlyMap<KvxPropertyName, ModelProperty>
  readonly masterLink: MasterLink
  readonly dataKind: ModelDataKind
}

type NamedModelProperty = ModelProperty & { readonly name: KvxPropertyName }

/** One backend model of a service. */
export class ModelCatalog extends recordClass<ModelRecord>() {
  #keyChain?: ModelKeyChain
  #namedProperties?: readonly NamedModelProperty[]

  get keyChain(): ModelKeyChain {
    this.#keyChain ??= new ModelKeyChain(this)
    return this.#keyChain
  }

  /** As resources name it. */
  get location(): { readonly service: KvxServiceName; readonly modelName: KvxModelName } {
    return { service: this.serviceName, modelName: this.name }
  }

  get masterModelName(): KvxModelName | undefined {
    return this.masterLink.kind === 'none' ? undefined : this.masterLink.modelName
  }

  /** Models of the transaction service are values inside other models, never resources of their own. */
  get isTransactionValueModel(): boolean {
    return isTransactionServiceName(this.serviceName)
  }

  getProperty(name: string): ModelProperty | undefined {
    const properties: ReadonlyMap<string, ModelProperty> = this.properties
    return properties.get(name)
  }

  hasProperty(name: string): boolean {
    return this.getProperty(name) !== undefined
  }

  getPropertyNames(): KvxPropertyName[] {
    return [...this.properties.keys()]
  }

  getPropertyEntries(): [KvxPropertyName, ModelProperty][] {
    return [...this.properties]
  }

  /** One list for each model, so that what follows from its conditions can be remembered. */
  get namedProperties(): readonly NamedModelProperty[] {
    this.#namedProperties ??= Array.from(this.properties, ([name, property]) => ({ name, ...property }))
    return this.#namedProperties
  }

  getModelRef(propertyName: string): { readonly ref: ModelRef; readonly arrayDepth: number } | undefined {
    const property = this.getProperty(propertyName)
    if (property?.parsedType.terminal.kind !== 'model') return undefined
    const { terminal, depth } = property.parsedType
    const { requirement } = property
    return {
      ref: {
        propertyName: KvxPropertyName.trusted(propertyName),
        targetService: terminal.service,
        targetModel: terminal.model,
        condition: requirement.kind === 'conditional' ? requirement.condition : undefined,
      },
      arrayDepth: depth,
    }
  }

  /** The properties that hold one value of a model, or those that hold lists of them. */
  getModelRefs(selector: 'singular' | 'array'): ModelRef[] {
    const refs: ModelRef[] = []
    for (const name of this.properties.keys()) {
      const found = this.getModelRef(name)
      if (found && found.arrayDepth > 0 === (selector === 'array')) refs.push(found.ref)
    }
    return refs
  }

  /** Checks the format text that a binding declares for a resource name. */
  resolveZuqRefField(propertyName: string, zuqFormat: string): Result<ModelProperty, ZuqRefFieldRefusal> {
    const property = this.getProperty(propertyName)
    if (property === undefined) return Result.failure({ reason: 'notTopLevelField' })
    const { parsedType } = property
    if (parsedType.depth > 0 || parsedType.terminal.kind !== 'zuqRef') {
      return Result.failure({ reason: 'notZuqField', catalogType: parsedType.typeString })
    }
    const catalogZuqFormat = property.zuqFormat?.format
    if (catalogZuqFormat !== zuqFormat) return Result.failure({ reason: 'zuqFormatMismatch', catalogZuqFormat })
    return Result.success(property)
  }
}
