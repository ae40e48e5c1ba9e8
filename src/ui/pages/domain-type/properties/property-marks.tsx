import type { PropertyOwner } from '#core/editing/domain-type/commands/properties.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { propertyPathOf } from '#core/validation/types/type-editor-issues.ts'
import { DiagnosticBadge } from '#ui/kit/status/diagnostic-badge.tsx'
import type { Severity } from '#ui/kit/status/status-tokens.ts'
import type { FindingWording } from '#ui/shell/hooks/use-finding-wording.ts'

/** What is wrong with a property, in words, and the cell that has the error. */
export type PropertyMarks = {
  readonly severity: Severity
  readonly summary: string
  readonly details: readonly string[]
  readonly cell: 'name' | 'type' | 'binding' | undefined
}

/** The owner is the type, or the list at this path of it whose elements have the property. */
export function propertyMarks(
  findings: readonly Finding[],
  { findingLine }: FindingWording,
  { propertyPath }: Pick<PropertyOwner, 'propertyPath'>,
): PropertyMarks | undefined {
  const [first, ...others] = findings
  if (first === undefined) return undefined
  return {
    severity: first.tier === 'notice' ? 'info' : first.tier,
    summary: findingLine(first),
    details: others.map(findingLine),
    cell: first.tier === 'error' ? cellOf(first, propertyPath?.length ?? 0) : undefined,
  }
}

/** Nothing when another page ends the finding. */
function cellOf(finding: Finding, ownerDepth: number): PropertyMarks['cell'] {
  const { family, source } = finding
  // What is wrong inside the elements of a list is mended behind its type.
  if (propertyPathOf(finding).length > ownerDepth + 1) return 'type'
  if (family === 'typeDefinition') return 'type'
  if (family !== 'typeIssue') return undefined
  // The same faults, of properties of list elements.
  const isOfDeclaration = source.kind === 'authoredTypeInvalid' || source.kind === 'inlineElementSchemaInvalid'
  if (!isOfDeclaration || !('code' in source.error)) return undefined
  const { code } = source.error
  if (code === 'duplicatePropertyName' || code === 'reservedPropertyName') return 'name'
  return code.includes('Hint') || code === 'localizedStringRequiresAssetDelivery' ? 'binding' : 'type'
}

export const PropertyMark = ({ marks: { severity, summary, details } }: { marks: PropertyMarks; tabIndex: number }) => (
  <DiagnosticBadge severity={severity} summary={summary} details={[...details]} testId="property-finding" />
)
