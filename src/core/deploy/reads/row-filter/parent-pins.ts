import type { ExpandedEntry } from '#core/deploy/reads/expanded-entry.ts'
import { RowOrigin, type RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import { cachedCompute, cachedComputeTwoLevel, entryOf } from '#core/values/collections/identity-cache.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { FilterChainLink, RowScopeFilterInput } from './row-scope-filter.ts'
import { inferredHostUnavailable, mountOf, recordMixedParentIds, reportRowScopeFailure } from './row-scope-warnings.ts'

/** Positions of entries by the row of one ancestor resource below which each was made. */
type ParentPinAxis = {
  /** They belong below every row of the resource. */
  readonly unconstrained: readonly number[]
  readonly byRowId: ReadonlyMap<MountedRowId, readonly number[]>
  /** The chosen rows are known, not only their ids. */
  readonly qualified: boolean
}

/** How many entries are pinned. Markers of rows without a place count neither way. */
type PinCarriers = 'none' | 'some' | 'all'

const carriersOfEntries = new WeakMap<readonly ExpandedEntry[], PinCarriers>()
const axesOfEntries = new WeakMap<readonly ExpandedEntry[], Map<MasterDataResourceId, ParentPinAxis>>()

const isPinned = ({ parentInstanceIds }: ExpandedEntry): boolean => (parentInstanceIds?.size ?? 0) > 0

const pinCarriersOf = (entries: readonly ExpandedEntry[]): PinCarriers =>
  cachedCompute(carriersOfEntries, entries, () => {
    const hasPinned = entries.some(isPinned)
    const hasUnpinned = entries.some((entry) => !isPinned(entry) && entry.unplacedChildScope !== true)
    return !hasPinned ? 'none' : hasUnpinned ? 'some' : 'all'
  })

const parentPinAxis = (entries: readonly ExpandedEntry[], resourceId: MasterDataResourceId): ParentPinAxis =>
  cachedComputeTwoLevel(axesOfEntries, entries, resourceId, () => {
    const unconstrained: number[] = []
    const byRowId = new Map<MountedRowId, number[]>()
    let qualified = false
    for (const [position, { parentInstanceIds, parentInstanceRows }] of entries.entries()) {
      const rowId = parentInstanceIds?.get(resourceId)
      if (rowId === undefined) unconstrained.push(position)
      else entryOf(byRowId, rowId, (): number[] => []).push(position)
      qualified ||= parentInstanceRows?.has(resourceId) === true
    }
    return { unconstrained, byRowId, qualified }
  })

/** Whether each ancestor row to which entries are pinned is the one that its id says. Tells the first that is not. */
export function validateParentPins(input: RowScopeFilterInput): boolean {
  const { entries, filterChain, resource } = input
  if (pinCarriersOf(entries) === 'none') return true
  const invalid = filterChain.find((link) => !hasValidPins(input, link))
  if (invalid === undefined) return true
  reportRowScopeFailure(input, inferredHostUnavailable(resource.id, invalid))
  return false
}

function hasValidPins(input: RowScopeFilterInput, { resourceId, mount, instanceId, sourceRow }: FilterChainLink) {
  const axis = parentPinAxis(input.entries, resourceId)
  if (axis.byRowId.size === 0) return true
  const { rows } = mountOf(input, mount)
  if (rows === undefined) return false
  const found = sourceRow?.origin && rows.rowWithIdentityOf(sourceRow.instance, sourceRow.origin)
  return found?.instance.id === instanceId || (!axis.qualified && rows.lookupExactId(instanceId).kind === 'unique')
}

/** The entries that were made for the ancestor rows of the chain, or for no row in particular. */
export function filterByParentInstanceIds(
  entries: readonly ExpandedEntry[],
  input: RowScopeFilterInput,
): readonly ExpandedEntry[] {
  const carriers = pinCarriersOf(entries)
  if (carriers === 'none') return entries
  if (carriers === 'some') {
    recordMixedParentIds(input)
    return entries
  }
  const links = firstLinkOfEachResource(input.filterChain)
  let narrowest: { readonly unconstrained: readonly number[]; readonly pinned: readonly number[] } | undefined
  for (const { resourceId, instanceId } of links) {
    const { unconstrained, byRowId } = parentPinAxis(entries, resourceId)
    const pinned = byRowId.get(instanceId) ?? []
    const count = unconstrained.length + pinned.length
    if (narrowest === undefined || count < narrowest.unconstrained.length + narrowest.pinned.length) {
      narrowest = { unconstrained, pinned }
    }
  }
  if (narrowest === undefined) return [...entries]
  return mergePinnedEntries(
    entries,
    [...narrowest.unconstrained, ...narrowest.pinned].sort((a, b) => a - b),
    links,
  )
}

const firstLinkOfEachResource = (chain: readonly FilterChainLink[]): readonly FilterChainLink[] => {
  const links = new Map<MasterDataResourceId, FilterChainLink>()
  for (const link of chain) if (!links.has(link.resourceId)) links.set(link.resourceId, link)
  return [...links.values()]
}

/** The axis of one ancestor gives the positions; the others may still be pinned to other rows. */
const mergePinnedEntries = (
  entries: readonly ExpandedEntry[],
  positions: readonly number[],
  links: readonly FilterChainLink[],
): readonly ExpandedEntry[] =>
  positions.flatMap((position) => {
    const entry = entries[position]
    return entry !== undefined && links.every((link) => mayStandBelow(entry, link)) ? [entry] : []
  })

function mayStandBelow({ parentInstanceIds, parentInstanceRows }: ExpandedEntry, link: FilterChainLink): boolean {
  const rowId = parentInstanceIds?.get(link.resourceId)
  if (rowId === undefined) return true
  const chosen = parentInstanceRows?.get(link.resourceId)
  return rowId === link.instanceId && (chosen === undefined || !haveOtherOrigins(chosen, link.sourceRow))
}

/** Rows of two packages can share an id. */
const haveOtherOrigins = ({ origin }: RowWithOrigin, other: RowWithOrigin | undefined): boolean =>
  origin !== undefined && other?.origin !== undefined && !RowOrigin.equals(origin, other.origin)

/** Counted from the nearest ancestor: the first to whose row entries are pinned. */
export function fanoutPositionOf(
  entries: readonly ExpandedEntry[],
  nearestFirst: readonly FilterChainLink[],
): number | undefined {
  if (pinCarriersOf(entries) === 'none') return undefined
  const position = nearestFirst.findIndex(({ resourceId, instanceId }) =>
    parentPinAxis(entries, resourceId).byRowId.has(instanceId),
  )
  return position === -1 ? undefined : position
}
