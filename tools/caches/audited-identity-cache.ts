/** Stands in for `identity-cache.ts`: whatever is remembered is computed again when it is asked for, and compared. */
import type * as Caches from '#core/values/collections/identity-cache.ts'
import { difference } from './difference.ts'

type Asked = {
  readonly stored: unknown
  readonly compute: () => unknown
  /** Its text tells where the answer comes from. */
  readonly source: unknown
}

/** By cache and key: what was remembered and asked for, with the way in which it was asked last. */
const asked = new Map<unknown, Map<unknown, Asked>>()
let isAuditing = false

export const forgetAnswers = (): void => asked.clear()

/** Gives the number of answers that were asked for since the last audit, and what is wrong with them. */
export function auditAnswers(): { readonly count: number; readonly faults: readonly string[] } {
  const answers = [...asked.values()].flatMap((ofCache) => [...ofCache.values()])
  forgetAnswers()
  isAuditing = true
  try {
    const faults = answers.flatMap(({ stored, compute, source }) => {
      const place = difference(stored, compute())
      return place === undefined ? [] : [`${place || 'the answer'} differs: ${source}`]
    })
    return { count: answers.length, faults }
  } finally {
    isAuditing = false
  }
}

type Cache<K, V> = { readonly get: (key: K) => V | undefined; readonly set: (key: K, value: V) => unknown }

function remembered<K, V>(cache: Cache<K, V>, key: K, source: unknown, compute: () => V): V {
  const stored = cache.get(key)
  if (stored === undefined) {
    const value = compute()
    cache.set(key, value)
    return value
  }
  note(cache, key, { stored, compute, source })
  return stored
}

/** What an answer asks for while it is audited is looked at when somebody else asks for it. */
const note = (cache: unknown, key: unknown, answer: Asked): void => {
  if (!isAuditing) entryOf(asked, cache, () => new Map()).set(key, answer)
}

export const entryOf: typeof Caches.entryOf = (map, key, make) => {
  const stored = map.get(key)
  if (stored !== undefined) return stored
  const value = make(key)
  map.set(key, value)
  return value
}

export const cachedCompute: typeof Caches.cachedCompute = (cache, key, compute) =>
  remembered(cache, key, compute, () => compute(key))

export const cachedComputeTwoLevel: typeof Caches.cachedComputeTwoLevel = (cache, first, second, compute) =>
  remembered(
    entryOf(cache, first, () => new Map()),
    second,
    compute,
    () => compute(first, second),
  )

export const cachedComputeWeakPair: typeof Caches.cachedComputeWeakPair = (cache, first, second, compute) =>
  remembered(
    entryOf(cache, first, () => new WeakMap()),
    second,
    compute,
    () => compute(first, second),
  )

export class WeakChainCache<V> {
  next: WeakMap<object, WeakChainCache<V>> | undefined
  values: Map<string, V> | undefined
}

const valuesOf = <V>(cache: WeakChainCache<V>, inputs: Iterable<object>): Map<string, V> => {
  let end = cache
  for (const input of inputs) {
    end.next ??= new WeakMap()
    end = entryOf(end.next, input, () => new WeakChainCache())
  }
  end.values ??= new Map()
  return end.values
}

export const cachedComputeWeakChain: typeof Caches.cachedComputeWeakChain = (cache, inputs, text, compute) =>
  remembered(valuesOf(cache, inputs), text, compute, compute)

export const peekWeakChain: typeof Caches.peekWeakChain = (cache, inputs, text) => valuesOf(cache, inputs).get(text)

export const entryOfWeakChain: typeof Caches.entryOfWeakChain = (cache, inputs, text, make) =>
  entryOf(valuesOf(cache, inputs), text, make)

export const recentVariant: typeof Caches.recentVariant = ({ variants, limit, matches, compute }) => {
  const known = variants.find(matches)
  const variant = known ?? compute()
  if (known !== undefined) note(variants, known, { stored: known, compute, source: compute })
  variants.splice(0, variants.length, variant, ...variants.filter((other) => other !== variant).slice(0, limit - 1))
  return variant
}
