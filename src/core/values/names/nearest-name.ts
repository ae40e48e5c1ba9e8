/**
 * The name that was probably meant; nothing when all differ in more than a third of their letters, or in more than
 * `mostEdits`.
 */
export function nearestName(
  text: string,
  names: Iterable<string>,
  mostEdits = Number.POSITIVE_INFINITY,
): string | undefined {
  let nearest: string | undefined
  let fewestEdits = Number.POSITIVE_INFINITY
  for (const name of names) {
    const edits = countEdits(text, name)
    if (edits < fewestEdits && edits <= Math.min(mostEdits, name.length / 3)) {
      nearest = name
      fewestEdits = edits
    }
  }
  return nearest
}

/** How many letters must be added, removed or replaced to turn one text into the other. */
function countEdits(from: string, to: string): number {
  let row = Array.from({ length: to.length + 1 }, (_, index) => index)
  for (const [line, letter] of [...from].entries()) {
    const next = [line + 1]
    for (const [column, wanted] of [...to].entries()) {
      const replaced = (row[column] ?? 0) + (letter === wanted ? 0 : 1)
      next.push(Math.min(replaced, (row[column + 1] ?? 0) + 1, (next[column] ?? 0) + 1))
    }
    row = next
  }
  return row[to.length] ?? 0
}
