import type { GradedCellError } from '#core/rows/checks/cell-causes.ts'
import type { Severity } from '#ui/kit/status/status-tokens.ts'
import type { BuiltMark, RowMark } from '#ui/pages/master-data-grid/rows/built-marks.ts'

/** Positions in lists, ids of properties and names of request fields. */
type PaneStep = string | number

/** What is wrong with a value, with the way to its place inside the value. */
export type PaneFinding = {
  readonly text: string
  readonly severity: Severity
  readonly path: readonly PaneStep[]
}

export const paneFindingOf = (finding: RowMark, text: string): PaneFinding => ({
  text,
  severity: finding.tier === 'notice' ? 'info' : finding.tier,
  path: 'built' in finding ? placeOfBuild(finding) : placeInCell(finding),
})

const placeOfBuild = ({ path: [, ...steps] }: BuiltMark): readonly PaneStep[] =>
  steps.map((step) => ('index' in step ? step.index : step.propertyId))

function placeInCell({ element, inlineMember, cause }: GradedCellError): readonly PaneStep[] {
  const steps = element?.path ?? []
  const lists = steps.flatMap(({ listPropertyId, index }, level) => (level === 0 ? [index] : [listPropertyId, index]))
  // An element of a plain list names its list once more.
  const property = element?.propertyId === steps.at(-1)?.listPropertyId ? undefined : element?.propertyId
  return [
    ...lists,
    ...(property === undefined ? [] : [property]),
    ...(inlineMember?.path ?? []).map(({ propertyId }) => propertyId),
    ...(cause.kind === 'storedActionInvalid' ? cause.issue.path : []),
  ]
}

const NO_FINDINGS: readonly PaneFinding[] = []

/** What is wrong below a step, seen from there. */
export function findingsBelow(findings: readonly PaneFinding[], step: PaneStep): readonly PaneFinding[] {
  if (findings.length === 0) return NO_FINDINGS
  return findings.filter(({ path }) => path[0] === step).map((finding) => ({ ...finding, path: finding.path.slice(1) }))
}

/** What no step below can show: it stands at the value itself. */
export function findingsHere(
  findings: readonly PaneFinding[],
  isShownBelow: (step: PaneStep) => boolean = () => false,
): readonly PaneFinding[] {
  if (findings.length === 0) return NO_FINDINGS
  return findings.filter(({ path: [step] }) => step === undefined || !isShownBelow(step))
}
