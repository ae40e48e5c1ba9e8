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

/** How many letters must be added, removed, replaced or swapped with the next to turn one text into the other. */
function countEdits(from: string, to: string): number {
  const letters = [...from]
  const wanted = [...to]
  let before: readonly number[] = []
  let row: readonly number[] = Array.from({ length: wanted.length + 1 }, (_, index) => index)
  for (const [line, letter] of letters.entries()) {
    const next = [line + 1]
    for (const [column, other] of wanted.entries()) {
      const replaced = (row[column] ?? 0) + (letter === other ? 0 : 1)
      const isSwapped = column > 0 && letter === wanted[column - 1] && letters[line - 1] === other
      const swapped = isSwapped ? (before[column - 1] ?? 0) + 1 : Number.POSITIVE_INFINITY
      next.push(Math.min(replaced, swapped, (row[column + 1] ?? 0) + 1, (next[column] ?? 0) + 1))
    }
    before = row
    row = next
  }
  return row[wanted.length] ?? 0
}
