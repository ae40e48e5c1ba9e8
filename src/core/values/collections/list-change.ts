/** A list as somebody found it and as they left it. */
export type ListChange<T> = { readonly before: readonly T[]; readonly after: readonly T[] }

/** The same change to a list that others have changed too: what they added and removed stays so. */
export function withListChange<T>(list: readonly T[], { before, after }: ListChange<T>): readonly T[] {
  const [held, found, left] = [new Set(list), new Set(before), new Set(after)]
  const order = after.filter((item) => held.has(item) || !found.has(item))
  return inOrder(
    list.filter((item) => left.has(item) || !found.has(item)),
    order,
  )
}

/** An item that the order does not name follows its former neighbour. What is not in the list may be in the order. */
function inOrder<T>(list: readonly T[], order: readonly T[]): readonly T[] {
  const named = new Set(order)
  const ordered = [...order]
  for (const [index, item] of list.entries()) {
    if (named.has(item)) continue
    const neighbour = list[index - 1]
    ordered.splice(neighbour === undefined ? 0 : ordered.lastIndexOf(neighbour) + 1, 0, item)
  }
  return ordered
}

/** The items in another order, without those that are gone. */
export const reordered = <T>(items: readonly T[], order: readonly T[]): readonly T[] =>
  withListChange(items, { before: order, after: order })
