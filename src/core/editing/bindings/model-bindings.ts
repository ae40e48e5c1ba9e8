import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { emptyObjectStarts, openFields } from '#core/editing/resources/create/start-bindings.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { withoutRefusedNulls } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import type { Result } from '#core/values/result.ts'

type Bindings = readonly RuntimeValueBinding[]

/** The resource with other values in the fields of its model; the same one when they cannot be changed so. */
export function withModelBindings(
  resource: MasterDataResource,
  fields: readonly CatalogSchemaSlot[],
  change: (bindings: Bindings) => Result<Bindings, unknown>,
): MasterDataResource {
  const present = resource.declaredBindings.toArray()
  const changed = change(present)
  if (changed.kind === 'failure') return resource
  const bindings = withoutRefusedNulls(fields, changed.value)
  // An object that has lost all it held is still there.
  const wereOpen = new Set(openFields(fields, present).map(({ name }) => name))
  const emptied = openFields(fields, bindings).filter(({ name }) => !wereOpen.has(name))
  return {
    ...resource,
    declaredBindings: ValueBindingCollection.of([...bindings, ...emptied.flatMap(emptyObjectStarts)]),
  }
}
