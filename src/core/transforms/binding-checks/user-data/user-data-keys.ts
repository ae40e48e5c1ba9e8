/*
 * Finds out which key fields of a player's data have a known source, and which source that is. One
 * map is filled in steps: fields marked as the current user, then the keys that the linked master
 * fixes, then the resource's own bindings. A later step may replace an earlier entry within
 * limits, and a key without a known source gets no entry.
 */
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import type { RuntimeValueBinding, ValueBinding } from '#core/model/bindings/value-binding.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { Result } from '#core/values/result.ts'

export type UserDataSchema = {
  readonly model: ModelCatalog
  readonly properties: readonly CatalogSchemaSlot[]
}

/** Where a key of a player's data gets its value. */
export type UserDataKeyProperty =
  | { readonly kind: 'currentUser' }
  /** From the entry of master data to which the data belongs. */
  | { readonly kind: 'mounted'; readonly binding: RuntimeValueBinding }
  | { readonly kind: 'selfBound'; readonly binding: ValueBinding }

export type UserDataKeyProperties = ReadonlyMap<KvxPropertyName, UserDataKeyProperty>

const NO_KEYS: UserDataKeyProperties = new Map()

/** Bindings that fix a key by themselves. */
const SELF_BOUND_KEY_KINDS: ReadonlySet<ValueBinding['kind']> = new Set(['static', 'domainProperty', 'skip'])

/** By field name. */
export function resolveUserDataKeyProperties({
  schema,
  resource,
  mountedKeys,
}: {
  readonly schema: UserDataSchema
  readonly resource?: Pick<UserDataResource, 'linkedMasterResourceId' | 'declaredBindings'>
  /** What the linked master fixes; absent when it is not known. */
  readonly mountedKeys?: Result<ReadonlyMap<KvxPropertyName, RuntimeValueBinding>, unknown>
}): UserDataKeyProperties {
  const keys = new Map<KvxPropertyName, UserDataKeyProperty>(
    schema.properties.filter(({ isCurrentUser }) => isCurrentUser).map(({ name }) => [name, { kind: 'currentUser' }]),
  )
  const isLinked = resource?.linkedMasterResourceId !== undefined
  // For a linked resource without `mountedKeys` the work stops at the current user: the master
  // might overrule its own bindings, so `selfBound` could be false. A failed lookup still lets the
  // own bindings count.
  if (resource !== undefined && (!isLinked || mountedKeys !== undefined)) {
    if (isLinked && mountedKeys?.kind === 'success') {
      for (const [name, binding] of mountedKeys.value) keys.set(name, { kind: 'mounted', binding })
    }
    addAuthoredUserDataKeys(schema.model, resource.declaredBindings.preferredBindings, keys)
  }
  return keys.size === 0 ? NO_KEYS : keys
}

function addAuthoredUserDataKeys(
  model: ModelCatalog,
  bindings: Iterable<ValueBinding>,
  keys: Map<KvxPropertyName, UserDataKeyProperty>,
): void {
  const keyFields = new Set<string>(model.keyChain.fieldNames)
  for (const binding of bindings) {
    // Names outside the key chain are dropped here, so `trusted` below is given key names alone.
    if (!keyFields.has(binding.parameterName) || !SELF_BOUND_KEY_KINDS.has(binding.kind)) continue
    const name = KvxPropertyName.trusted(binding.parameterName)
    const known = keys.get(name)?.kind
    // A mounted key is not replaced. The current user gives way to a fixed value but not to
    // `skip`: `static u1` for `userId` becomes `selfBound`, while a skipped `userId` stays
    // `currentUser`.
    const isKept = known === 'mounted' || (known === 'currentUser' && binding.kind === 'skip')
    if (!isKept) keys.set(name, { kind: 'selfBound', binding })
  }
}
