/** Where two values differ, as a path into both; undefined when they say the same. */
export function difference(a: unknown, b: unknown, met = new Map<unknown, unknown>()): string | undefined {
  if (Object.is(a, b) || met.get(a) === b) return undefined
  // What a function has taken along cannot be seen.
  if (typeof a === 'function' && typeof b === 'function') return `${a}` === `${b}` ? undefined : ''
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return ''
  if (Object.getPrototypeOf(a) !== Object.getPrototypeOf(b)) return ''
  met.set(a, b)
  const [before, after] = [membersOf(a), membersOf(b)]
  if (before.length !== after.length) return ''
  for (const [index, [name, value]] of before.entries()) {
    const [otherName, otherValue] = after[index] ?? []
    const place = difference(name, otherName, met) ?? difference(value, otherValue, met)
    if (place !== undefined) return `.${String(name)}${place}`
  }
  return undefined
}

function membersOf(value: object): readonly (readonly [unknown, unknown])[] {
  const fields = Reflect.ownKeys(value).map((name) => [name, Reflect.get(value, name)] as const)
  if (value instanceof Map) return [...fields, ...value]
  return value instanceof Set ? [...fields, ...value.entries()] : fields
}
