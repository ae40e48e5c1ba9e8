export type JsonValueTypeName = 'null' | 'boolean' | 'number' | 'string' | 'array' | 'object' | 'undefined'

/** Names the kind of a JSON value; messages translate the name. */
export function jsonValueTypeName(value: unknown): JsonValueTypeName {
  if (value === null) return 'null'
  if (Array.isArray(value)) return 'array'
  const type = typeof value
  return type === 'boolean' || type === 'number' || type === 'string' || type === 'undefined' ? type : 'object'
}

/** A record as JSON gives it: no list, no instance of a class. */
export function isPlainObject(value: unknown): value is Readonly<Record<string, unknown>> {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return false
  const prototype: unknown = Object.getPrototypeOf(value)
  if (prototype === Object.prototype) return true
  // A script's own globals have their own Object.prototype, so it is recognised by having no prototype itself.
  return prototype === null || Object.getPrototypeOf(prototype) === null
}

/** Folds only the letters A to Z, whatever the language of the machine. */
export function toAsciiLowerCase(text: string): string {
  return text.replace(/[A-Z]/g, (letter) => letter.toLowerCase())
}
