/** The base, or the base with the lowest number from 2 on that is not taken; compared after `normalise`. */
export function generateUniqueName(
  taken: Iterable<string>,
  base: string,
  normalise: (name: string) => string = (name) => name,
): string {
  const names = new Set(taken)
  let candidate = normalise(base)
  for (let number = 2; names.has(candidate); number += 1) candidate = normalise(`${base}${number}`)
  return candidate
}
