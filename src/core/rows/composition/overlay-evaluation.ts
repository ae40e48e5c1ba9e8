import { OverlayDomainInstance } from '#core/model/instances/instance-records.ts'
import type { DependencyFacts } from '#core/model/project/dependency-facts.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import type { DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'

/** What becomes of a record that a package stores for a row. */
export type RowRecordOutcome =
  | { readonly kind: 'composed' }
  /** Covered: by the row of another author, or because a package takes the row away. */
  | { readonly kind: 'superseded' }
  /** No record of a row with a conflict takes effect. */
  | { readonly kind: 'conflicted' }
  | { readonly kind: 'unmatchedOverlay'; readonly reason: 'rowMissing' | 'ownRow' }
  /** Values for a row of a package on which the changing one does not depend. */
  | { readonly kind: 'overlayOutsideDependencies'; readonly authorPackageId: PackageId }
  /** Values for a row that a dependency takes away. */
  | { readonly kind: 'overlayOnSuppressedRow'; readonly suppressedByPackageId: PackageId }

/** Packages disagree on a row, and none of them has the last word. */
export type RowCompositionConflict = { readonly rowId: DomainTypeInstanceId } & (
  | { readonly kind: 'siblingAuthored'; readonly packageIds: readonly PackageId[] }
  /** The overlay means the row of an author that another one replaces, whom its package does not know. */
  | {
      readonly kind: 'overlayOnShadowedRow'
      readonly overlayPackageId: PackageId
      readonly authorPackageId: PackageId
    }
  | {
      readonly kind: 'siblingOverlay'
      readonly propertyId: PropertyId | 'suppression'
      readonly packageIds: readonly PackageId[]
    }
)

export type PackageOverlay = { readonly packageId: PackageId; readonly overlay: OverlayDomainInstance }

/** Which package writes a row, and which others have a say in it. */
export type RowWriters = {
  readonly authorPackageId: PackageId
  /** Authors whose row this one replaces. */
  readonly shadowedAuthorPackageIds: readonly PackageId[]
  /** What other packages change in the row. */
  readonly overlays: readonly PackageOverlay[]
  readonly overlayContributorIds: readonly PackageId[]
  /** Those that change values. */
  readonly overlayWriterIds: readonly PackageId[]
  /** Those that take the row away. */
  readonly suppressorIds: readonly PackageId[]
  /** Whose value stands in the place of the author's. */
  readonly overriddenBy: ReadonlyMap<PropertyId, PackageId>
}

export type RowEvaluation = {
  /** Absent when several authors claim the row. */
  readonly writers?: RowWriters
  readonly conflicts: readonly RowCompositionConflict[]
  readonly overlayOutcomes: ReadonlyMap<PackageId, RowRecordOutcome>
}

const COMPOSED = { kind: 'composed' } as const
const SUPERSEDED = { kind: 'superseded' } as const
const CONFLICTED = { kind: 'conflicted' } as const

/** Decides over a row that several packages write, or whose values others change. */
export function evaluateRow(
  rowId: DomainTypeInstanceId,
  authorIds: readonly PackageId[],
  overlays: readonly PackageOverlay[],
  dependencies: DependencyFacts,
): RowEvaluation {
  const maximalAuthorIds = dependencies.maximalFrontier(authorIds)
  const [authorPackageId, ...rivals] = maximalAuthorIds
  if (authorPackageId === undefined || rivals.length > 0) {
    return {
      conflicts: [{ kind: 'siblingAuthored', rowId, packageIds: maximalAuthorIds }],
      overlayOutcomes: new Map(overlays.map(({ packageId }) => [packageId, CONFLICTED])),
    }
  }
  const shadowedAuthorPackageIds = authorIds.filter((id) => id !== authorPackageId)
  const found = overlays.filter(({ packageId }) => packageId !== authorPackageId)
  const contributors = found.filter(({ packageId }) => dependencies.closureIncludes(packageId, authorPackageId))
  const overriders = overridersByProperty(contributors, dependencies)
  const writers: RowWriters = {
    authorPackageId,
    shadowedAuthorPackageIds,
    overlays: contributors,
    overlayContributorIds: idsOf(contributors),
    overlayWriterIds: idsOf(contributors.filter(({ overlay }) => OverlayDomainInstance.writesValues(overlay))),
    suppressorIds: idsOf(contributors.filter(({ overlay }) => overlay.suppressed)),
    overriddenBy: new Map(Array.from(overriders, ([propertyId, found]) => [propertyId, supplierOf(found)])),
  }
  const misledIds = idsOf(found).filter((id) => meansShadowedRow(id, writers, dependencies))
  const conflicts = [
    ...misledIds.map(
      (overlayPackageId): RowCompositionConflict => ({
        kind: 'overlayOnShadowedRow',
        rowId,
        overlayPackageId,
        authorPackageId,
      }),
    ),
    ...siblingOverlayConflicts({
      rowId,
      contributors,
      overriders,
      hasContributorConflicts: misledIds.length > 0,
      dependencies,
    }),
  ]
  const outcomeOf = (overlay: PackageOverlay): RowRecordOutcome =>
    conflicts.length > 0 ? CONFLICTED : outcomeInEffect(overlay, writers, dependencies)
  return {
    writers,
    conflicts,
    overlayOutcomes: new Map(found.map((overlay) => [overlay.packageId, outcomeOf(overlay)])),
  }
}

/** The package knows an author whose row is replaced, but not the one who replaced it, nor does he know the package. */
const meansShadowedRow = (
  packageId: PackageId,
  { authorPackageId, shadowedAuthorPackageIds }: RowWriters,
  dependencies: DependencyFacts,
): boolean =>
  !dependencies.closureIncludes(packageId, authorPackageId) &&
  !dependencies.closureIncludes(authorPackageId, packageId) &&
  shadowedAuthorPackageIds.some((id) => dependencies.closureIncludes(packageId, id))

/** Of an overlay of a row without conflicts. */
function outcomeInEffect(
  { packageId, overlay }: PackageOverlay,
  { overlayContributorIds, suppressorIds }: RowWriters,
  dependencies: DependencyFacts,
): RowRecordOutcome {
  if (!overlayContributorIds.includes(packageId)) return SUPERSEDED
  const suppressedByPackageId = OverlayDomainInstance.writesValues(overlay)
    ? suppressorIds.find((id) => dependencies.strictlyDependsOn(packageId, id))
    : undefined
  if (suppressedByPackageId !== undefined) return { kind: 'overlayOnSuppressedRow', suppressedByPackageId }
  return suppressorIds.length > 0 ? SUPERSEDED : COMPOSED
}

const idsOf = (overlays: readonly PackageOverlay[]): readonly PackageId[] => overlays.map(({ packageId }) => packageId)

type Overriders = readonly [PackageOverlay, ...PackageOverlay[]]

/** For each property those that override it and on whom no other of them depends. */
function overridersByProperty(
  contributors: readonly PackageOverlay[],
  dependencies: DependencyFacts,
): ReadonlyMap<PropertyId, Overriders> {
  const byProperty = new Map<PropertyId, PackageOverlay[]>()
  for (const contributor of contributors) {
    if (!OverlayDomainInstance.writesValues(contributor.overlay)) continue
    for (const propertyId of contributor.overlay.overrides.keys()) {
      entryOf(byProperty, propertyId, (): PackageOverlay[] => []).push(contributor)
    }
  }
  const maximal = Array.from(byProperty).flatMap(([propertyId, overriders]): [PropertyId, Overriders][] => {
    const frontier = new Set(dependencies.maximalFrontier(idsOf(overriders)))
    const [first, ...others] = overriders.filter(({ packageId }) => frontier.has(packageId))
    return first === undefined ? [] : [[propertyId, [first, ...others]]]
  })
  return new Map(maximal)
}

/** They agree on the value, so any of them would do; the choice must not depend on their order. */
const supplierOf = ([first, ...others]: Overriders): PackageId =>
  idsOf(others).reduce((a, b) => (compareIdentifierOrdinal(b, a) < 0 ? b : a), first.packageId)

type SiblingOverlays = {
  readonly rowId: DomainTypeInstanceId
  readonly contributors: readonly PackageOverlay[]
  readonly overriders: ReadonlyMap<PropertyId, Overriders>
  readonly hasContributorConflicts: boolean
  readonly dependencies: DependencyFacts
}

function siblingOverlayConflicts({
  rowId,
  contributors,
  overriders,
  hasContributorConflicts,
  dependencies,
}: SiblingOverlays): readonly RowCompositionConflict[] {
  const suppressorIds = idsOf(contributors.filter(({ overlay }) => overlay.suppressed))
  const maximalIds = dependencies.maximalFrontier(idsOf(contributors))
  const blindIds = maximalIds.filter(
    (id) => !suppressorIds.some((suppressor) => suppressor === id || dependencies.strictlyDependsOn(id, suppressor)),
  )
  const conflicts: RowCompositionConflict[] = []
  if (blindIds.length > 0 && blindIds.length < maximalIds.length) {
    conflicts.push({ kind: 'siblingOverlay', rowId, propertyId: 'suppression', packageIds: maximalIds })
  }
  if (!hasContributorConflicts && blindIds.length === 0) return conflicts
  for (const [propertyId, [first, ...others]] of overriders) {
    const value = first.overlay.overrides.get(propertyId)
    if (others.every(({ overlay }) => StaticValue.equals(overlay.overrides.get(propertyId), value))) continue
    conflicts.push({ kind: 'siblingOverlay', rowId, propertyId, packageIds: idsOf([first, ...others]) })
  }
  return conflicts
}
