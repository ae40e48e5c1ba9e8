import type { AuthoredRowScope, MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import type { MatchedRowScope, RowScopeContext } from '#core/rows/row-scopes/matched-row-scope.ts'
import { collectMasterDataRowScopeCandidates } from '#core/rows/row-scopes/row-scope-candidates.ts'

/** Which rows of its type a resource takes. */
export type RowScopeOption = {
  readonly key: string
  /** Absent where the system decides. */
  readonly selection?: AuthoredRowScope
  /** The reference by which the rows are found, and the resource above that it leads to. */
  readonly scope?: MatchedRowScope
}

export const rowScopeOptionKey = (selection: MasterDataRowSelection | undefined): string => {
  if (selection === undefined) return 'automatic'
  if (selection.kind === 'allRows') return selection.kind
  const { kind, ...fields } = selection
  return [kind, ...Object.values(fields)].join('/')
}

/** Only those with which rows are found; one that the resource has and that no longer works is told by its findings. */
export const rowScopeOptions = (context: RowScopeContext): readonly RowScopeOption[] => [
  { key: rowScopeOptionKey(undefined) },
  { key: rowScopeOptionKey({ kind: 'allRows' }), selection: { kind: 'allRows' } },
  ...collectMasterDataRowScopeCandidates(context).map((scope) => ({
    key: rowScopeOptionKey(scope.selection),
    selection: scope.selection,
    scope,
  })),
]
