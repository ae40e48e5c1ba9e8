import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import { type CapturedKeyValue, capturedKeyValue } from '#core/rows/binding-analysis/resource-key-bindings.ts'
import type { ResourceFieldSources } from './resource-field-sources.ts'

/** The keys that the bindings of a resource fix for all its rows. */
export type AuthoredResourceKeys =
  | { readonly kind: 'unavailable'; readonly reason: 'modelMissing' }
  | {
      readonly kind: 'available'
      /** In the order of the model. */
      readonly keys: readonly (ModelKey & { readonly value: CapturedKeyValue })[]
    }

export function authoredResourceKeys(sources: ResourceFieldSources | undefined): AuthoredResourceKeys {
  if (sources === undefined) return { kind: 'unavailable', reason: 'modelMissing' }
  const keys = sources.model.keys.map((key) => {
    const source = sources.fields.get(key.fieldName)
    return { ...key, value: capturedKeyValue(source?.kind === 'static' ? source.value : undefined) }
  })
  return { kind: 'available', keys }
}
