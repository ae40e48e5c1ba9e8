import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { resolveKeyProjectionFieldEligibility } from '#core/transforms/saving/user-data/keys.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import type { PlayerRows } from './player-rows.ts'

/** The properties into which a key of a player's record can be written back. */
export function keyProjectionTargets(
  fieldName: KvxPropertyName,
  { model, catalog, rows }: { readonly model: ModelCatalog; readonly catalog: Catalog; readonly rows: PlayerRows },
): readonly DomainTypeProperty[] {
  const eligibility = resolveKeyProjectionFieldEligibility(model, fieldName, catalog)
  // Only rows of a type of this package take keys.
  if (eligibility?.kind !== 'eligible' || rows.mountPath.kind !== 'local') return []
  const { primitiveType: from } = eligibility
  return rows.properties.filter(
    ({ type }) => type.kind === 'primitive' && PrimitiveType.isWideningCompatible({ from, to: type.primitiveType }),
  )
}
