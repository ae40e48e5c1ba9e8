import { type Failure, Result } from '#core/values/result.ts'

/** A further value that no two items of a collection may share. Who looks items up by it keeps an index of its own. */
export type SecondaryKey<V, E> = {
  readonly extract: (item: V) => unknown
  readonly onCollision: (item: V) => E
}

type UniqueRules<K, V, E> = {
  readonly keyOf: (item: V) => K
  /** Error for an item whose key is taken. */
  readonly duplicateError: (item: V) => E
  readonly secondaryKeys?: readonly SecondaryKey<V, E>[]
}

type ReplaceRules<K, V, E> = {
  readonly keyOf: (item: V) => K
  readonly missingError: (key: K) => E
  readonly secondaryKeys?: readonly SecondaryKey<V, E>[]
}

/** Immutable items by key, in the order of the input they were built from. */
export class Collection<K, V> implements Iterable<V> {
  protected readonly byKey: ReadonlyMap<K, V>

  constructor(byKey: ReadonlyMap<K, V>) {
    this.byKey = byKey
  }

  /** Reports the first item that repeats a key, else a secondary key, of an item before it. */
  static buildUnique<K, V, E, C>(
    input: UniqueRules<K, V, E> & { readonly items: Iterable<V>; readonly build: (byKey: ReadonlyMap<K, V>) => C },
  ): Result<C, E> {
    return Result.map(mapUnique(input.items, input), input.build)
  }

  get size(): number {
    return this.byKey.size
  }

  get isEmpty(): boolean {
    return this.byKey.size === 0
  }

  get(key: K): V | undefined {
    return this.byKey.get(key)
  }

  has(key: K): boolean {
    return this.byKey.has(key)
  }

  [Symbol.iterator](): IterableIterator<V> {
    return this.byKey.values()
  }

  keys(): IterableIterator<K> {
    return this.byKey.keys()
  }

  values(): IterableIterator<V> {
    return this.byKey.values()
  }

  entries(): IterableIterator<[K, V]> {
    return this.byKey.entries()
  }

  find(predicate: (item: V) => boolean): V | undefined {
    for (const item of this) if (predicate(item)) return item
    return undefined
  }

  some(predicate: (item: V) => boolean): boolean {
    for (const item of this) if (predicate(item)) return true
    return false
  }

  every(predicate: (item: V) => boolean): boolean {
    return !this.some((item) => !predicate(item))
  }

  toArray(): V[] {
    return [...this]
  }
}

/**
 * A collection whose edits give a new collection of the class `Self`, or the same one when nothing changed.
 * Each edit copies the map: change many items with one `mapUniqueEntries` or `withRemovedKeys`.
 */
export abstract class EditableCollection<K, V, Self extends EditableCollection<K, V, Self>> extends Collection<K, V> {
  /** Wraps a map into a new instance of the concrete class. */
  protected abstract regenerate(byKey: ReadonlyMap<K, V>): Self

  /** Appends an item. */
  addUnique<E>(item: V, rules: UniqueRules<K, V, E>): Result<Self, E> {
    const key = rules.keyOf(item)
    if (this.byKey.has(key)) return Result.failure(rules.duplicateError(item))
    const collision = this.#collision(item, rules.secondaryKeys)
    if (collision !== undefined) return collision
    return Result.success(this.regenerate(new Map(this.byKey).set(key, item)))
  }

  /** Puts an item in the place of the one with its key. */
  replaceUnique<E>(this: Self, item: V, rules: ReplaceRules<K, V, E>): Result<Self, E> {
    const key = rules.keyOf(item)
    if (!this.byKey.has(key)) return Result.failure(rules.missingError(key))
    const collision = this.#collision(item, rules.secondaryKeys, this.byKey.get(key))
    if (collision !== undefined) return collision
    return Result.success(this.withUpserted(item, key))
  }

  removeExisting<E>(this: Self, key: K, missingError: (key: K) => E): Result<Self, E> {
    if (!this.byKey.has(key)) return Result.failure(missingError(key))
    return Result.success(this.withRemovedKeys([key]))
  }

  /** Keys that are not there are ignored. */
  withRemovedKeys(this: Self, keys: Iterable<K>): Self {
    const remaining = new Map(this.byKey)
    for (const key of keys) remaining.delete(key)
    return remaining.size === this.byKey.size ? this : this.regenerate(remaining)
  }

  /** Replaces the item in its place, or appends it. */
  withUpserted(this: Self, item: V, key: K): Self {
    if (this.byKey.has(key) && this.byKey.get(key) === item) return this
    return this.regenerate(new Map(this.byKey).set(key, item))
  }

  /** Maps every item; refused when two mapped items share a key. */
  mapUniqueEntries<E>(this: Self, mapper: (item: V) => V, rules: UniqueRules<K, V, E>): Result<Self, E> {
    const before = this.toArray()
    const mapped = mapIfChanged(before, mapper)
    if (mapped === before) return Result.success(this)
    return Result.map(mapUnique(mapped, rules), (byKey) => this.regenerate(byKey))
  }

  /** Maps every item to another revision of it, which has the same keys. */
  mapRevisions(this: Self, mapper: (item: V) => V): Self {
    const revised = Array.from(this.byKey, ([key, item]) => [key, mapper(item)] as const)
    return revised.every(([key, item]) => this.get(key) === item) ? this : this.regenerate(new Map(revised))
  }

  /** `replaced` is the item that the new one takes the place of. */
  #collision<E>(item: V, secondaryKeys: readonly SecondaryKey<V, E>[] = [], replaced?: V): Failure<E> | undefined {
    for (const { extract, onCollision } of secondaryKeys) {
      const value = extract(item)
      const isTaken = this.some((holder) => holder !== replaced && extract(holder) === value)
      if (isTaken) return Result.failure(onCollision(item))
    }
    return undefined
  }
}

/** The mapped list, or the same list when every element was mapped to itself. */
export function mapIfChanged<T>(list: readonly T[], mapper: (item: T, index: number) => T): readonly T[] {
  let mapped: T[] | undefined
  for (const [index, item] of list.entries()) {
    const next = mapper(item, index)
    if (next === item) continue
    mapped ??= [...list]
    mapped[index] = next
  }
  return mapped ?? list
}

/** The record with these members, or the same record when it has them already. */
export function withMembers<T extends object>(record: T, members: Partial<T>): T {
  for (const name of Object.keys(members)) {
    if (Reflect.get(record, name) !== Reflect.get(members, name)) return { ...record, ...members }
  }
  return record
}

function mapUnique<K, V, E>(items: Iterable<V>, rules: UniqueRules<K, V, E>): Result<ReadonlyMap<K, V>, E> {
  const byKey = new Map<K, V>()
  const secondary = (rules.secondaryKeys ?? []).map((rule) => ({ rule, seen: new Set<unknown>() }))
  for (const item of items) {
    const key = rules.keyOf(item)
    if (byKey.has(key)) return Result.failure(rules.duplicateError(item))
    for (const { rule, seen } of secondary) {
      const value = rule.extract(item)
      if (seen.has(value)) return Result.failure(rule.onCollision(item))
      seen.add(value)
    }
    byKey.set(key, item)
  }
  return Result.success(byKey)
}
