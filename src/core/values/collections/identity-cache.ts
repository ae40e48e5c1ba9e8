/**
 * Answers are remembered in weak maps for exactly the objects that they follow from, and an edit gives a new `Project`
 * in which all that did not change is the same object. An undo finds the earlier answers, and nothing is cleared by
 * hand. A new object comes about
 *
 * - for the rows of one type in one package, a bucket, when one of them changes;
 * - for the `PackageStructure`, a package without its rows, when anything else in it changes;
 * - for the `DependencyFacts` of the project when a package comes, goes or changes its id, name or dependencies;
 * - for the `ProjectStructure`, all package structures, when one of them changes.
 *
 * What reads no rows takes structures, so that its answers outlive every edit of a cell. Composed rows follow from
 * their buckets and from how the packages depend on each other; the master data of a root from the structure, the
 * catalog and the composed rows of all types that its package can reach by references; findings in the values of a row
 * from its record and the resolved type.
 */

/** A map, or a weak map when the keys are objects. */
type Cache<K, V> = {
  readonly get: (key: K) => V | undefined
  readonly set: (key: K, value: V) => unknown
}

/** What a cache can hold: it tells an absent entry by undefined. */
type Cacheable = NonNullable<unknown> | null

/** The entry of this map, made when it is missing; it may be changed in place later. */
export function entryOf<K, V extends Cacheable>(map: Cache<K, V>, key: K, make: (key: K) => V): V {
  const stored = map.get(key)
  if (stored !== undefined) return stored
  const value = make(key)
  map.set(key, value)
  return value
}

/** Remembers what follows from the key alone: to compute it again gives the same. */
export const cachedCompute = <K, V extends Cacheable>(cache: Cache<K, V>, key: K, compute: (key: K) => V): V =>
  entryOf(cache, key, compute)

export function cachedComputeTwoLevel<A, B, V extends Cacheable>(
  cache: Cache<A, Map<B, V>>,
  first: A,
  second: B,
  compute: (first: A, second: B) => V,
): V {
  return computeOfPair(entryOf(cache, first, emptyMap<B, V>), first, second, compute)
}

const emptyMap = <K, V>() => new Map<K, V>()

/** For two objects; neither is kept alive by the value, unless the value holds it. */
export function cachedComputeWeakPair<A extends object, B extends object, V extends Cacheable>(
  cache: WeakMap<A, WeakMap<B, V>>,
  first: A,
  second: B,
  compute: (first: A, second: B) => V,
): V {
  return computeOfPair(entryOf(cache, first, emptyWeakMap<B, V>), first, second, compute)
}

const emptyWeakMap = <K extends object, V>() => new WeakMap<K, V>()

function computeOfPair<A, B, V extends Cacheable>(
  ofFirst: Cache<B, V>,
  first: A,
  second: B,
  compute: (first: A, second: B) => V,
): V {
  const stored = ofFirst.get(second)
  if (stored !== undefined) return stored
  const value = compute(first, second)
  ofFirst.set(second, value)
  return value
}

/** Values remembered for lists of objects of any length, each with a text. */
export class WeakChainCache<V extends Cacheable> {
  // Made when they are needed: nearly all chains end in an object of their own, and lead no further.
  next: WeakMap<object, WeakChainCache<V>> | undefined
  values: Map<string, V> | undefined
}

const valuesAt = <V extends Cacheable>(cache: WeakChainCache<V>, inputs: Iterable<object>): Map<string, V> => {
  const end = endOfChain(cache, inputs)
  end.values ??= new Map()
  return end.values
}

/** For what follows from several objects, in their order, and a text. A value lives as long as all its inputs. */
export function cachedComputeWeakChain<V extends Cacheable>(
  cache: WeakChainCache<V>,
  inputs: Iterable<object>,
  text: string,
  compute: () => V,
): V {
  return cachedCompute(valuesAt(cache, inputs), text, compute)
}

/** What was remembered for them, if anything was. */
export function peekWeakChain<V extends Cacheable>(
  cache: WeakChainCache<V>,
  inputs: Iterable<object>,
  text: string,
): V | undefined {
  let end: WeakChainCache<V> | undefined = cache
  for (const input of inputs) end = end?.next?.get(input)
  return end?.values?.get(text)
}

/** As `entryOf`, for several objects and a text. */
export function entryOfWeakChain<V extends Cacheable>(
  cache: WeakChainCache<V>,
  inputs: Iterable<object>,
  text: string,
  make: () => V,
): V {
  return entryOf(valuesAt(cache, inputs), text, make)
}

const newChain = <V extends Cacheable>() => new WeakChainCache<V>()

function endOfChain<V extends Cacheable>(cache: WeakChainCache<V>, inputs: Iterable<object>): WeakChainCache<V> {
  let end = cache
  for (const input of inputs) {
    end.next ??= new WeakMap()
    end = entryOf(end.next, input, newChain<V>)
  }
  return end
}

type RecentVariants<V> = {
  /** Changed in place: what was used last stands first. */
  readonly variants: V[]
  readonly limit: number
  readonly matches: (variant: V) => boolean
  readonly compute: () => V
}

/** For what alternates between few states, such as drafts and undo: one of the last variants, or a new one. */
export function recentVariant<V>({ variants, limit, matches, compute }: RecentVariants<V>): V {
  const known = variants.find(matches)
  const variant = known ?? compute()
  const others = variants.filter((other) => other !== variant)
  variants.splice(0, variants.length, variant, ...others.slice(0, limit - 1))
  return variant
}
