import type { CatalogDefaultValue } from '#core/catalog/models/model-catalog.ts'
import type { CatalogText } from '#core/catalog/values/catalog-text.ts'
import type { Requirement } from '#core/values/conditions/requirement.ts'
import type { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { ZuqFormat } from '#core/values/names/zuq-format.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import type { ActionPropertyKind } from '#core/values/types/property-type.ts'

/** Type of a catalog field with everything resolved that it names. */
export type CatalogSchemaType =
  | { readonly kind: 'primitive'; readonly primitiveType: PrimitiveType }
  | { readonly kind: 'enum'; readonly values: readonly CatalogEnumChoice[] }
  | { readonly kind: 'keyRef'; readonly targetModel: KvxModelName; readonly targetKeyType: PrimitiveType }
  | ZuqRefSchemaType
  | { readonly kind: ActionPropertyKind }
  | InnerModelSchemaType
  | { readonly kind: 'array'; readonly elementType: CatalogSchemaType }
  | ModelArraySchemaType

/** An allowed value of an enumeration. */
export type CatalogEnumChoice = { readonly value: string; readonly label: CatalogText }

export type ZuqRefSchemaType = {
  readonly kind: 'zuqRef'
  readonly service: KvxServiceName
  readonly model: KvxModelName
  readonly zuqFormat?: ZuqFormat
}

export type InnerModelSchemaType = {
  readonly kind: 'innerModel'
  readonly service: KvxServiceName
  readonly modelName: KvxModelName
  readonly properties: readonly CatalogSchemaSlot[]
  /** The model is master data, so its entries are resources below the holder's. */
  readonly isChildResource: boolean
}

/** One list of model entries in user data, whatever the array depth of the field. */
type ModelArraySchemaType = {
  readonly kind: 'modelArray'
  readonly elementService: KvxServiceName
  readonly elementModel: KvxModelName
  readonly elementProperties: readonly CatalogSchemaSlot[]
}

/** One resolved field of a model or of an action's request. */
export type CatalogSchemaSlot = {
  /** An action parameter's name is a property name too. */
  readonly name: KvxPropertyName
  readonly type: CatalogSchemaType
  readonly requirement: Requirement
  readonly defaultValue?: CatalogDefaultValue
  /** The field holds the signed-in player. */
  readonly isCurrentUser: boolean
}

/** A field names a model that the catalog lacks. */
export type CatalogSchemaError = {
  readonly kind: 'missingModel'
  readonly site: 'innerModel' | 'keyRefTarget' | 'modelArrayElement'
  readonly service: KvxServiceName
  readonly model: KvxModelName
}

export const CatalogSchemaType = {
  primitive: (primitiveType: PrimitiveType): CatalogSchemaType => ({ kind: 'primitive', primitiveType }),

  action: (kind: ActionPropertyKind): CatalogSchemaType => ({ kind }),

  /** What the client SDK takes for a single value: keys, choices and names of resources are texts there. */
  sdkScalarOf(type: CatalogSchemaType): PrimitiveType | undefined {
    switch (type.kind) {
      case 'primitive':
        return type.primitiveType
      case 'enum':
      case 'keyRef':
      case 'zuqRef':
        return 'string'
      default:
        return undefined
    }
  },
}

export const CatalogSchemaSlot = {
  withType: (slot: CatalogSchemaSlot, type: CatalogSchemaType): CatalogSchemaSlot => ({ ...slot, type }),
}

export const CatalogSchemaError = {
  missingModel: (
    site: CatalogSchemaError['site'],
    { service, model }: { readonly service: KvxServiceName; readonly model: KvxModelName },
  ): CatalogSchemaError => ({ kind: 'missingModel', site, service, model }),
}
