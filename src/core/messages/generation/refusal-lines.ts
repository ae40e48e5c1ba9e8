import type { FailurePlace, PackageGenerationFailure } from '#codegen/components/planning/generation-scope.ts'
import type { GenerationOutcome } from '#codegen/emit/run/generation-outcome.ts'
import { deployLineText, faultLines } from '#core/messages/deploy/deploy-lines.ts'
import { applicationErrorParts, lineOf } from '#core/messages/errors/application-error-texts.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { placedText, placeText } from '#core/messages/findings/finding-places.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { faultsOfFindings } from '#core/validation/deployment/deploy-fault.ts'
import type { Fault } from '#core/validation/packages/findings.ts'

type RefusalLine = {
  /** What is wrong, with the name of what it is about. */
  readonly text: string
  /** Where it can be mended. */
  readonly subjects: readonly ProblemSubject[]
  /** To which the way leads. */
  readonly place?: FailurePlace | undefined
  /** What the pages tell of it: the way leads where they lead. */
  readonly finding?: Fault | undefined
}

/** Why a run gave no code. What several packages can mend is told once. */
export function generationRefusalLines(
  { error, failures }: Extract<GenerationOutcome, { readonly kind: 'failure' }>,
  names: FindingNames,
): readonly RefusalLine[] {
  if (failures.length === 0) return [{ text: lineOf(applicationErrorParts(error, names), names), subjects: [] }]
  return failureLines(failures, names)
}

/** The same for what packages refuse. */
export function failureLines(
  failures: readonly PackageGenerationFailure[],
  names: FindingNames,
): readonly RefusalLine[] {
  const { told = [], untold = [] } = Object.groupBy(failures, ({ findings }) => (findings ? 'told' : 'untold'))
  const faults = faultsOfFindings(told.flatMap(({ findings = [] }) => findings))
  const lines = [
    ...untold.map((failure) => refusalLine(failure, names)),
    ...faultLines(faults, names).map((line) => ({
      text: deployLineText(line, names, 'package'),
      subjects: [line.place.subject],
      finding: line.finding,
    })),
  ]
  return [...new Map(lines.map((line) => [JSON.stringify([line.text, line.subjects]), line])).values()]
}

function refusalLine(failure: PackageGenerationFailure, names: FindingNames): RefusalLine {
  const subjects = ProblemSubject.distinct(failure.subjects)
  const places = failure.places ?? subjects.map((subject): FailurePlace => ({ subject }))
  const about = names.list([...new Set(places.map((place) => placeName(place, names)))])
  const text = lineOf(applicationErrorParts(failure.error, names), names)
  return { text: placedText(about, text, names.t), subjects, place: places[0] }
}

const placeName = (place: FailurePlace, names: FindingNames): string =>
  place.inside === undefined ? names.subject(place.subject) : placeText(place, names, 'package')
