const ESCAPE_OF: ReadonlyMap<string, string> = new Map([
  ['\n', '\\n'],
  ['\r', '\\r'],
  ['\t', '\\t'],
  ['"', '\\"'],
  ['\\', '\\\\'],
])

/** The double-quoted literal that conditions and expressions read back as the given text. */
export function writeStringLiteral(value: string): string {
  return `"${value.replace(/["\\\n\r\t]/g, (character) => ESCAPE_OF.get(character) ?? character)}"`
}
