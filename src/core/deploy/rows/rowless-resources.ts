/*
 * Looks for resources whose composed rows are empty and that have no mounted resource with rows
 * beneath them. The second part rests on a set of parents, gathered by climbing from each mounted
 * resource that does not lack rows, and cached for the pair of project and package.
 */
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

/** Neither it nor anything below it has a row yet: a deployment does not come to the values of its fields. */
export const sendsNoRows = (resource: MasterDataResource, bound: ProjectPackage): boolean =>
  lacksRows(resource, bound) && !resourcesAboveRows(bound).has(resource.id)

const resourcesAbove = new WeakChainCache<ReadonlySet<MasterDataResourceId>>()

const resourcesAboveRows = (bound: ProjectPackage): ReadonlySet<MasterDataResourceId> =>
  cachedComputeWeakChain(resourcesAbove, [bound.project, bound.pkg], '', () => {
    const { masterDataResources } = bound.pkg
    const parentOf = ({ parent }: MasterDataResource): MasterDataResource | undefined => {
      const parentId = ParentRef.parentId(parent)
      return parentId && masterDataResources.get(parentId)
    }
    const above = new Set<MasterDataResourceId>()
    for (const resource of masterDataResources) {
      // A resource whose rows cannot be determined does not count as lacking them, so its parents
      // land in the set too.
      if (resource.ownMountPath === undefined || lacksRows(resource, bound)) continue
      let parent = parentOf(resource)
      // A parent already in the set had its own parents added by an earlier climb, so the walk can
      // stop; this also ends a loop of parents.
      while (parent !== undefined && !above.has(parent.id)) {
        above.add(parent.id)
        parent = parentOf(parent)
      }
    }
    return above
  })

function lacksRows(resource: MasterDataResource, bound: ProjectPackage): boolean {
  const mount = bound.resolveEffectiveMountPath(resource)
  const type = mount && bound.resolveMountPathToTypeResolution(mount)?.resolution.canonicalType
  const rows = type && composeProjectRows(bound.project, type)
  // Only a composed result with zero entries counts; a missing mount, type or composition gives
  // false.
  return rows?.kind === 'composed' && rows.composition.entries.size === 0
}
