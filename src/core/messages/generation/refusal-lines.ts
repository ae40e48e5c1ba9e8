import type { FailurePlace, PackageGenerationFailure } from '#codegen/components/planning/generation-scope.ts'
import type { GenerationOutcome } from '#codegen/emit/run/generation-outcome.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { deployLineText, faultLines } from '#core/messages/deploy/deploy-lines.ts'
import { applicationErrorParts, lineOf } from '#core/messages/errors/application-error-texts.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { placedText, placeText } from '#core/messages/findings/finding-places.ts'
import { findingText } from '#core/messages/findings/finding-text.ts'
import { textLine } from '#core/messages/findings/wording-table.ts'
import type { Project } from '#core/model/project/project.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { isStoppingCode } from '#core/project-report/effects.ts'
import { packageReport } from '#core/project-report/package-report.ts'
import { faultsOfFindings } from '#core/validation/deployment/deploy-fault.ts'
import { findingKey } from '#core/validation/identities/finding-key.ts'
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

type RefusedRun = Extract<GenerationOutcome, { readonly kind: 'failure' }>

/** Why a run gave no code. What several packages can mend is told once. */
export function generationRefusalLines({ error, failures }: RefusedRun, names: FindingNames): readonly RefusalLine[] {
  if (failures.length === 0) return [{ text: lineOf(applicationErrorParts(error, names), names), subjects: [] }]
  return failureLines(failures, names)
}

type JudgedRefusal = { readonly project: Project; readonly catalog: Catalog; readonly run: RefusedRun }

/** The same in the words of the pages: the errors of the report that stop the code. */
export function stoppingErrorLines(judged: JudgedRefusal, names: FindingNames): readonly RefusalLine[] {
  const refused = new Set(
    judged.run.failures.flatMap(({ findings = [] }) =>
      findings.map(({ subject, source }) => findingKey(subject, source)),
    ),
  )
  const errors = Array.from(judged.project).flatMap((pkg) => {
    const { subjects, findingsOf } = packageReport({ ...judged, pkg })
    return subjects
      .flatMap(findingsOf)
      .filter((finding) => isStoppingCode(finding, judged) || (finding.tier === 'error' && refused.has(finding.key)))
  })
  // The project as a whole can be refused, too.
  if (judged.run.failures.length === 0 || errors.length === 0) return generationRefusalLines(judged.run, names)
  // What only the generator finds, it tells with all places that are involved.
  const { found = [], checked = [] } = Object.groupBy(errors, ({ family }) =>
    family === 'generation' ? 'found' : 'checked',
  )
  const own = new Set(found.map(({ source }) => ('error' in source ? source.error : undefined)))
  return [
    ...failureLines(
      judged.run.failures.filter(({ error }) => own.has(error)),
      names,
    ),
    ...findingLines(checked, names),
  ]
}

const findingLines = (findings: readonly Fault[], names: FindingNames): readonly RefusalLine[] =>
  faultLines(faultsOfFindings(findings), names).map((line) => ({
    text: deployLineText(line, names, 'package'),
    subjects: [line.place.subject],
    finding: line.finding,
  }))

/** What packages refuse, as the generator tells it. */
export function failureLines(
  failures: readonly PackageGenerationFailure[],
  names: FindingNames,
): readonly RefusalLine[] {
  const { told = [], untold = [] } = Object.groupBy(failures, ({ findings }) => (findings ? 'told' : 'untold'))
  const lines = [
    ...untold.map((failure) => refusalLine(failure, names)),
    ...findingLines(
      told.flatMap(({ findings = [] }) => findings),
      names,
    ),
  ]
  return [...new Map(lines.map((line) => [JSON.stringify([line.text, line.subjects]), line])).values()]
}

function refusalLine(failure: PackageGenerationFailure, names: FindingNames): RefusalLine {
  const subjects = ProblemSubject.distinct(failure.subjects)
  const places = failure.places ?? subjects.map((subject): FailurePlace => ({ subject }))
  const about = names.list([...new Set(places.map((place) => placeName(place, names)))])
  const text = outsideText(failure, places, names) ?? lineOf(applicationErrorParts(failure.error, names), names)
  return { text: placedText(about, text, names.t), subjects, place: places[0] }
}

/** What only packages of others can mend is told with the remedy that the pages have. */
function outsideText(
  { error }: PackageGenerationFailure,
  places: readonly FailurePlace[],
  names: FindingNames,
): string | undefined {
  const [first] = places
  if (first === undefined || !places.every(({ subject }) => names.isAdded(subject.packageId))) return undefined
  const { subject, inside } = first
  return textLine(
    findingText({ family: 'generation', subject, source: { error, ...(inside && { inside }) } }, names),
    names.t,
  )
}

const placeName = (place: FailurePlace, names: FindingNames): string =>
  place.inside === undefined ? names.subject(place.subject) : placeText(place, names, 'package')
