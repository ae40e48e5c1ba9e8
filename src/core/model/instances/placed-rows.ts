/**
 * Rows by key, in their order. A revision in which rows only changed shares the places and copies one list: a table of
 * ten thousand rows is edited cell by cell, and a map of its own for each edit would soon fill the memory.
 */
export class PlacedRows<Key, Row> implements ReadonlyMap<Key, Row> {
  readonly #places: ReadonlyMap<Key, number>
  readonly list: readonly Row[]

  private constructor(places: ReadonlyMap<Key, number>, list: readonly Row[]) {
    this.#places = places
    this.list = list
  }

  static from<Key, Row>(rows: ReadonlyMap<Key, Row>): PlacedRows<Key, Row> {
    const places = new Map<Key, number>()
    for (const key of rows.keys()) places.set(key, places.size)
    return new PlacedRows(places, [...rows.values()])
  }

  /** Nothing when one of the rows has no place yet. */
  withRevisions(rows: readonly Row[], keyOf: (row: Row) => Key): PlacedRows<Key, Row> | undefined {
    const revised = [...this.list]
    for (const row of rows) {
      const place = this.#places.get(keyOf(row))
      if (place === undefined) return undefined
      revised[place] = row
    }
    return new PlacedRows(this.#places, revised)
  }

  get size(): number {
    return this.list.length
  }

  get(key: Key): Row | undefined {
    const place = this.#places.get(key)
    return place === undefined ? undefined : this.list[place]
  }

  has(key: Key): boolean {
    return this.#places.has(key)
  }

  keys(): MapIterator<Key> {
    return this.#places.keys()
  }

  values(): MapIterator<Row> {
    return this.list.values()
  }

  *entries(): MapIterator<[Key, Row]> {
    const rows = this.list.values()
    for (const key of this.#places.keys()) {
      const { done, value } = rows.next()
      if (done !== true) yield [key, value]
    }
  }

  [Symbol.iterator](): MapIterator<[Key, Row]> {
    return this.entries()
  }

  forEach(visit: (row: Row, key: Key, rows: ReadonlyMap<Key, Row>) => void): void {
    for (const [key, row] of this) visit(row, key, this)
  }
}
