import type { GenerationOutcome } from '#codegen/emit/run/generation-outcome.ts'
import { findingUrl } from '#core/messages/findings/finding-fields.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { placeUrl } from '#core/messages/findings/finding-places.ts'
import { generationRefusalLines } from '#core/messages/generation/refusal-lines.ts'
import { groupWarnings } from '#core/messages/generation/warning-groups.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import type { ShownGeneration } from '#ui/shell/generation/use-code-generator.ts'

type ToldLines = { readonly errors: readonly DiagnosticLine[]; readonly warnings: readonly DiagnosticLine[] }

const NOTHING: ToldLines = { errors: [], warnings: [] }

/** Worded once for all packages, as long as the names stay. */
const linesOfOutcomes = new WeakMap<GenerationOutcome, { readonly names: FindingNames; readonly lines: OutcomeLines }>()

type OutcomeLines = {
  readonly errors: readonly (DiagnosticLine & { readonly packageIds: readonly PackageId[] })[]
  readonly warnings: ReadonlyMap<PackageId, readonly DiagnosticLine[]>
}

/** What keeps the package from being generated, and what differs in the game. Refusals of the whole project belong to all. */
export function linesOfPackage(
  { last }: ShownGeneration,
  packageId: PackageId,
  names: FindingNames | undefined,
): ToldLines {
  if (last === undefined || names === undefined) return NOTHING
  const { errors, warnings } = linesOf(last.outcome, names)
  return {
    errors: errors.filter(({ packageIds }) => packageIds.length === 0 || packageIds.includes(packageId)),
    warnings: warnings.get(packageId) ?? [],
  }
}

/** All that kept a run from giving code. */
export const errorLinesOf = (outcome: GenerationOutcome, names: FindingNames): readonly DiagnosticLine[] =>
  linesOf(outcome, names).errors

function linesOf(outcome: GenerationOutcome, names: FindingNames): OutcomeLines {
  const known = linesOfOutcomes.get(outcome)
  if (known?.names === names) return known.lines
  const refused = outcome.kind === 'failure' ? generationRefusalLines(outcome, names) : []
  const lines: OutcomeLines = {
    errors: refused.map(({ text, subjects, place, finding }) => ({
      // Types of two packages can have one name.
      key: JSON.stringify([text, subjects]),
      severity: 'error',
      message: text,
      to: finding ? findingUrl(finding, names) : place && placeUrl(place),
      packageIds: subjects.map(({ packageId }) => packageId),
    })),
    warnings: new Map(
      groupWarnings(outcome.warnings, names).map((group) => [
        group.packageId,
        group.lines.map(({ text, subject }) => ({
          key: text,
          severity: 'warning',
          message: text,
          to: subject && placeUrl({ subject }),
        })),
      ]),
    ),
  }
  linesOfOutcomes.set(outcome, { names, lines })
  return lines
}
