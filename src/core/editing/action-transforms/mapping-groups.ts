import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'

/** A mapping with its position in the list of its output. */
export type MappingEntry = { readonly mapping: OutputParameterMapping; readonly index: number }

/** All that fills one field of a request. */
type MappingGroup<Slot extends CatalogSchemaSlot = CatalogSchemaSlot> = {
  readonly topLevel: KvxPropertyName
  /** Absent when the request has no such field. */
  readonly schemaParam?: Slot
  readonly entries: readonly MappingEntry[]
}

/** In the order of the request; lists have a group also while nothing fills them, and unknown fields stand last. */
export function groupOutputMappingsByTopLevel<Slot extends CatalogSchemaSlot>(
  mappings: readonly OutputParameterMapping[],
  schema: readonly Slot[],
): readonly MappingGroup<Slot>[] {
  const entries = new Map<KvxPropertyName, MappingEntry[]>()
  for (const [index, mapping] of mappings.entries()) {
    entryOf(entries, BindingParameterPath.topLevelName(mapping.parameterName), (): MappingEntry[] => []).push({
      mapping,
      index,
    })
  }
  const known = schema.flatMap((schemaParam): readonly MappingGroup<Slot>[] => {
    const group = entries.get(schemaParam.name)
    if (group === undefined && schemaParam.type.kind !== 'array') return []
    entries.delete(schemaParam.name)
    return [{ topLevel: schemaParam.name, schemaParam, entries: group ?? [] }]
  })
  return [...known, ...Array.from(entries, ([topLevel, group]) => ({ topLevel, entries: group }))]
}
