/** Changes single values of a JSON text and leaves all else as people have laid it out. */

type Path = readonly (string | number)[]
type Span = { readonly start: number; readonly end: number }

/** Where each value stands, the inner ones before those around them. */
function valueSpans(text: string): ReadonlyMap<string, Span> {
  const spans = new Map<string, Span>()
  let place = 0
  const skipBlanks = (): void => {
    while (/\s/.test(text[place] ?? '')) place += 1
  }
  const readToken = (): string => {
    const token = /"(?:[^"\\]|\\.)*"|[^\s,\]}:]+/y
    token.lastIndex = place
    const [found = ''] = token.exec(text) ?? []
    place += found.length
    return found
  }
  function readValue(path: Path): void {
    skipBlanks()
    const start = place
    const isList = text[place] === '['
    if (isList || text[place] === '{') {
      place += 1
      for (let index = 0; ; index += 1) {
        skipBlanks()
        if (text[place] === ',') place += 1
        skipBlanks()
        if (place >= text.length || text[place] === '}' || text[place] === ']') break
        const key: string | number = isList ? index : JSON.parse(readToken())
        skipBlanks()
        if (!isList) place += 1
        readValue([...path, key])
      }
      place += 1
    } else readToken()
    spans.set(JSON.stringify(path), { start, end: place })
  }
  readValue([])
  return spans
}

const spliced = (text: string, { start, end }: Span, part: string): string =>
  text.slice(0, start) + part + text.slice(end)

/** `text` is valid JSON and has a value there. */
export function withValue(text: string, path: Path, value: unknown): string {
  const span = valueSpans(text).get(JSON.stringify(path))
  return span === undefined ? text : spliced(text, span, JSON.stringify(value))
}

/** Adds a value behind the last one of the object or list at the path; for a list without its key. */
export function withAddedValue(text: string, path: Path, key: string | undefined, value: unknown): string {
  const spans = valueSpans(text)
  const holder = spans.get(JSON.stringify(path))
  if (holder === undefined) return text
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n'
  const unit = /\n([ \t]+)/.exec(text)?.[1] ?? '  '
  const indentation = lineEnd + unit.repeat(path.length + 1)
  const added = `${key === undefined ? '' : `${JSON.stringify(key)}: `}${JSON.stringify(value, null, unit).replaceAll('\n', indentation)}`
  const inside = text.slice(holder.start + 1, holder.end - 1).trimEnd()
  const end = holder.start + 1 + inside.length
  return inside === ''
    ? spliced(text, { start: end, end: holder.end - 1 }, indentation + added + lineEnd + unit.repeat(path.length))
    : spliced(text, { start: end, end }, `,${indentation}${added}`)
}
