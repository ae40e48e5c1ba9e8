import type { GenerationOutcome } from '#codegen/emit/run/generation-outcome.ts'
import { deployLineText, faultLines } from '#core/messages/deploy/deploy-lines.ts'
import { findingUrl } from '#core/messages/findings/finding-fields.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { placeUrl } from '#core/messages/findings/finding-places.ts'
import { generationRefusalLines } from '#core/messages/generation/refusal-lines.ts'
import { codeWarningsIn, type GenerationFindings } from '#core/project-report/generation/generation-findings.ts'
import { faultsOfFindings } from '#core/validation/deployment/deploy-fault.ts'
import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'

type LineOfPackages = DiagnosticLine & { readonly packageIds: readonly PackageId[] }

/** Worded once for all packages, as long as the names stay. */
const errorLines = new WeakMap<FindingNames, WeakMap<GenerationOutcome, readonly LineOfPackages[]>>()
const warningLines = new WeakMap<FindingNames, WeakMap<GenerationFindings, WarningLines>>()

type WarningLines = ReadonlyMap<PackageId, readonly DiagnosticLine[]>

/** All that kept a run from giving code. */
export const errorLinesOf = (outcome: GenerationOutcome, names: FindingNames): readonly LineOfPackages[] =>
  cachedComputeWeakPair(errorLines, names, outcome, () =>
    (outcome.kind === 'failure' ? generationRefusalLines(outcome, names) : []).map(
      ({ text, subjects, place, finding }) => ({
        // Types of two packages can have one name.
        key: JSON.stringify([text, subjects]),
        severity: 'error',
        message: text,
        to: finding ? findingUrl(finding, names) : place && placeUrl(place),
        packageIds: subjects.map(({ packageId }) => packageId),
      }),
    ),
  )

/** What keeps the package from being generated. Refusals of the whole project belong to all. */
export const errorLinesOfPackage = (
  outcome: GenerationOutcome,
  packageId: PackageId,
  names: FindingNames,
): readonly DiagnosticLine[] =>
  errorLinesOf(outcome, names).filter(({ packageIds }) => packageIds.length === 0 || packageIds.includes(packageId))

/** What differs in the game, as the project report tells it. */
export const warningLinesOf = (findings: GenerationFindings, names: FindingNames): WarningLines =>
  cachedComputeWeakPair(warningLines, names, findings, () => {
    const lines = faultLines(faultsOfFindings(codeWarningsIn(findings)), names)
    return new Map(
      Array.from(
        Map.groupBy(lines, ({ place }) => place.subject.packageId),
        ([packageId, ofPackage]) => [
          packageId,
          ofPackage.map((line) => ({
            key: line.key,
            severity: 'warning',
            message: deployLineText(line, names, 'package'),
            to: line.finding && findingUrl(line.finding, names),
          })),
        ],
      ),
    )
  })
