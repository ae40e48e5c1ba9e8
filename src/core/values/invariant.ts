/** For broken programming invariants only; bad input never reaches it. */
export function invariantViolation(message: string): never {
  throw new Error(message)
}

/** Closes every switch over a closed set of kinds. */
export function assertNever(value: never): never {
  return invariantViolation(`Invariant violation: unexpected value ${JSON.stringify(value)}`)
}
