import { parseJson } from '#core/values/json/parse-json.ts'

const BYTE_ORDER_MARK = '\ufeff'

/**
 * The new text of a JSON file as the stored one is written, so that a team sees only what was edited: git and editors
 * give files other line ends, a mark at their start, or another layout. The stored text itself when it says the same.
 */
export function inStoredForm(text: string, stored: string): string {
  const isMarked = stored.startsWith(BYTE_ORDER_MARK)
  if (isSameJson(text, isMarked ? stored.slice(1) : stored)) return stored
  const lines = stored.includes('\r\n') ? text.replaceAll('\n', '\r\n') : text
  return isMarked ? `${BYTE_ORDER_MARK}${lines}` : lines
}

/** Also in the order of the members. */
function isSameJson(a: string, b: string): boolean {
  const value = parseJson(b)
  return value !== undefined && JSON.stringify(value) === JSON.stringify(parseJson(a))
}
