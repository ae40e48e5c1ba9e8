import type { AuthoredDomainInstance } from '#core/model/instances/instance-records.ts'
import type { Package, PackageRef, StandingPackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { type ComposedRow, composeCanonicalRows, type RowComposition } from './row-composition.ts'
import { rowIdWithholders } from './row-withholders.ts'

/** How a package outside the dependencies keeps a row from being sent as a package sees it. */
const ROW_WITHHOLDING_ORDER = ['hides', 'replaces', 'overridesKey'] as const

export type RowWithholding = (typeof ROW_WITHHOLDING_ORDER)[number]

export type WithholdingPackage = PackageRef & { readonly withholds: readonly RowWithholding[] }

/** The package that reads rows. */
type RowViewer = { readonly project: Project; readonly pkg: Package }

type ReadRow = {
  readonly composed: ComposedRow
  /** Whether the viewer knows a row of this id by itself or its dependencies. */
  readonly inside: boolean
}

export type ConflictedRow = {
  readonly inside: boolean
  readonly writers: readonly PackageRef[]
  readonly writersOutsideDependencies: readonly StandingPackageRef[]
  readonly authorIds: readonly PackageId[]
}

export type ReadRows = {
  /** The viewer's own rows, those of its dependencies, then all others. */
  readonly rows: readonly ReadRow[]
  readonly conflicted: ReadonlyMap<DomainTypeInstanceId, ConflictedRow>
}

type RowReading = {
  readonly viewer: RowViewer
  readonly composition: RowComposition
  readonly isInside: (packageId: PackageId) => boolean
  readonly isDependency: (packageId: PackageId) => boolean
}

export function readRows({ viewer: { project, pkg }, composition, isInside, isDependency }: RowReading): ReadRows {
  const isKnown = (packageId: PackageId): boolean => packageId === pkg.id || isInside(packageId)
  const groups = Map.groupBy(composition.rows, (row): 'own' | 'inside' | 'outside' => {
    if (row.authorPackageId === pkg.id) return 'own'
    return [row.authorPackageId, ...row.shadowedAuthorPackageIds].some(isKnown) ? 'inside' : 'outside'
  })
  const conflicted = new Map<DomainTypeInstanceId, ConflictedRow>()
  for (const { rowId } of composition.conflicts) {
    cachedCompute(conflicted, rowId, () => {
      const writerIds = composition.conflictedRowWriterIds(rowId)
      return {
        inside: writerIds.some(isKnown),
        writers: writerIds.map((id) => project.packageRef(id)),
        writersOutsideDependencies: writerIds
          .filter((id) => !isDependency(id))
          .map((id) => project.standingPackageRef(id)),
        authorIds: composition.rowAuthorIds(rowId),
      }
    })
  }
  return {
    rows: (['own', 'inside', 'outside'] as const).flatMap((group) =>
      (groups.get(group) ?? []).map((composed) => ({ composed, inside: group !== 'outside' })),
    ),
    conflicted,
  }
}

/** A row that a package sees, but that the project does not send so. All packages named stand outside its view. */
export type WithheldRow = {
  /** As the viewer sees it. */
  readonly instance: AuthoredDomainInstance
  readonly hiddenBy: readonly StandingPackageRef[]
  readonly replacedBy: readonly StandingPackageRef[]
  readonly overriddenBy: ReadonlyMap<PropertyId, readonly StandingPackageRef[]>
}

export function withheldRowsOf(
  { project, pkg }: RowViewer,
  deployed: RowComposition,
  isInClosure: (packageId: PackageId) => boolean,
): readonly WithheldRow[] {
  const { type, candidateRows } = deployed
  const seen = composeCanonicalRows({ project, type, scope: { kind: 'closure', packageId: pkg.id }, candidateRows })
  // With no writer outside the closure both are the same composition.
  if (seen.kind === 'unresolved' || seen.composition === deployed) return []
  const { facts } = project.dependencyGraph
  const conflictedIds = new Set(deployed.conflicts.map(({ rowId }) => rowId))
  const outside = (packageIds: readonly PackageId[]): readonly StandingPackageRef[] =>
    packageIds.filter((id) => !isInClosure(id)).map((id) => project.standingPackageRef(id))
  return seen.composition.rows.flatMap(({ instance, authorPackageId }): WithheldRow[] => {
    if (conflictedIds.has(instance.id)) return []
    const entry =
      deployed.entries.get(instance.id) ??
      invariantViolation(
        `deploy's composition of '${type.domainTypeId}' holds no author of the closure's row '${instance.id}'`,
      )
    const withholders = rowIdWithholders(deployed, entry, (id) => facts.closureIncludes(id, authorPackageId))
    const hiddenBy = outside(withholders.suppressorIds)
    const replacedBy = outside(withholders.authorIds)
    const overriddenBy = new Map(
      Array.from(withholders.overriderIds, ([propertyId, ids]) => [propertyId, outside(ids)] as const).filter(
        ([, packages]) => packages.length > 0,
      ),
    )
    const isSentAsSeen =
      entry.rows.length > 0 && hiddenBy.length === 0 && replacedBy.length === 0 && overriddenBy.size === 0
    return isSentAsSeen ? [] : [{ instance, hiddenBy, replacedBy, overriddenBy }]
  })
}

/** The packages that withhold the rows, each with all its ways. Overrides count for the key properties alone. */
export function withholdingPackages(
  rows: Iterable<WithheldRow>,
  keyPropertyIds: readonly PropertyId[] = [],
): readonly WithholdingPackage[] {
  const found = new Map<PackageId, { readonly ref: PackageRef; readonly ways: Set<RowWithholding> }>()
  const add = (packages: readonly PackageRef[], way: RowWithholding): void => {
    for (const { packageId, packageName } of packages) {
      const entry = entryOf(found, packageId, () => ({
        ref: { packageId, packageName },
        ways: new Set<RowWithholding>(),
      }))
      entry.ways.add(way)
    }
  }
  for (const { hiddenBy, replacedBy, overriddenBy } of rows) {
    add(hiddenBy, 'hides')
    add(replacedBy, 'replaces')
    for (const propertyId of keyPropertyIds) add(overriddenBy.get(propertyId) ?? [], 'overridesKey')
  }
  return Array.from(found.values(), ({ ref, ways }) => ({
    ...ref,
    withholds: ROW_WITHHOLDING_ORDER.filter((way) => ways.has(way)),
  }))
}

/** The packages that keep rows of others from being sent under the id or at all; nothing when there are none. */
export function withholdersIn(project: Project, composition: RowComposition): ReadonlySet<PackageId> | undefined {
  const { deployKey } = project.typeIndex.typeIdentity(composition.type)
  const isKeyed = deployKey.kind === 'elected' && deployKey.key !== undefined
  const withholders = new Set<PackageId>()
  for (const entry of composition.entries.values()) {
    const { authorIds, suppressorIds, overriderIds } = rowIdWithholders(composition, entry, () => true)
    const rivals = authorIds.length > 1 ? authorIds : []
    const overriders = isKeyed ? [...overriderIds.values()].flat() : []
    for (const id of [...rivals, ...suppressorIds, ...overriders]) withholders.add(id)
  }
  return withholders.size === 0 ? undefined : withholders
}

/** In the order in which the packages first name them. */
export function typesWrittenBySeveralPackages(project: Project): readonly PackageTypeKey[] {
  const found = new Map<string, { readonly type: PackageTypeKey; readonly packageIds: Set<PackageId> }>()
  for (const { id, authoredInstances, overlayInstances } of project) {
    for (const type of [...authoredInstances.types, ...overlayInstances.types]) {
      const entry = entryOf(found, PackageTypeKey.toKeyString(type), () => ({
        type,
        packageIds: new Set<PackageId>(),
      }))
      entry.packageIds.add(id)
    }
  }
  return Array.from(found.values()).flatMap(({ type, packageIds }) => (packageIds.size > 1 ? [type] : []))
}
