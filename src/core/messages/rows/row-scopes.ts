import { type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { RowScopeCandidateRow, RowScopeIssue } from '#core/rows/row-scopes/row-scope-issue.ts'

const rowsIn = ({ candidateRows = [] }: { readonly candidateRows?: readonly RowScopeCandidateRow[] }) => ({
  rows: [...new Set(candidateRows.map(({ rowId }) => rowId))],
})

const ROW_SCOPES: WordingTable<'findings:rowScope', RowScopeIssue, 'kind'> = {
  refValueMissing: ['enterValue'],
  refValueNotString: ['chooseRow'],
  targetRowMissing: ['chooseRow'],
  targetRowAmbiguous: ['giveOwnIds', rowsIn],
  rowUnavailable: ['giveOwnIds', (issue) => ({ ...rowsIn(issue), context: issue.candidateRows ? 'named' : undefined })],
  ambiguousRefProperties: ['chooseRowsTogether'],
  ancestorNotInChain: ['chooseRowsTogether'],
  childMountUnavailable: ['chooseRowType'],
  ancestorMountUnavailable: ['chooseRowsTogether'],
  propertyMissing: ['chooseRowsTogether'],
  notRef: ['chooseRowsTogether'],
  targetUnresolvable: ['chooseRowsTogether'],
  targetMismatch: ['chooseRowsTogether'],
  ancestorCycle: ['addElsewhere'],
  ancestorMissing: ['addElsewhere'],
}

/** Why nobody can tell which rows of a resource belong to which rows of its parent. */
export const wordRowScope = wordedBy('findings:rowScope', ROW_SCOPES, ({ kind }: RowScopeIssue) => kind)
