import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { type BrandedText, brandText } from '#core/values/names/branded-text.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'

/** Names the parameter that fills one key of a field's resource name, as in `eventId.{eventName}`. */
export type ZuqKeyPath = BrandedText<'ZuqKeyPath'>

const KEY_PATH = /^([A-Za-z0-9]+)\.\{([A-Za-z0-9]+)\}$/

export const ZuqKeyPath = {
  /** Nothing when the names can form no parameter path. */
  fromParts: (fieldName: string, keyName: string): ZuqKeyPath | undefined =>
    ZuqKeyPath.parse(`${fieldName}.{${keyName}}`),

  /** Nothing for any other parameter, also for a key inside a nested field. */
  parse: (parameterPath: string): ZuqKeyPath | undefined =>
    KEY_PATH.test(parameterPath) && BindingParameterPath.create(parameterPath).kind === 'success'
      ? brandText(parameterPath)
      : undefined,

  parts(path: ZuqKeyPath): { readonly topLevelName: KvxPropertyName; readonly keyName: string } {
    const [, fieldName = '', keyName = ''] = KEY_PATH.exec(path) ?? []
    return { topLevelName: KvxPropertyName.trusted(fieldName), keyName }
  },

  toBindingParameterPath: (path: ZuqKeyPath): BindingParameterPath => BindingParameterPath.trusted(path),
}

export type AutoResolvableZuqKey = {
  /** The key of the format, and of the parent that supplies its value. */
  readonly keyName: string
  /** The field whose resource name has the key. */
  readonly propertyName: KvxPropertyName
}

const keysByModel = new WeakMap<ModelCatalog, ReadonlyMap<ZuqKeyPath, AutoResolvableZuqKey>>()

/**
 * The keys that need no value of their own: a field that names a resource of the model's own service means the
 * namespace and the parents in which the model itself lies.
 */
export const autoResolvableZuqKeysFor = (model: ModelCatalog): ReadonlyMap<ZuqKeyPath, AutoResolvableZuqKey> =>
  cachedCompute(keysByModel, model, () => {
    const parentKeys = new Set<string>(model.parentKeys.map(({ externalName }) => externalName))
    const keys = new Map<ZuqKeyPath, AutoResolvableZuqKey>()
    for (const [propertyName, { parsedType, zuqFormat }] of model.properties) {
      const { terminal, depth } = parsedType
      if (depth > 0 || terminal.kind !== 'zuqRef' || terminal.service !== model.serviceName) continue
      for (const { name: keyName } of zuqFormat?.userKeys ?? []) {
        const path = parentKeys.has(keyName) ? ZuqKeyPath.fromParts(propertyName, keyName) : undefined
        if (path !== undefined) keys.set(path, { keyName, propertyName })
      }
    }
    return keys
  })
