/*
 * Turns the user keys of a resource name type into form fields, so that each part of the name can
 * be entered like a property. The result is cached for each type object.
 */
import { modelNamedByKey } from '#core/catalog/actions/action-resources.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import type { CatalogSchemaType, ZuqRefSchemaType } from '#core/catalog/schema/schema-type.ts'
import { zuqKeyTexts } from '#core/catalog/values/zuq-key-texts.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { type KvxModelName, KvxPropertyName } from '#core/values/names/catalog-names.ts'

/**
 * A key whose model is unknown is entered as plain text, the others as a reference to an entry of
 * that model.
 */
const keyType = (targetModel: KvxModelName | undefined): CatalogSchemaType =>
  targetModel === undefined
    ? { kind: 'primitive', primitiveType: 'string' }
    : { kind: 'keyRef', targetModel, targetKeyType: 'string' }

/**
 * Callers get the same field objects again for the same type object, and the weak map lets go of
 * them together with the type.
 */
const fieldsOfType = new WeakMap<ZuqRefSchemaType, readonly FormField[]>()

/** The keys of a resource name as fields of a form: names of what holds the named entry, then its own. */
export const zuqKeyFields = (type: ZuqRefSchemaType, catalog: Catalog): readonly FormField[] =>
  cachedCompute(fieldsOfType, type, () => {
    const texts = zuqKeyTexts(type, catalog)
    const location = { service: type.service, modelName: type.model }
    // The last key names the entry itself, the earlier ones what holds it: of two keys, index 1
    // takes type.model and index 0 is looked up by its name. A type without a format gives no
    // fields.
    return (type.zuqFormat?.userKeys ?? []).map(({ name }, index, keys) => ({
      name: KvxPropertyName.trusted(name),
      type: keyType(index === keys.length - 1 ? type.model : modelNamedByKey(catalog, location, name)),
      requirement: Requirement.always(),
      isCurrentUser: false,
      description: texts.get(name) ?? { en: '', ja: '', ko: '' },
    }))
  })
