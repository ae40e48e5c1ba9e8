import { isDynamicCatalogKeyName } from '#core/catalog/catalog-queries.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'

/**
 * The keys that a player's record holds itself. The field of a parent's key belongs to the parent: a namespace has a
 * `name`, and the record may have another one. Nobody chooses the id of the signed-in player.
 */
export const keysInRecord = (model: ModelCatalog): readonly ModelKey[] =>
  model.keyChain.effectiveEntries.flatMap(({ key, source }) => {
    const { fieldName, externalName } = key
    const isHeld =
      model.getProperty(fieldName)?.isCurrentUser === false && (source === 'ownKey' || fieldName === externalName)
    return isHeld && !isDynamicCatalogKeyName(fieldName) ? [key] : []
  })
