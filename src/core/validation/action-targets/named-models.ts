import { modelNamedByKey } from '#core/catalog/actions/action-resources.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { getModelFormSchema } from '#core/catalog/schema/form-schema.ts'
import type { CatalogSchemaSlot, CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { buildZuqFromKeys, defaultZuqKeyValues } from '#core/catalog/values/zuq-keys.ts'
import { NAME_FIELD } from '#core/deploy/master-data/namespaces/namespace-properties.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { FilledField } from '#core/rows/binding-analysis/choices/property-choices.ts'
import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import type { KvxActionName, KvxServiceName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { ZuqFormat } from '#core/values/names/zuq-format.ts'
import { BindingParameterPath, PropertyPath, type ValuePath } from '#core/values/paths/property-path.ts'
import { keyListedIn } from './amounts.ts'
import { keyText } from './entries.ts'
import { targetModelOf } from './named-targets.ts'

/** A model of the service, or the request of an action. */
type FieldHolder =
  { readonly service: KvxServiceName } | { readonly actionName: KvxActionName | UnverifiedKvxActionName }

/**
 * The model of which a field names an entry. In requests the catalog also declares plain texts that do so; they are
 * called like the key that they hold.
 */
export function namedModelAt(
  { path, type }: Pick<FilledField, 'path' | 'type'>,
  holder: FieldHolder,
  catalog: Catalog,
): KvxResourceLocation | undefined {
  const entry = 'actionName' in holder ? catalog.getTransactionActionEntry(holder.actionName) : undefined
  const service = 'service' in holder ? holder.service : entry?.service.serviceName
  if (service === undefined) return undefined
  if (type.kind === 'keyRef') return { service, modelName: type.targetModel }
  const isText = type.kind === 'primitive' && type.primitiveType === 'string'
  const name = PropertyPath.fromBindingParameterPath(path).segments.at(-1)?.name
  if (entry === undefined || !isText || name === undefined) return undefined
  const keyName = keyListedIn(entry.action.action, name) ?? name
  const modelName = modelNamedByKey(catalog, targetModelOf(entry), keyName)
  return modelName && { service, modelName }
}

/** A field of a row that names an entry of another model. */
type NamedEntry = {
  readonly path: ValuePath
  readonly model: KvxResourceLocation
  /** The name of the entry, or all keys that lead to it. */
  readonly name: string | ReadonlyMap<string, string>
}

type NamingField = {
  readonly names: readonly string[]
  readonly model: KvxResourceLocation
  /** Of the resource names that the field holds. */
  readonly format?: ZuqFormat
}

const namingFields = new WeakMap<Catalog, WeakMap<ModelCatalog, readonly NamingField[]>>()

/** The entries that a row names outside of its actions. What stands in it as a row of its own is left out. */
export function entriesNamedBy(json: StaticObject, model: ModelCatalog, catalog: Catalog): readonly NamedEntry[] {
  const fields = cachedComputeWeakPair(namingFields, catalog, model, () => namingFieldsOf(model, catalog))
  return fields.flatMap((field) =>
    textsAt(json, field.names).flatMap(({ path, text }) => {
      const { model: named, format } = field
      const name = format === undefined ? text : keysOfOwnName(text, format)
      return name === undefined ? [] : [{ path, model: named, name }]
    }),
  )
}

/** Nothing for a name that leads to the backend of others, or follows no format. */
function keysOfOwnName(text: string, format: ZuqFormat): ReadonlyMap<string, string> | undefined {
  const keys = defaultZuqKeyValues(format, text)
  return keys.size > 0 && buildZuqFromKeys(format, keys) === text ? keys : undefined
}

function namingFieldsOf({ location }: ModelCatalog, catalog: Catalog): readonly NamingField[] {
  const { service } = location
  const schema = getModelFormSchema({ ...location, catalog })
  // What an entry itself is called names no other one.
  const ofOthers = schema.kind === 'failure' ? [] : schema.value.filter(({ name }) => name !== NAME_FIELD)
  return inFields(ofOthers, [])

  function inFields(slots: readonly CatalogSchemaSlot[], outer: readonly string[]): readonly NamingField[] {
    return slots.flatMap(({ name, type }) => inType(type, [...outer, name]))
  }

  function inType(type: CatalogSchemaType, names: readonly string[]): readonly NamingField[] {
    if (type.kind === 'array') return inType(type.elementType, names)
    if (type.kind === 'innerModel') {
      return type.isChildResource || type.service !== service ? [] : inFields(type.properties, names)
    }
    if (type.kind === 'zuqRef') {
      const { service: named, model: modelName, zuqFormat: format } = type
      // Namespaces that only run scripts, queues or logs may be made by hand.
      const isEntry =
        catalog.getService(named)?.isAvailableAsMasterData(modelName) === true &&
        !catalog.isRootModel({ service: named, modelName })
      return isEntry && format !== undefined ? [{ names, model: { service: named, modelName }, format }] : []
    }
    const model = namedModelAt({ path: BindingParameterPath.trusted(names.join('.')), type }, { service }, catalog)
    return model === undefined ? [] : [{ names, model }]
  }
}

type FoundText = { readonly path: ValuePath; readonly text: string }

function textsAt(value: StaticValue | undefined, names: readonly string[], path: ValuePath = []): readonly FoundText[] {
  if (isStaticList(value)) return value.flatMap((element, index) => textsAt(element, names, [...path, index]))
  const [name, ...inner] = names
  if (name !== undefined) return isStaticObject(value) ? textsAt(value[name], inner, [...path, name]) : []
  const text = keyText(value)
  return text ? [{ path, text }] : []
}
