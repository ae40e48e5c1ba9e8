import type { Catalog } from '#core/catalog/catalog.ts'
import { composeHostRows } from '#core/deploy/rows/host-rows.ts'
import { type HostCandidate, storesRowsOf } from '#core/editing/hosting/editing-targets.ts'
import { openTable } from '#core/editing/hosting/opened-table.ts'
import type { TableIssue } from '#core/messages/rows/hosting.ts'
import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowCompositionConflict } from '#core/rows/composition/overlay-evaluation.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import type { RowComposition } from '#core/rows/composition/row-composition.ts'
import { InstanceTypeResolution } from '#core/rows/identity/instance-type-resolution.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { LocalizedDisplayDto } from '#core/values/types/localized-display.ts'
import { resolveMasterDataEditorRouteContext } from './editor-routes.ts'
import { listedDeclarations, undeclaredRowTypes } from './select-tables.ts'
import { resolveIndexTableEditing } from './table-editing.ts'
import { type TableTarget, tableTargetIn, undeclaredTarget } from './table-target.ts'

/** A table that a package has: of a type that it declares, or of one whose rows it only writes. */
export type IndexTable = {
  readonly packageId: PackageId
  /** As rows are stored under it. */
  readonly rowType: PackageTypeKey
  /** What the package calls the type; absent when it does not know it any more. */
  readonly name?: string
  /** What people call the type in their languages. */
  readonly localizedDisplay?: LocalizedDisplayDto
  readonly declaration?: {
    readonly type: PackageTypeKey
    /** Of an extension that adds nothing of its own: several packages may have the same. */
    readonly plainExtensionOf?: PackageTypeKey
    /** What the type extends, as that package calls it. */
    readonly source?: { readonly packageId: PackageId; readonly typeName: string }
  }
  readonly hasRows: boolean
  /** Whether the package itself is. */
  readonly isEditable: boolean
  /** The only package that keeps changes of these rows, because this one cannot be edited. */
  readonly host?: HostCandidate
  /** Why nobody can edit the rows. */
  readonly issue?: TableIssue
}

/** How many rows a package has added to the type. */
type RowAuthor = {
  readonly packageId: PackageId
  readonly count: number
  /** By the package of the table, which sees no others. */
  readonly isReached: boolean
  /** Where its rows open. */
  readonly target: TableTarget
}

export type MasterDataIndexEntry = IndexTable & {
  /** As many as the table shows, also those that its package hides. */
  readonly instanceCount: number
  /** Empty when the package has written all of them. */
  readonly rowAuthors: readonly RowAuthor[]
  readonly rowConflicts: readonly RowCompositionConflict[]
}

export function tablesOf(project: Project, catalog: Catalog, pkg: Package): readonly IndexTable[] {
  return [
    ...listedDeclarations({ project, catalog }, pkg).map((snapshot) => declaredTable(project, pkg, snapshot)),
    ...undeclaredRowTypes(project, pkg).map((rowType) => undeclaredTable(project, pkg, rowType)),
  ]
}

function declaredTable(project: Project, pkg: Package, snapshot: CompiledSnapshot): IndexTable {
  const type = { packageId: pkg.id, domainTypeId: snapshot.id }
  const rowType = snapshot.canonicalType ?? type
  const extension = snapshot.overlay?.declaration
  const isPlain = extension?.declared.isEmpty
  const sourceLink = snapshot.overlay?.sourceLink
  return {
    packageId: pkg.id,
    rowType,
    name: snapshot.resolved.name,
    localizedDisplay: snapshot.localizedDisplay,
    declaration: {
      type,
      ...(isPlain && { plainExtensionOf: extension?.source }),
      ...(sourceLink && { source: { packageId: sourceLink.packageId, typeName: sourceLink.resolved.name } }),
    },
    hasRows: storesRowsOf(pkg, rowType),
    isEditable: pkg.isEditable,
    ...resolveIndexTableEditing({ project, packageId: pkg.id, domainTypeId: snapshot.id }),
  }
}

function undeclaredTable(project: Project, rowPackage: Package, rowType: PackageTypeKey): IndexTable {
  const { id: packageId, isEditable } = rowPackage
  const { domainTypeId, packageId: rowOwnerPackageId } = rowType
  const resolution = InstanceTypeResolution.resolve({ project, rowPackage, type: rowType })
  return {
    packageId,
    rowType,
    ...(resolution.kind === 'resolved' && namesOf(resolution.context.definitionDomainType)),
    hasRows: true,
    isEditable,
    ...resolveIndexTableEditing({ project, packageId, domainTypeId, rowOwnerPackageId }),
  }
}

const namesOf = ({ name, localizedDisplay }: DomainType): Pick<IndexTable, 'name' | 'localizedDisplay'> => ({
  name,
  localizedDisplay: localizedDisplay.toSnapshotDto(),
})

/** Where a table of the list opens; nothing when its package does not know the type any more. */
export function resolveMasterDataIndexEditorTarget({
  packageId,
  rowType,
  name,
  declaration,
  host,
}: IndexTable): TableTarget | undefined {
  if (name === undefined) return undefined
  if (host?.ownTypeId !== undefined) return { packageId: host.hostPackageId, domainTypeId: host.ownTypeId }
  return declaration?.type ?? undeclaredTarget(host?.hostPackageId ?? packageId, rowType)
}

const countedTables = new WeakMap<RowComposition, WeakMap<IndexTable, MasterDataIndexEntry>>()

/** The same entry as long as nobody changes the rows of its type. */
export function countedEntry(project: Project, catalog: Catalog, table: IndexTable): MasterDataIndexEntry {
  const { packageId, rowType } = table
  const composed = composeProjectRows(project, rowType)
  if (composed.kind === 'unresolved') {
    const instanceCount = addedRowCount(project, packageId, rowType)
    return { ...table, instanceCount, rowAuthors: [], rowConflicts: [] }
  }
  const { composition } = composed
  const ofComposition = cachedCompute(countedTables, composition, () => new WeakMap())
  return cachedCompute(ofComposition, table, () => ({
    ...table,
    instanceCount: shownRowCount({ project, catalog }, table, composition),
    rowAuthors: authorsOf(project, composition, packageId),
    rowConflicts: composition.conflicts,
  }))
}

/** Counts what the opened table shows, mostly without putting it together. */
function shownRowCount(
  { project, catalog }: { readonly project: Project; readonly catalog: Catalog },
  table: IndexTable,
  { type, participants, rows, hiddenRows }: RowComposition,
): number {
  if (participants.length === 0) return 0
  const target = resolveMasterDataIndexEditorTarget(table)
  if (target === undefined) return rows.length
  const context = resolveMasterDataEditorRouteContext({ project, ...target })
  const opened = openTable({ project, catalog, context })
  if (opened.kind === 'blocked') return rows.length
  const { editPkg: viewer, definitionPackageId } = opened
  if (definitionPackageId === undefined) return addedRowCount(project, viewer.id, type)
  const { facts } = project.dependencyGraph
  // The first edit can add dependencies, whose rows are shown before.
  const reached = [viewer.id, ...viewer.dependencies.keys()]
  const isSeen = (id: PackageId) => reached.some((each) => facts.closureIncludes(each, id))
  if (!isSeen(type.packageId)) return rows.length
  const addedBy = (ids: readonly PackageId[]) => ids.reduce((sum, id) => sum + addedRowCount(project, id, type), 0)
  if (addedBy(participants) !== rows.length + hiddenRows.size) {
    // Some rows stand for others, or packages disagree on them.
    const seen = composeHostRows({ project, viewer, type })
    return seen.kind === 'composed' ? seen.composition.entries.size : rows.length
  }
  const hiddenByOthers = [...hiddenRows.values()].filter((ids) => ids.some((id) => id !== viewer.id && isSeen(id)))
  return addedBy(participants.filter(isSeen)) - hiddenByOthers.length
}

const addedRowCount = (project: Project, packageId: PackageId, type: PackageTypeKey): number =>
  project.getPackage(packageId)?.authoredInstances.getByType(type).size ?? 0

function authorsOf(
  project: Project,
  { type, participants }: RowComposition,
  packageId: PackageId,
): readonly RowAuthor[] {
  const { facts } = project.dependencyGraph
  const authors = participants.flatMap((id): readonly RowAuthor[] => {
    const count = addedRowCount(project, id, type)
    const isReached = facts.closureIncludes(packageId, id)
    return count === 0 ? [] : [{ packageId: id, count, isReached, target: tableTargetIn(project, id, type) }]
  })
  return authors.every((author) => author.packageId === packageId) ? [] : authors
}
