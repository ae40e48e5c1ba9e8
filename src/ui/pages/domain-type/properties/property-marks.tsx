import type { Finding } from '#core/validation/packages/findings.ts'
import { DiagnosticBadge } from '#ui/kit/status/diagnostic-badge.tsx'
import type { Severity } from '#ui/kit/status/status-tokens.ts'
import type { FindingWording } from '#ui/shell/hooks/use-finding-wording.ts'

/** What is wrong with a property, in words, and the cell that has to change. */
export type PropertyMarks = {
  readonly severity: Severity
  readonly summary: string
  readonly details: readonly string[]
  readonly cell: 'name' | 'type' | 'binding' | undefined
}

export function propertyMarks(
  findings: readonly Finding[],
  { findingLine }: FindingWording,
): PropertyMarks | undefined {
  const [first, ...others] = findings
  if (first === undefined) return undefined
  return {
    severity: first.tier === 'notice' ? 'info' : first.tier,
    summary: findingLine(first),
    details: others.map(findingLine),
    cell: cellOf(first),
  }
}

/** Nothing when another page ends the finding. */
function cellOf({ family, source }: Finding): PropertyMarks['cell'] {
  if (family === 'unboundHint') return 'binding'
  if (family === 'typeDefinition') return 'type'
  if (family !== 'typeIssue' || source.kind !== 'authoredTypeInvalid' || !('code' in source.error)) return undefined
  const { code } = source.error
  if (code === 'duplicatePropertyName' || code === 'reservedPropertyName') return 'name'
  return code.includes('Hint') || code === 'localizedStringRequiresAssetDelivery' ? 'binding' : 'type'
}

export const PropertyMark = ({ marks: { severity, summary, details } }: { marks: PropertyMarks; tabIndex: number }) => (
  <DiagnosticBadge severity={severity} summary={summary} details={[...details]} testId="property-finding" />
)
