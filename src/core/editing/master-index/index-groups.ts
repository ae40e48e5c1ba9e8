import type { Catalog } from '#core/catalog/catalog.ts'
import { type DependencyTier, ProjectDependencyTiers } from '#core/model/project/installation/dependency-tiers.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { inNaturalOrder } from '#core/values/collections/ordinal-order.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { countedEntry, type IndexTable, type MasterDataIndexEntry, tablesOf } from './index-entries.ts'

/** The tables of the types that one package introduces, and of those that others build on. */
export type MasterDataIndexGroup = {
  readonly packageId: PackageId
  readonly tier: DependencyTier
  readonly entries: readonly MasterDataIndexEntry[]
}

type TableGroup = Omit<MasterDataIndexGroup, 'entries'> & { readonly tables: readonly IndexTable[] }

/** All tables of master data in the order in which they are listed, with the rows of the project counted. */
export const buildMasterDataIndexGroups = (project: Project, catalog: Catalog): readonly MasterDataIndexGroup[] =>
  tableGroupsOf(project, catalog).map(({ tables, ...group }) => ({
    ...group,
    entries: tables.map((table) => countedEntry(project, catalog, table)),
  }))

const remembered = new WeakChainCache<readonly TableGroup[]>()

/** Follows from types, resources, and from which packages have rows of which types; not from the rows themselves. */
function tableGroupsOf(project: Project, catalog: Catalog): readonly TableGroup[] {
  const stored = Array.from(project, ({ authoredInstances, overlayInstances }) =>
    [authoredInstances, overlayInstances].map(({ types }) => types.map(PackageTypeKey.toKeyString)),
  )
  return cachedComputeWeakChain(remembered, [project.structure, catalog], JSON.stringify(stored), () => {
    const nameOf = (id: PackageId): string => project.getPackage(id)?.name ?? ''
    const tables = withoutEqualExtensions(Array.from(project).flatMap((pkg) => tablesOf(project, catalog, pkg)))
    // The package that introduces a type comes before others that write its rows.
    const listed = inNaturalOrder(tables, ({ name, rowType, packageId }) =>
      [name ?? rowType.domainTypeId, Number(packageId !== rowType.packageId), nameOf(packageId), packageId].join('\n'),
    )
    const tiers = ProjectDependencyTiers.resolve(project)
    const groups = Array.from(Map.groupBy(listed, originOf), ([packageId, ofGroup]) => ({
      packageId,
      tier: tiers.tierOf(packageId),
      tables: withoutHostedDefinitions(ofGroup),
    }))
    return inNaturalOrder(groups, ({ packageId, tier }) => {
      const isMissing = project.getPackage(packageId) === undefined
      return [ProjectDependencyTiers.ORDER.indexOf(tier), Number(isMissing), nameOf(packageId), packageId].join('\n')
    })
  })
}

/** Rows without a declaration stand with their type. */
const originOf = ({ declaration, name, rowType, packageId }: IndexTable): PackageId =>
  declaration === undefined && name !== undefined ? rowType.packageId : packageId

/** Extensions that add nothing and hold no rows look the same in each package that has one: the first stands for all. */
function withoutEqualExtensions(tables: readonly IndexTable[]): readonly IndexTable[] {
  const first = new Map<string, IndexTable>()
  return tables.filter((table) => {
    const { declaration, hasRows, name, host } = table
    if (declaration?.plainExtensionOf === undefined || hasRows) return true
    const text = JSON.stringify([PackageTypeKey.toKeyString(declaration.plainExtensionOf), name, host?.hostPackageId])
    if (first.has(text)) return false
    first.set(text, table)
    return true
  })
}

/**
 * Rows of a package that cannot be edited are edited where another package changes them, whose table shows them too.
 * That one then stands for both.
 */
function withoutHostedDefinitions(tables: readonly IndexTable[]): readonly IndexTable[] {
  const changed = tables.filter(({ declaration }) => declaration === undefined).map(rowTypeText)
  return tables.filter((table) => table.isEditable || !table.declaration || !changed.includes(rowTypeText(table)))
}

const rowTypeText = ({ rowType }: IndexTable): string => PackageTypeKey.toKeyString(rowType)
