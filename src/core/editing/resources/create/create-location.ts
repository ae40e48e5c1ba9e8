import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

/** Where a new master data resource is to stand. */
export type CreateLocation =
  | { readonly kind: 'root' }
  | { readonly kind: 'directChild'; readonly parentResourceId: MasterDataResourceId }
  | {
      readonly kind: 'arrayChild'
      readonly parentResourceId: MasterDataResourceId
      readonly arrayProperty: KvxPropertyName
    }
  | {
      readonly kind: 'intermediateArrayChild'
      readonly arrayProperty: KvxPropertyName
      /** Made along with it when it is missing. */
      readonly intermediate: KvxResourceLocation & {
        readonly parentResourceId: MasterDataResourceId
        readonly propertyName: KvxPropertyName
      }
    }
