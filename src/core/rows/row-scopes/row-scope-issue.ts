import type { MountedRowIdentity } from '#core/model/instances/mounted-row.ts'
import type { DomainTypeInstanceId, InlineElementId, PackageId } from '#core/values/names/identifiers.ts'

/** Where a message sends the reader to mend a row scope. */
export type RowScopeRepair =
  | 'rowValue'
  | 'matchingRows'
  | 'rowIds'
  | 'chooseSelection'
  | 'referenceTarget'
  /** The reason says it itself. */
  | 'inReason'

/** A row that the scope could mean. */
export type RowScopeCandidateRow = {
  readonly rowId: DomainTypeInstanceId | InlineElementId
  readonly identity: MountedRowIdentity
  readonly ownerPackageIds: readonly PackageId[]
}

export type RowScopeCandidates = {
  /** The first of them: as many rows as there are may share an id, and each of these has the same issue. */
  readonly candidateRows: readonly RowScopeCandidateRow[]
  /** Of all. */
  readonly candidateCount: number
}

const REPAIRS = {
  refValueMissing: 'rowValue',
  refValueNotString: 'rowValue',
  targetRowMissing: 'rowValue',
  targetRowAmbiguous: 'matchingRows',
  rowUnavailable: 'rowIds',
  ambiguousRefProperties: 'chooseSelection',
  ancestorNotInChain: 'chooseSelection',
  childMountUnavailable: 'chooseSelection',
  ancestorMountUnavailable: 'chooseSelection',
  propertyMissing: 'chooseSelection',
  notRef: 'chooseSelection',
  targetUnresolvable: 'chooseSelection',
  targetMismatch: 'chooseSelection',
  ancestorCycle: 'inReason',
  ancestorMissing: 'inReason',
} as const satisfies Record<string, RowScopeRepair>

export type RowScopeIssueKind = keyof typeof REPAIRS

/** Why the rows of a resource cannot be paired with the rows of an ancestor. */
export type RowScopeIssue =
  | { readonly kind: Exclude<RowScopeIssueKind, 'targetRowAmbiguous' | 'rowUnavailable'> }
  | ({ readonly kind: 'targetRowAmbiguous' } & RowScopeCandidates)
  | ({ readonly kind: 'rowUnavailable' } & Partial<RowScopeCandidates>)
