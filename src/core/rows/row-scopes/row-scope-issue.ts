import type { MountedRowIdentity } from '#core/model/instances/mounted-row.ts'
import type { DomainTypeInstanceId, InlineElementId, PackageId } from '#core/values/names/identifiers.ts'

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

export type RowScopeIssueKind =
  | 'refValueMissing'
  | 'refValueNotString'
  | 'targetRowMissing'
  | 'targetRowAmbiguous'
  | 'rowUnavailable'
  | 'ambiguousRefProperties'
  | 'ancestorNotInChain'
  | 'childMountUnavailable'
  | 'ancestorMountUnavailable'
  | 'propertyMissing'
  | 'notRef'
  | 'targetUnresolvable'
  | 'targetMismatch'
  | 'ancestorCycle'
  | 'ancestorMissing'

/** Why the rows of a resource cannot be paired with the rows of an ancestor. */
export type RowScopeIssue =
  | { readonly kind: Exclude<RowScopeIssueKind, 'targetRowAmbiguous' | 'rowUnavailable'> }
  | ({ readonly kind: 'targetRowAmbiguous' } & RowScopeCandidates)
  | ({ readonly kind: 'rowUnavailable' } & Partial<RowScopeCandidates>)
