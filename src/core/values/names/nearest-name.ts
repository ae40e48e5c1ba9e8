/**
 * The name that was probably meant; nothing when all differ in more than a third of their letters, or in more than
 * `mostEdits`.
 */
export function nearestName(
  text: string,
  names: Iterable<string>,
  mostEdits = Number.POSITIVE_INFINITY,
): string | undefined {
  const letters = [...text]
  let nearest: string | undefined
  let fewestEdits = Number.POSITIVE_INFINITY
  for (const name of names) {
    const wanted = [...name]
    const allowed = Math.min(mostEdits, name.length / 3, fewestEdits - 1)
    // Each letter more or less is an edit, so that most names need no closer look.
    if (Math.abs(letters.length - wanted.length) > allowed) continue
    const edits = countEdits(letters, wanted)
    if (edits > allowed) continue
    nearest = name
    fewestEdits = edits
  }
  return nearest
}

/** How many letters must be added, removed, replaced or swapped with the next to turn one text into the other. */
function countEdits(letters: readonly string[], wanted: readonly string[]): number {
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
