import { isSameSourceRow, matchElementHosts } from '#core/deploy/reads/element-hosts.ts'
import {
  defersAtAncestorRow,
  matchMasterDataRowScope,
  type ScopeRows,
} from '#core/deploy/reads/row-filter/reference-match.ts'
import { candidatesOf } from '#core/deploy/reads/row-filter/row-scope-warnings.ts'
import type { RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { AncestorRowRule } from '#core/rows/row-scopes/ancestor-row-rule.ts'
import type { RowScopeIssue } from '#core/rows/row-scopes/row-scope-issue.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'

/** How the rows of two resources pair, one of which stands above the other. */
export type AncestorEdge = { readonly rule: AncestorRowRule; readonly rows: ScopeRows }

type RowPairVerdict = Result<boolean, RowScopeIssue>

export const matchAncestorRow = (
  { rule, rows }: AncestorEdge,
  child: RowWithOrigin,
  ancestor: RowWithOrigin,
): RowPairVerdict =>
  child.origin === undefined || ancestor.origin === undefined
    ? Result.failure({ kind: 'rowUnavailable', ...candidatesOf([child, ancestor]) })
    : matchSourcedRows(rule, rows, child, ancestor)

export function matchSourcedRows(
  rule: AncestorRowRule,
  rows: ScopeRows,
  child: RowWithOrigin,
  ancestor: RowWithOrigin,
): RowPairVerdict {
  switch (rule.kind) {
    case 'refused':
      return Result.failure(rule.issue)
    case 'unconstrained':
      return Result.success(true)
    case 'reference': {
      const scope = { ...rows, selection: rule.selection }
      if (rule.inferred && defersAtAncestorRow(scope, ancestor)) return Result.success(true)
      return matchMasterDataRowScope(scope, {
        child: child.instance,
        childOrigin: child.origin,
        ancestor: ancestor.instance,
        ancestorOrigin: ancestor.origin,
      })
    }
    case 'sameSource':
      return Result.success(isSameSourceRow(child, ancestor))
    case 'elementHost': {
      const isHeld = matchElementHosts(child, ancestor)
      return isHeld === undefined ? matchSourcedRows(rule.otherwise, rows, child, ancestor) : Result.success(isHeld)
    }
    default:
      return assertNever(rule)
  }
}
