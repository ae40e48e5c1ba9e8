import type { Catalog } from '#core/catalog/catalog.ts'
import { rowReadPlanOf } from '#core/deploy/rows/mapping/row-read-plan.ts'
import {
  type IndexTable,
  type MasterDataIndexEntry,
  resolveMasterDataIndexEditorTarget,
} from '#core/editing/master-index/index-entries.ts'
import { buildMasterDataIndexGroups } from '#core/editing/master-index/index-groups.ts'
import type { TableTarget } from '#core/editing/master-index/table-target.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { inNaturalOrder } from '#core/values/collections/ordinal-order.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** The rows of a type, of which there is one table however many packages list it, and wherever it is opened. */
export type SimpleTable = {
  /** The text of the type. Addresses and groups of a table change with its first row; this stays. */
  readonly key: string
  readonly entry: MasterDataIndexEntry
  readonly target: TableTarget
  readonly rowCount: number
  /** Master data is made of its rows, so that the game lacks something without them. */
  readonly isSent: boolean
}

/** The tables that come with one feature, or those of the team's own package. */
export type SimpleTableGroup = { readonly packageId: PackageId; readonly tables: readonly SimpleTable[] }

export const tablesIn = (groups: readonly SimpleTableGroup[]): readonly SimpleTable[] =>
  groups.flatMap(({ tables }) => tables)

/** What others build on comes first: rows of later tables name rows of earlier ones. */
export function visibleSimpleTableGroups(project: Project, catalog: Catalog): readonly SimpleTableGroup[] {
  const host = simpleHostOf(project)
  const entries = buildMasterDataIndexGroups(project, catalog).flatMap((group) => group.entries)
  const byType = Map.groupBy(entries, ({ rowType }) => PackageTypeKey.toKeyString(rowType))
  const tables = Array.from(byType, ([key, ofType]): readonly SimpleTable[] => {
    const [entry] = ofType.toSorted((a, b) => distanceOf(a, host) - distanceOf(b, host))
    const target = entry && resolveMasterDataIndexEditorTarget(entry)
    if (entry === undefined || target === undefined || !ofType.some((table) => isSimpleVisible(project, table)))
      return []
    return [{ key, entry, target, rowCount: rowCountOf(project, entry), isSent: sentTypesOf(project).has(key) }]
  }).flat()
  // In the index the first own property takes a table out of its place.
  const inPlace = inNaturalOrder(tables, ({ entry }) => entry.name ?? entry.rowType.domainTypeId)
  const byPackage = Map.groupBy(inPlace, ({ entry }) => entry.rowType.packageId)
  return project.dependencyGraph.sortDependenciesFirstStable().flatMap(({ id }) => {
    const ofPackage = byPackage.get(id)
    return ofPackage === undefined ? [] : [{ packageId: id, tables: ofPackage }]
  })
}

/**
 * The package of the team that keeps its rows and properties in simple mode, where nobody is asked for one: the first
 * that builds on packages of others, else the first at all.
 */
export function simpleHostOf(project: Project): PackageId | undefined {
  const own = Array.from(project).filter(({ isEditable }) => isEditable)
  const buildsOnOthers = own.find(({ dependencies }) =>
    Array.from(dependencies.keys()).some((id) => project.getPackage(id)?.isEditable === false),
  )
  return (buildsOnOthers ?? own[0])?.id
}

/** Of the tables of one type, that of the host, then the one where the type is at home. */
function distanceOf({ packageId, rowType }: MasterDataIndexEntry, host: PackageId | undefined): number {
  if (packageId === host) return 0
  return packageId === rowType.packageId ? 1 : 2
}

/** As far as it can be told, as the deployment composes them. */
function rowCountOf(project: Project, { rowType, instanceCount }: MasterDataIndexEntry): number {
  const composed = composeProjectRows(project, rowType)
  return composed.kind === 'unresolved' ? instanceCount : composed.composition.rows.length
}

/** Whether the rows of a type reach the game: as master data, or as assets. */
function isSimpleVisible(project: Project, { rowType, declaration }: IndexTable): boolean {
  if (sentTypesOf(project).has(PackageTypeKey.toKeyString(rowType))) return true
  const { packageId, domainTypeId } = declaration?.type ?? rowType
  const pkg = project.getPackage(packageId)
  const snapshot = pkg && projectSnapshotReaderFor(project).getCompiledSnapshotById(pkg, domainTypeId)
  return snapshot?.resolved.effectiveProperties.ordered.some((each) => each.bindingHint === 'assetDelivery') === true
}

const sentTypes = new WeakMap<ProjectStructure, ReadonlySet<string>>()

const sentTypesOf = (project: Project): ReadonlySet<string> =>
  cachedCompute(
    sentTypes,
    project.structure,
    () => new Set(Array.from(project).flatMap(({ id }) => [...rowReadPlanOf(requirePackage(project, id)).typeKeys])),
  )
