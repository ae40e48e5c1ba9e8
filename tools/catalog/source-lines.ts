import type { Report } from './problem.ts'

/** The order of the text columns in every file. */
export const LANGUAGES = ['en', 'ja', 'ko'] as const

export type Language = (typeof LANGUAGES)[number]

export type WrittenText = Readonly<Record<Language, string>>

/** A line that says something. */
export type SourceLine = {
  /** File and line, as in `services/stamina.txt:12`. */
  readonly at: string
  /** What stands before the texts, without indentation and comment; ">" for an explanation. */
  readonly head: string
  readonly text?: WrittenText
}

export type LineGroup = readonly [SourceLine, ...SourceLine[]]

/** Something that people read about, with its texts as far as they are written beside it. */
export type Described = {
  readonly at: string
  readonly title?: WrittenText
  /** One text for each paragraph. */
  readonly explanation: readonly WrittenText[]
}

/** A text for everything that bears its name. */
export type SharedText = Described & { readonly name: string }

const COMMENT = /(^|\s)#(\s.*)?$/
const COLUMN_SEPARATOR = /\s+\|\s+/

export const inEveryLanguage = (textIn: (language: Language) => string): WrittenText => ({
  en: textIn('en'),
  ja: textIn('ja'),
  ko: textIn('ko'),
})

export function readSourceLines(text: string, file: string, report: Report): SourceLine[] {
  return text.split(/\r?\n/).flatMap((raw, index) => {
    const at = `${file}:${index + 1}`
    const [head = '', ...columns] = raw.replace(COMMENT, '').trim().split(COLUMN_SEPARATOR)
    if (head === '') return []
    // An explanation begins with its English text.
    if (head.startsWith('>')) return [{ at, head: '>', text: readText([head.slice(1).trim(), ...columns], at, report) }]
    return [{ at, head, text: readText(columns, at, report) }]
  })
}

function readText(columns: readonly string[], at: string, report: Report): WrittenText | undefined {
  if (columns.length === 0) return undefined
  if (columns.length !== LANGUAGES.length) {
    report(at, `needs the texts "${LANGUAGES.join(' | ')}", has ${columns.length}`)
  }
  return inEveryLanguage((language) => columns[LANGUAGES.indexOf(language)] ?? '')
}

/** Cuts the lines before each one that starts a group; `before` belongs to none. */
export function groupLines(
  lines: readonly SourceLine[],
  startsGroup: (line: SourceLine) => boolean,
): { readonly before: readonly SourceLine[]; readonly groups: readonly LineGroup[] } {
  const before: SourceLine[] = []
  const groups: [SourceLine, ...SourceLine[]][] = []
  for (const line of lines) {
    if (startsGroup(line)) groups.push([line])
    else (groups.at(-1) ?? before).push(line)
  }
  return { before, groups }
}

/** The texts of a line and of the explanations among the lines that belong to it. */
export const describedBy = ({ at, text }: SourceLine, details: readonly SourceLine[]): Described => ({
  at,
  title: text,
  explanation: details.flatMap((line) => (line.head === '>' && line.text !== undefined ? [line.text] : [])),
})

/** The first of each name counts. */
export function byName<Entry extends { readonly at: string; readonly name: string }>(
  entries: readonly Entry[],
  report: Report,
): ReadonlyMap<string, Entry> {
  const named = new Map<string, Entry>()
  for (const entry of entries) {
    if (named.has(entry.name)) report(entry.at, `${entry.name} is declared twice`)
    else named.set(entry.name, entry)
  }
  return named
}

/** `belongs` tells by their heads which lines may stand there; without it none may. */
export function reportStrayLines(lines: readonly SourceLine[], report: Report, belongs?: RegExp): void {
  for (const { at, head } of lines) {
    if (!belongs?.test(head)) report(at, `"${head}" belongs to nothing above it`)
  }
}
