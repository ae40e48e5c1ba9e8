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

/** Something wrong with a line of the source. */
export type Problem = {
  /** File and line, as in `services/stamina.txt:12`. */
  readonly at: string
  readonly message: string
  /** Only where a text is still to write. */
  readonly missing?: TextKind
}

/** Takes what keeps a line from being read. */
export type Report = (at: string, message: string) => void

export const formatProblem = ({ at, message }: Problem): string => `${at}: ${message}`

const byPlace = new Intl.Collator('en', { numeric: true })

/** In the order of files and lines. A line that several services include has its problems once. */
export function sortProblems(problems: readonly Problem[]): readonly Problem[] {
  const unique = new Map(problems.map((problem) => [formatProblem(problem), problem]))
  return [...unique].sort(([a], [b]) => byPlace.compare(a, b)).map(([, problem]) => problem)
}
