const UTF_8 = new TextDecoder('utf-8', { fatal: true })

/** The value of a JSON text; undefined, which no such text gives, when it is not JSON. */
export function parseJson(text: string | Uint8Array): unknown {
  try {
    return JSON.parse(typeof text === 'string' ? text : UTF_8.decode(text))
  } catch {
    return undefined
  }
}
