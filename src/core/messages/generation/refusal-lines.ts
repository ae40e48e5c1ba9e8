import type { GenerationOutcome } from '#codegen/emit/run/generation-outcome.ts'
import { applicationErrorParts, lineOf } from '#core/messages/errors/application-error-texts.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'

export type RefusalLine = {
  /** What is wrong, with the name of what it is about. */
  readonly text: string
  /** Where it can be mended. */
  readonly subjects: readonly ProblemSubject[]
}

/** Why a run gave no code. What several packages can mend is told once. */
export function generationRefusalLines(
  { error, failures }: Extract<GenerationOutcome, { readonly kind: 'failure' }>,
  names: FindingNames,
): readonly RefusalLine[] {
  if (failures.length === 0) return [{ text: lineOf(applicationErrorParts(error, names), names), subjects: [] }]
  const lines = failures.map((failure): RefusalLine => {
    const subjects = new Map(failure.subjects.map((subject) => [ProblemSubject.toKeyString(subject), subject]))
    const about = names.list([...new Set(Array.from(subjects.values(), names.subject))])
    const text = lineOf(applicationErrorParts(failure.error, names), names)
    return { text: about === '' ? text : `${about}: ${text}`, subjects: [...subjects.values()] }
  })
  return [...new Map(lines.map((line) => [line.text, line])).values()]
}
