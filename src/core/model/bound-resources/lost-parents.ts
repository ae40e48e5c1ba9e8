import type { ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import { ancestorsOf } from '#core/model/references/parent-ref.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'

/**
 * The resources that could fill a field of this type, if the resources above them were still there. The field is missed
 * until they stand below another one.
 */
export function resourcesWithoutParent(
  structure: Pick<PackageStructure, 'masterDataResources'>,
  type: ParsedCatalogType | undefined,
): readonly MasterDataResource[] {
  if (type?.terminal.kind !== 'model') return []
  const { service, model: modelName } = type.terminal
  return lostResourcesOf(structure, { service, modelName })
}

/** The resources of a model that stand below one which is gone, below themselves, or at the top, where namespaces stand alone. */
export const lostResourcesOf = (
  { masterDataResources }: Pick<PackageStructure, 'masterDataResources'>,
  location: KvxResourceLocation,
): readonly MasterDataResource[] =>
  masterDataResources.toArray().filter((resource) => {
    const isLost = resource.parent.kind === 'root' || ancestorsOf(masterDataResources, resource).end.kind !== 'root'
    return isLost && KvxResourceLocation.equals(resource.location, location)
  })
