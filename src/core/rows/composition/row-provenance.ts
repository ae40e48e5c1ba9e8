import { MountedRow, type MountedRowIdentity } from '#core/model/instances/mounted-row.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { RowComposition } from './row-composition.ts'

/** Who wrote a row, and for which type it was selected. */
export type RowOrigin = { readonly authorPackageId: PackageId; readonly root: PackageTypeKey }

export const RowOrigin = {
  equals: (a: RowOrigin, b: RowOrigin): boolean =>
    a.authorPackageId === b.authorPackageId && PackageTypeKey.equals(a.root, b.root),
}

/** A row that was reached on ways with different origins has none that could be told. */
export type RowOriginKnowledge =
  | { readonly kind: 'unknown' }
  | { readonly kind: 'known'; readonly origin: RowOrigin }
  | { readonly kind: 'conflicting' }

/** Which package wrote which cell of a composed row. */
export type KnownCellProvenance = {
  readonly kind: 'known'
  readonly source: RowSourceCoordinate
  readonly row: MountedRowIdentity
  readonly authorPackageId: PackageId
  /** Packages whose value stands in place of the author's. */
  readonly overriddenBy: ReadonlyMap<PropertyId, PackageId>
}

export type CellProvenance = KnownCellProvenance | { readonly kind: 'conflicting' }

type ComposedCells = {
  readonly composition: Pick<RowComposition, 'rows'>
  /** Of the composed row that holds the cells. */
  readonly inputIndex: number
  readonly row: MountedRow
  /** The type of the composed rows. */
  readonly hostType: PackageTypeKey | undefined
}

/** Nothing without a type or a composed row at the index. */
export function compositionCellProvenance({
  composition,
  inputIndex,
  row,
  hostType,
}: ComposedCells): KnownCellProvenance | undefined {
  const composed = composition.rows[inputIndex]
  if (hostType === undefined || composed === undefined) return undefined
  const { authorPackageId, overriddenBy } = composed
  const identity = MountedRow.identityOf(row)
  return {
    kind: 'known',
    ...(identity.kind === 'authored'
      ? { source: { kind: 'ordinary', type: hostType }, row: { ...identity, type: hostType } }
      : { source: { kind: 'inlineElement', hostType, ...identity.schema }, row: { ...identity, hostType } }),
    authorPackageId,
    overriddenBy,
  }
}

/** Where a reference was read, and which package can mend it. */
export type ReferenceReadCell =
  | { readonly kind: 'unknown' }
  | { readonly kind: 'conflicting' }
  | (Pick<KnownCellProvenance, 'kind' | 'source' | 'row' | 'authorPackageId'> & {
      readonly supplierPackageId: PackageId
      readonly propertyId: PropertyId
      /** For an element of a list value. */
      readonly elementIndex?: number
    })

export function referenceReadCell(
  provenance: CellProvenance | undefined,
  propertyId: PropertyId,
  elementIndex?: number,
): ReferenceReadCell {
  if (provenance === undefined) return { kind: 'unknown' }
  if (provenance.kind === 'conflicting') return provenance
  const { kind, source, row, authorPackageId, overriddenBy } = provenance
  // A package overrides a list of elements as a whole.
  const supplying = row.kind === 'inlineElement' ? row.schema.propertyPath[0] : propertyId
  return {
    kind,
    source,
    row,
    authorPackageId,
    supplierPackageId: overriddenBy.get(supplying) ?? authorPackageId,
    propertyId,
    ...(elementIndex === undefined ? {} : { elementIndex }),
  }
}

export type RowWithOrigin = {
  readonly instance: MountedRow
  /** As packages store it, when it is another object. */
  readonly originalInstance?: MountedRow | undefined
  readonly origin?: RowOrigin | undefined
}

export type EmbeddedElementSource =
  | { readonly kind: 'onePerParent' }
  | {
      readonly kind: 'rows'
      /** In the order in which they are sent. */
      readonly rows: readonly { readonly parentKey: string; readonly instanceId: string }[]
    }

type EmbeddedElementPosition =
  { readonly kind: 'found'; readonly index: number } | { readonly kind: 'ambiguous' } | { readonly kind: 'missing' }

type EmbeddedElementPositions = {
  readonly lookupPosition: (parentKey: string, instanceId: string) => EmbeddedElementPosition
  readonly positionOf: (parentKey: string, instanceId: string) => number | undefined
}

/** Where the rows of one source stand in an array of their parent that several sources fill one after the other. */
export function assignEmbeddedElementPositions(
  sources: readonly EmbeddedElementSource[],
  targetIndex: number,
): EmbeddedElementPositions {
  const target = sources[targetIndex]
  if (target === undefined) {
    return invariantViolation(`assignEmbeddedElementPositions: no source at index ${targetIndex}`)
  }
  if (target.kind !== 'rows') {
    return invariantViolation(
      `assignEmbeddedElementPositions: target source at index ${targetIndex} must have kind "rows", got "${target.kind}"`,
    )
  }
  const earlier = sources.slice(0, targetIndex)
  const single = earlier.filter(({ kind }) => kind === 'onePerParent').length
  const earlierRows = Map.groupBy(
    earlier.flatMap((source) => (source.kind === 'rows' ? source.rows : [])),
    ({ parentKey }) => parentKey,
  )
  const positions = new Map<string, Map<string, EmbeddedElementPosition>>()
  for (const [parentKey, rows] of Map.groupBy(target.rows, (row) => row.parentKey)) {
    const first = single + (earlierRows.get(parentKey)?.length ?? 0)
    const ofParent = new Map<string, EmbeddedElementPosition>()
    for (const [offset, { instanceId }] of rows.entries()) {
      const isRepeated = ofParent.has(instanceId)
      ofParent.set(instanceId, isRepeated ? { kind: 'ambiguous' } : { kind: 'found', index: first + offset })
    }
    positions.set(parentKey, ofParent)
  }
  const lookupPosition = (parentKey: string, instanceId: string): EmbeddedElementPosition =>
    positions.get(parentKey)?.get(instanceId) ?? { kind: 'missing' }
  return {
    lookupPosition,
    positionOf: (parentKey, instanceId) => {
      const position = lookupPosition(parentKey, instanceId)
      return position.kind === 'found' ? position.index : undefined
    },
  }
}
