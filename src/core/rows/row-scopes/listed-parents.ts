import type { Catalog } from '#core/catalog/catalog.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { mountScopeShapeOf } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { resolveRowScopeAncestry, scopingAncestorsOf } from './row-scope-ancestry.ts'
import { planRowScopeSelectors } from './scope-selectors.ts'

/** Rows that name their parents in a list. */
export type ListedParents = { readonly propertyName: string; readonly parentType: PackageTypeKey }

/**
 * Only a single reference tells to which parent a row belongs. Where nobody chose the rows and a list names the
 * parents, each parent gets all rows, which is seldom meant.
 */
export function listedParentsOf(
  bound: ProjectPackage,
  catalog: Catalog,
  resource: MasterDataResource,
): ListedParents | undefined {
  if (resource.rowSelection !== undefined) return undefined
  const ancestry = resolveRowScopeAncestry(bound, resource)
  const { site, crossesFanout } = ancestry ?? {}
  if (ancestry === undefined || site === undefined || crossesFanout) return undefined
  const ancestorsNearestFirst = scopingAncestorsOf(ancestry, catalog)
  const { selectors, ambiguous } = planRowScopeSelectors({
    bound,
    ancestorsNearestFirst,
    childShape: mountScopeShapeOf(site),
    ancestorShape: (above) => mountScopeShapeOf(above.site),
  })
  if (selectors.length > 0 || ambiguous.length > 0) return undefined
  for (const ancestor of ancestorsNearestFirst) {
    const coordinate = mountScopeShapeOf(ancestor.site)?.coordinate
    if (coordinate?.kind !== 'ordinary') continue
    const list = mountedSiteEffectiveProperties(site).ordered.find(({ id }) => {
      const type = bound.listedTypeForProperty(site, id)
      return type !== undefined && PackageTypeKey.equals(type, coordinate.type)
    })
    if (list !== undefined) return { propertyName: list.name, parentType: coordinate.type }
  }
  return undefined
}
