import { CREDENTIAL_FIELDS } from '#core/catalog/values/credential-fields.ts'
import { redactText } from '#core/catalog/values/without-secrets.ts'
import type { StackEvent } from '#core/contract/backend.ts'
import { parseJson } from '#core/values/json/parse-json.ts'

/** Shorter ones occur in ordinary words. */
const MIN_LENGTH = 4

/** How a template says that a field has no value; the word also stands in many messages. */
const ABSENT = 'null'

/** Members of properties begin with a capital letter. */
const NAMES = Array.from(CREDENTIAL_FIELDS, (name) => `[${name[0]}${name[0]?.toUpperCase()}]${name.slice(1)}`)

const MEMBER = new RegExp(`^( *(?:- )?)(?:${NAMES.join('|')}): ?(.*)$`, 'gm')

/** The value stands on the lines below, which are indented deeper. */
const STANDS_BELOW = /^(?:[|>].*)?$/

/** The credentials in the text of a deploy template, longest first, each line of a long one by itself. */
export function credentialsIn(template: string): readonly string[] {
  const found = new Set<string>()
  for (const { index, 0: line, 1: indent = '', 2: inline = '' } of template.matchAll(MEMBER)) {
    const lines = STANDS_BELOW.test(inline) ? linesBelow(template, index + line.length, indent.length) : [inline]
    for (const text of lines) {
      const value = unquoted(text.trim().replace(/^- /, ''))
      if (typeof value === 'string' && value !== ABSENT && value.length >= MIN_LENGTH) found.add(value)
    }
  }
  return [...found].sort((a, b) => b.length - a.length)
}

/** Files that people have written quote texts in either way. */
function unquoted(written: string): unknown {
  if (written.startsWith('"')) return parseJson(written)
  return written.startsWith("'") ? written.slice(1, -1).replaceAll("''", "'") : written
}

function linesBelow(text: string, start: number, indentation: number): readonly string[] {
  const lines: string[] = []
  const nextLine = /\n( *)(.*)/y
  nextLine.lastIndex = start
  for (let next = nextLine.exec(text); next !== null; next = nextLine.exec(text)) {
    const [, indent = '', line = ''] = next
    if (line !== '' && indent.length <= indentation) break
    lines.push(line)
  }
  return lines
}

/** What the backend tells of a stack. It may quote the template that it was given. */
export function eventsWithoutCredentials(events: readonly StackEvent[], template: string): readonly StackEvent[] {
  if (events.length === 0) return events
  const credentials = credentialsIn(template)
  return events.map((event) => ({ ...event, message: redactText(event.message, credentials) }))
}
