/*
 * Finds the master data that user data without a named master belongs to, using only masters of
 * the same service. Models further up are tried in the order that the catalog gives, and shared
 * keys are tried when none of them has a master. Two masters on the same step make the result
 * ambiguous instead of letting the first one win.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'

/** The master data in whose rows the lists of user data are projected. */
type AncestorMasterSelection =
  { readonly kind: 'missing' | 'ambiguous' } | { readonly kind: 'selected'; readonly master: MasterDataResource }

/** The master above the model of user data that names none: on a model further up, or one whose keys it shares. */
export function resolveAncestorMaster(
  userModel: ModelCatalog,
  { masterDataResources }: Pick<PackageStructure, 'masterDataResources'>,
  catalog: Catalog,
): AncestorMasterSelection {
  const candidates = masterDataResources.toArray().filter(({ location }) => location.service === userModel.serviceName)
  const { ancestors, missingParent } = catalog.getModelAncestry(userModel)
  const names = ancestors.map(({ name }) => name)
  // The missing parent is known by name only and is tried last.
  for (const name of missingParent === undefined ? names : [...names, missingParent]) {
    const selection = selectOne(candidates.filter(({ location }) => location.modelName === name))
    // An ambiguous step ends the search too; a single master further along does not settle it.
    if (selection.kind !== 'missing') return selection
  }
  const parentKeyNames = new Set(userModel.parentKeys.map(({ externalName }) => externalName))
  return selectOne(
    candidates.filter(({ location }) => {
      const model = catalog.getModelFor(location)
      // Without the length check a model that has no keys would pass `every` and match all user
      // data.
      if (model === undefined || model.parent !== undefined || model.keys.length === 0) return false
      // With parent keys a and b, a master keyed by a fits, but one keyed by a and c does not.
      return model.keys.every(({ externalName }) => parentKeyNames.has(externalName))
    }),
  )
}

function selectOne([master, ...others]: readonly MasterDataResource[]): AncestorMasterSelection {
  if (master === undefined) return { kind: 'missing' }
  return others.length === 0 ? { kind: 'selected', master } : { kind: 'ambiguous' }
}
