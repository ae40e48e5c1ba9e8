/** Kinds of text, in the order in which they are counted. */
export const TEXT_KINDS = [
  'model titles',
  'model explanations',
  'shared texts',
  'property texts',
  'value labels',
  'action titles',
  'parameter texts',
] as const

export type TextKind = (typeof TEXT_KINDS)[number]

/** Something wrong with a line of the source: its structure, the style of its text, or a text still to write. */
export type Problem = {
  readonly kind: 'structure' | 'style' | TextKind
  /** File and line, as in `services/stamina.txt:12`. */
  readonly at: string
  readonly message: string
}

/** Takes what keeps a line from being read. */
export type Report = (at: string, message: string) => void

/**
 * Off only while texts are being written: a missing one then reads as its identifier, and the compiled catalog may
 * stand behind its source.
 */
export const TEXTS_ARE_COMPLETE: boolean = true

/** Whether the catalog is not written because of the problem. */
export const isRefused = ({ kind }: Problem): boolean => TEXTS_ARE_COMPLETE || kind === 'structure'

export const formatProblem = ({ at, message }: Problem): string => `${at}: ${message}`

const byPlace = new Intl.Collator('en', { numeric: true })

/** In the order of files and lines. A line that several services include has its problems once. */
export function sortProblems(problems: readonly Problem[]): readonly Problem[] {
  const unique = new Map(problems.map((problem) => [formatProblem(problem), problem]))
  return [...unique].sort(([a], [b]) => byPlace.compare(a, b)).map(([, problem]) => problem)
}
