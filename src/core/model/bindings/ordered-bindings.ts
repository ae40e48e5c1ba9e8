/**
 * Gives collections of bindings a common read-only surface: size, iteration, plain array and
 * selection by kind, all over one list whose order is kept. Subclasses supply the list through the
 * protected constructor.
 */
type OfKind<Item, Kind> = Extract<Item, { readonly kind: Kind }>

/** Bindings of one resource or request, in their order. */
export abstract class OrderedBindings<Item extends { readonly kind: string }> implements Iterable<Item> {
  protected readonly items: readonly Item[]

  protected constructor(items: readonly Item[]) {
    // Keeps the given array without a copy, and toArray hands out the same one, so whoever passes
    // it in must not change it afterwards.
    this.items = items
  }

  get size(): number {
    return this.items.length
  }

  get isEmpty(): boolean {
    return this.items.length === 0
  }

  [Symbol.iterator](): IterableIterator<Item> {
    return this.items.values()
  }

  toArray(): readonly Item[] {
    return this.items
  }

  protected itemsOfKind<Kind extends Item['kind']>(kind: Kind): readonly OfKind<Item, Kind>[] {
    return this.items.filter((item): item is OfKind<Item, Kind> => item.kind === kind)
  }
}
