import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { REF_SEVERITY } from '#core/rows/checks/validation-tiers.ts'
import { Finding } from '#core/validation/packages/findings.ts'
import type { RowMark } from './built-marks.ts'
import type { MasterRow } from './display-order.ts'

type ErrorSummaryEntry = {
  readonly finding: RowMark
  /** Of the row among those that are given; nothing for a row that is not shown. */
  readonly rowIdx?: number
}

/** The findings of a table, the gravest first and then from the upper row to the lower. */
export function buildErrorSummaryEntries(
  errors: readonly RowMark[],
  rows: readonly MasterRow[],
): readonly ErrorSummaryEntry[] {
  const places = new Map(rows.flatMap(({ findings }, index) => findings.map((finding) => [finding, index] as const)))
  return errors
    .map((finding): ErrorSummaryEntry => {
      const rowIdx = places.get(finding)
      return { finding, ...(rowIdx !== undefined && { rowIdx }) }
    })
    .sort(
      (a, b) =>
        REF_SEVERITY[b.finding.tier] - REF_SEVERITY[a.finding.tier] ||
        (a.rowIdx ?? rows.length) - (b.rowIdx ?? rows.length),
    )
}

/** As lists and tips word it. */
export const cellFinding = (source: RowMark, subject: ProblemSubject): Finding =>
  'built' in source ? source.built : Finding.of({ family: 'cell', subject, tier: source.tier, source })
