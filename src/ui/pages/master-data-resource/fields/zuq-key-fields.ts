import type { Catalog } from '#core/catalog/catalog.ts'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import type { ZuqRefSchemaType } from '#core/catalog/schema/schema-type.ts'
import { zuqKeyTexts } from '#core/catalog/values/zuq-key-texts.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'

const fieldsOfType = new WeakMap<ZuqRefSchemaType, readonly FormField[]>()

/** The keys of a resource name as fields of a form. The last one is the name of an entry of the named model. */
export const zuqKeyFields = (type: ZuqRefSchemaType, catalog: Catalog): readonly FormField[] =>
  cachedCompute(fieldsOfType, type, () => {
    const texts = zuqKeyTexts(type, catalog)
    return (type.zuqFormat?.userKeys ?? []).map(({ name }, index, keys) => ({
      name: KvxPropertyName.trusted(name),
      type:
        index === keys.length - 1
          ? { kind: 'keyRef', targetModel: type.model, targetKeyType: 'string' }
          : { kind: 'primitive', primitiveType: 'string' },
      requirement: Requirement.always(),
      isCurrentUser: false,
      description: texts.get(name) ?? { en: '', ja: '', ko: '' },
    }))
  })
