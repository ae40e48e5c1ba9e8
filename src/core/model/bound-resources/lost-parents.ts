import type { ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'

/**
 * The resources that could fill a field of this type, if the resources above them were still there. The field is missed
 * until they stand below another one.
 */
export function resourcesWithoutParent(
  { masterDataResources }: Pick<PackageStructure, 'masterDataResources'>,
  type: ParsedCatalogType | undefined,
): readonly MasterDataResource[] {
  if (type?.terminal.kind !== 'model') return []
  const { service, model } = type.terminal
  return masterDataResources.toArray().filter(({ location, parent }) => {
    const parentId = ParentRef.parentId(parent)
    const isLost = parentId !== undefined && !masterDataResources.has(parentId)
    return isLost && location.service === service && location.modelName === model
  })
}
