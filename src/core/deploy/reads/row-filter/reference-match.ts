/*
 * Decides which child rows belong below which ancestor rows when one reference property connects
 * the two. Either side may hold the reference, so the two selections are first sorted into holders
 * and targets, and a row is then paired through the target row to which it leads. A single pair is
 * checked by reading the holder's reference and comparing the result with the other row. Lists go
 * through match keys instead, grouped once per list and scope and looked up for each row that
 * asks. Rows are compared as objects, so both sides must come out of the same scope's selections.
 * Faults are handed back or passed to a callback.
 */
import type { ExpandedEntry } from '#core/deploy/reads/expanded-entry.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { MatchedRowScopeDirection } from '#core/model/resources/master-data/row-selection.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import { isSameMountedTypeSite } from '#core/rows/checks/site-identity.ts'
import type { RowOrigin, RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { InstanceResolverRow, RowLookup, RowSelection } from '#core/rows/identity/row-selection.ts'
import type { MatchedRowScope } from '#core/rows/row-scopes/matched-row-scope.ts'
import type { RowScopeIssue } from '#core/rows/row-scopes/row-scope-issue.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { Result } from '#core/values/result.ts'
import { PropertyValue } from '#core/values/types/property-value.ts'
import { candidatesAmong } from './row-scope-warnings.ts'

/** A scope that an author chose or that follows from the only reference. */
type ScopeSelection = MatchedRowScope<{ readonly direction: MatchedRowScopeDirection }>

export type ScopeRows = { readonly childRows: RowSelection; readonly ancestorRows: RowSelection }

/** Which rows a reference pairs, and among which rows it is followed. */
export type ReferenceScope = ScopeRows & { readonly selection: ScopeSelection }

/**
 * An unset cell is `absent` only where the property may normally be empty for that row; otherwise
 * it is an issue. `rowUnavailable` means that the row that should hold the reference was not
 * found, so nothing was read.
 */
type ScopeReferenceRead =
  | { readonly kind: 'rowUnavailable' | 'absent' }
  | { readonly kind: 'issue'; readonly issue: RowScopeIssue }
  | { readonly kind: 'selects'; readonly row: MountedRow }

const isHeldByChild = ({ selection }: ScopeSelection): boolean => selection.direction === 'childRefToAncestor'

/** Where the reference of a scope stands, and where it leads. */
const sidesOf = ({ selection, childRows, ancestorRows }: ReferenceScope) =>
  isHeldByChild(selection)
    ? { site: selection.child, holders: childRows, targets: ancestorRows }
    : { site: selection.ancestor, holders: ancestorRows, targets: childRows }

/** Follows the reference of the row that holds it. */
export function readReference(scope: ReferenceScope, row: MountedRow, origin?: RowOrigin): ScopeReferenceRead {
  const { site, holders, targets } = sidesOf(scope)
  // The row passed in is exchanged for the one that the holders' selection finds for its identity,
  // and the cell is read from that one.
  const holder = holders.rowWithIdentityOf(row, origin)?.instance
  if (holder === undefined) return { kind: 'rowUnavailable' }
  const { property } = scope.selection
  const properties = mountedSiteEffectiveProperties(site)
  const value = PropertyValueRead.effectiveValue(holder, property.id, properties)
  // This has to come before the string check, or an empty cell could be reported as a value of the
  // wrong kind instead of as missing or normally absent.
  if (PropertyValue.isUnsetStoredCell(property.type, value)) {
    return PropertyValueRead.isAbsenceNormal(property, holder, properties)
      ? { kind: 'absent' }
      : { kind: 'issue', issue: { kind: 'refValueMissing' } }
  }
  if (typeof value !== 'string') return { kind: 'issue', issue: { kind: 'refValueNotString' } }
  const found = targets.lookupExactId(value)
  switch (found.kind) {
    case 'unique':
      return { kind: 'selects', row: found.instance }
    case 'missing':
      return { kind: 'issue', issue: { kind: 'targetRowMissing' } }
    case 'ambiguous':
      return { kind: 'issue', issue: { kind: 'targetRowAmbiguous', ...candidatesAmong(found.instances, targets) } }
  }
}

export const unavailableRowIssue = (lookup: Exclude<RowLookup, { kind: 'unique' }>, rows: RowSelection) =>
  lookup.kind === 'missing'
    ? ({ kind: 'rowUnavailable' } as const)
    : ({ kind: 'rowUnavailable', ...candidatesAmong(lookup.instances, rows) } as const)

type ScopedPair = {
  readonly child: MountedRow
  readonly childOrigin?: RowOrigin | undefined
  readonly ancestor: MountedRow
  readonly ancestorOrigin?: RowOrigin | undefined
}

const ROW_UNAVAILABLE: Result<never, RowScopeIssue> = Result.failure({ kind: 'rowUnavailable' })

/** Whether a row belongs below the row of the ancestor. */
export function matchMasterDataRowScope(
  scope: ReferenceScope,
  { child, childOrigin, ancestor, ancestorOrigin }: ScopedPair,
): Result<boolean, RowScopeIssue> {
  const [holder, other] = isHeldByChild(scope.selection)
    ? [
        { row: child, origin: childOrigin },
        { row: ancestor, origin: ancestorOrigin },
      ]
    : [
        { row: ancestor, origin: ancestorOrigin },
        { row: child, origin: childOrigin },
      ]
  const read = readReference(scope, holder.row, holder.origin)
  const target = sidesOf(scope).targets.rowWithIdentityOf(other.row, other.origin)
  // A row missing on either side outranks an issue of the reference, so a broken reference is told
  // only when the other row is known.
  if (read.kind === 'rowUnavailable' || target === undefined) return ROW_UNAVAILABLE
  if (read.kind === 'issue') return Result.failure(read.issue)
  // Compares objects, not ids, since both sides come from the same target selection. A child that
  // stores `a` matches ancestor `a` and not ancestor `b`; an absent reference gives a plain false
  // without an issue.
  return Result.success(read.kind === 'selects' && read.row === target.instance)
}

/** Two rows pair exactly when their keys hold the same row. */
type RowScopeMatchKey =
  | { readonly kind: 'partner'; readonly row: MountedRow }
  | { readonly kind: 'none' }
  /** The row pairs with no row at all, and that is its own fault. */
  | { readonly kind: 'undecided'; readonly issue: RowScopeIssue }

export type ScopeSide = 'child' | 'ancestor'

/**
 * A partner is a row of the target side, whichever side is asked. Children that store `a` and the
 * ancestor `a` itself all get row `a`. If the ancestors hold the reference, an ancestor that
 * stores `c1` and the child `c1` both get row `c1`.
 */
export function rowScopeMatchKey(
  scope: ReferenceScope,
  side: ScopeSide,
  row: MountedRow,
  origin?: RowOrigin,
): RowScopeMatchKey {
  if (isHeldByChild(scope.selection) === (side === 'child')) {
    const read = readReference(scope, row, origin)
    if (read.kind === 'selects') return { kind: 'partner', row: read.row }
    if (read.kind === 'absent') return { kind: 'none' }
    return { kind: 'undecided', issue: read.kind === 'issue' ? read.issue : { kind: 'rowUnavailable' } }
  }
  // A target is its own partner, so this side never yields `none`.
  const found = sidesOf(scope).targets.rowWithIdentityOf(row, origin)
  return found === undefined
    ? { kind: 'undecided', issue: { kind: 'rowUnavailable' } }
    : { kind: 'partner', row: found.instance }
}

type ScopeMatches<Candidate> = {
  readonly matched: readonly Candidate[]
  readonly issues: readonly RowScopeIssue[]
}

/** The candidates below which a row belongs, in their order. */
export function matchScopeAncestors<Candidate extends RowWithOrigin>(
  scope: ReferenceScope,
  { instance: child, origin: childOrigin }: RowWithOrigin,
  candidates: readonly Candidate[],
): ScopeMatches<Candidate> {
  const matched: Candidate[] = []
  const issues: RowScopeIssue[] = []
  for (const candidate of candidates) {
    const { instance: ancestor, origin: ancestorOrigin } = candidate
    const match = matchMasterDataRowScope(scope, { child, childOrigin, ancestor, ancestorOrigin })
    // A failed candidate is not matched, but it leaves its reason. If the child holds a broken
    // reference, each candidate that is found adds the same issue, so three of them give three.
    if (match.kind === 'failure') issues.push(match.error)
    else if (match.value) matched.push(candidate)
  }
  return { matched, issues }
}

/** An inferred reference of an ancestor says nothing for a row in which it is empty: other relations decide. */
export const defersAtAncestorRow = (scope: ReferenceScope, { instance, origin }: RowWithOrigin): boolean =>
  !isHeldByChild(scope.selection) && readReference(scope, instance, origin).kind === 'absent'

type UndecidedEntry = { readonly entry: ExpandedEntry; readonly issue: RowScopeIssue }

/** Entries by the row to which their match key leads. */
type ReferencePartners = ReferenceScope & {
  /** They stand below no row. */
  readonly undecided: readonly UndecidedEntry[]
  readonly byPartner: ReadonlyMap<MountedRow, readonly ExpandedEntry[]>
}

/**
 * Selections and the property are compared by identity, so equal copies count as another scope and
 * get groups of their own.
 */
const isSameReferenceScope = (a: ReferenceScope, b: ReferenceScope): boolean =>
  a.childRows === b.childRows &&
  a.ancestorRows === b.ancestorRows &&
  a.selection.property === b.selection.property &&
  a.selection.selection.direction === b.selection.selection.direction &&
  isSameMountedTypeSite(a.selection.child, b.selection.child) &&
  isSameMountedTypeSite(a.selection.ancestor, b.selection.ancestor)

const noEntries = (): ExpandedEntry[] => []

/**
 * The list itself is the key. Groups once made for a scope are not refreshed, so entries added to
 * the list later would be overlooked.
 */
const partnersOfEntries = new WeakMap<readonly ExpandedEntry[], ReferencePartners[]>()

/** Made once for a list of entries, however many ancestor rows ask. */
function partnersOf(scope: ReferenceScope, entries: readonly ExpandedEntry[]): ReferencePartners {
  const known = entryOf(partnersOfEntries, entries, (): ReferencePartners[] => [])
  const same = known.find((partners) => isSameReferenceScope(partners, scope))
  if (same !== undefined) return same
  const undecided: UndecidedEntry[] = []
  const byPartner = new Map<MountedRow, ExpandedEntry[]>()
  for (const entry of entries) {
    const found = scope.childRows.lookupExactId(entry.rowId)
    const key: RowScopeMatchKey =
      found.kind === 'unique'
        ? rowScopeMatchKey(scope, 'child', found.instance)
        : { kind: 'undecided', issue: unavailableRowIssue(found, scope.childRows) }
    // Entries with the key `none` go into neither group: their reference is normally empty, so
    // they stand below no row here and no fault is told.
    if (key.kind === 'partner') entryOf(byPartner, key.row, noEntries).push(entry)
    else if (key.kind === 'undecided') undecided.push({ entry, issue: key.issue })
  }
  const partners = { ...scope, undecided, byPartner }
  known.push(partners)
  return partners
}

/**
 * The entries below an ancestor row. `refuse` is told why the ancestor row, or an entry, can be paired with no row at
 * all; of an entry only once, since it is the same below every ancestor row.
 */
export function entriesBelow(
  scope: ReferenceScope,
  entries: readonly ExpandedEntry[],
  ancestor: MountedRow,
  { told, refuse }: PairingFaults,
): readonly ExpandedEntry[] {
  // Without entries the ancestor is not even read, so its fault stays untold.
  if (entries.length === 0) return []
  const key = rowScopeMatchKey(scope, 'ancestor', ancestor)
  // The ancestor's fault is passed on at every call. The entries' own faults wait for an ancestor
  // whose key is decided.
  if (key.kind === 'undecided') {
    refuse(key.issue)
    return []
  }
  const { undecided, byPartner } = partnersOf(scope, entries)
  for (const { entry, issue } of undecided) {
    if (told.has(entry)) continue
    told.add(entry)
    refuse(issue, entry)
  }
  return key.kind === 'partner' ? (byPartner.get(key.row) ?? []) : []
}

/**
 * `told` is changed here and has to be shared by the calls that should not repeat a fault; with a
 * new set, every undecided entry would be told again.
 */
type PairingFaults = {
  readonly told: Set<ExpandedEntry>
  readonly refuse: (issue: RowScopeIssue, entry?: ExpandedEntry) => void
}

type AncestorsByPartner = ReferenceScope & {
  readonly byPartner: ReadonlyMap<MountedRow, readonly InstanceResolverRow[]>
}

const ancestorsOfRows = new WeakMap<RowSelection, AncestorsByPartner[]>()

/** The ancestor rows below which a row may belong. Rows whose reference leads nowhere have none. */
export function ancestorsPairableWith(
  scope: ReferenceScope,
  { instance, origin }: RowWithOrigin,
): readonly InstanceResolverRow[] {
  // The reason why a key leads nowhere is dropped here; a caller that needs it has to read the
  // reference itself.
  const key = rowScopeMatchKey(scope, 'child', instance, origin)
  if (key.kind !== 'partner') return []
  const known = entryOf(ancestorsOfRows, scope.ancestorRows, (): AncestorsByPartner[] => [])
  let ancestors = known.find((other) => isSameReferenceScope(other, scope))
  if (ancestors === undefined) {
    const byPartner = new Map<MountedRow, InstanceResolverRow[]>()
    // Ancestors without a partner are left out silently. Several can share one when they hold the
    // reference: two ancestors that store `c1` are both returned for child `c1`, in the order of
    // the selection.
    for (const row of scope.ancestorRows.rows) {
      const partner = rowScopeMatchKey(scope, 'ancestor', row.instance, row.origin)
      if (partner.kind === 'partner') entryOf(byPartner, partner.row, (): InstanceResolverRow[] => []).push(row)
    }
    ancestors = { ...scope, byPartner }
    known.push(ancestors)
  }
  return ancestors.byPartner.get(key.row) ?? []
}
