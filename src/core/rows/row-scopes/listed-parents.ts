import type { Catalog } from '#core/catalog/catalog.ts'
import { type MountedSite, mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { mountScopeShapeOf } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import { resolveRowScopeAncestry, scopingAncestorsOf } from './row-scope-ancestry.ts'
import { planRowScopeSelectors } from './scope-selectors.ts'

/** Why each parent gets all rows, though nobody chose it. */
export type ListedParents = { readonly parentType: PackageTypeKey } & (
  | {
      /** The rows name their parents in this list. */
      readonly propertyName: string
    }
  | {
      /** Nothing leads from the rows to the parents, or back. */
      readonly rowType: PackageTypeKey
      /** The rows are elements of this list in those of the type. */
      readonly listName?: string
    }
)

/**
 * Only a single reference tells to which parent a row belongs. Where nobody chose the rows and there is none, each parent
 * gets all rows, which is seldom meant. Ask `isSpread` whether any row shows it.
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
  const [nearest] = ancestorsNearestFirst
  const parent = nearest && mountScopeShapeOf(nearest.site)?.coordinate
  const rows = rowsAt(site)
  // No reference names the elements of a list, and the only row of a type is there for all.
  if (parent?.kind !== 'ordinary' || rows === undefined) return undefined
  const isOnlyRow = bound.project.typeIndex.typeIdentity(rows.rowType).singleEntry.kind !== 'none'
  return isOnlyRow ? undefined : { ...rows, parentType: parent.type }
}

function rowsAt(site: MountedSite) {
  const host = site.kind === 'domainType' ? site : site.host
  const rowType = host.resolution.canonicalType
  return rowType && (site.kind === 'domainType' ? { rowType } : { rowType, listName: site.schema.name })
}

/** Whether several parents share rows because of it. One that has just begun shares nothing. */
export const isSpread = (listed: ListedParents, project: Project): boolean =>
  'propertyName' in listed || (rowCount(listed.parentType, project) > 1 && rowCount(listed.rowType, project) > 0)

function rowCount(type: PackageTypeKey, project: Project): number {
  const rows = composeProjectRows(project, type)
  return rows.kind === 'composed' ? rows.composition.rows.length : 0
}
