/** A list as somebody found it and as they left it. */
export type ListChange<T> = { readonly before: readonly T[]; readonly after: readonly T[] }

/** The same change to a list that others have changed too: what they added, removed and moved stays so. */
export function withListChange<T>(list: readonly T[], { before, after }: ListChange<T>): readonly T[] {
  const [held, found, left] = [new Set(list), new Set(before), new Set(after)]
  const order = after.filter((item) => held.has(item) || !found.has(item))
  const kept = list.filter((item) => left.has(item) || !found.has(item))
  return isMoved(before, list) && !isMoved(before, after) ? inOrder(order, kept) : inOrder(kept, order)
}

/** Whether what both lists have stands in another order. */
function isMoved<T>(before: readonly T[], after: readonly T[]): boolean {
  const [found, left] = [new Set(before), new Set(after)]
  const stayed = after.filter((item) => found.has(item))
  return before.filter((item) => left.has(item)).some((item, index) => item !== stayed[index])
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
export function reordered<T>(items: readonly T[], order: readonly T[]): readonly T[] {
  const held = new Set(items)
  return inOrder(
    items,
    order.filter((item) => held.has(item)),
  )
}

/** The list with the item in the place of those that are meant, else at the end. Without an item these only go. */
export function withItemFor<Item>(
  list: readonly Item[],
  isMeant: (item: Item) => boolean,
  item: Item | undefined,
): readonly Item[] {
  const index = list.findIndex(isMeant)
  const others = list.filter((each) => !isMeant(each))
  return others.toSpliced(index < 0 ? others.length : index, 0, ...(item === undefined ? [] : [item]))
}

/** The items with those of another list for some fields. They stand where the field stood before, else behind all others. */
export function withItemsOf<Item, Field>(
  items: Iterable<Item>,
  source: Iterable<Item>,
  fields: ReadonlySet<Field>,
  fieldOf: (item: Item) => Field,
): readonly Item[] {
  const added = Map.groupBy(source, fieldOf)
  const merged = Array.from(items).flatMap((item) => {
    const field = fieldOf(item)
    if (!fields.has(field)) return [item]
    const replacing = added.get(field) ?? []
    added.delete(field)
    return replacing
  })
  return [...merged, ...Array.from(added).flatMap(([field, others]) => (fields.has(field) ? others : []))]
}
