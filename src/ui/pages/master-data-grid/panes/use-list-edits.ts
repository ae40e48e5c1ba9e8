import { useState } from 'react'
import type { StaticList, StaticValue } from '#core/values/json/static-value.ts'

type KnownKeys = { readonly keys: readonly number[]; readonly next: number; readonly added?: number }

type ListEdits = {
  /** One for each element, which it keeps when it moves: what is typed in its fields goes with it. */
  readonly keys: readonly number[]
  /** Of the element that was added last, until the list changes again. */
  readonly added: number | undefined
  readonly add: (element: StaticValue) => void
  readonly replace: (index: number, element: StaticValue) => void
  readonly remove: (index: number) => void
  readonly move: (index: number, step: 1 | -1) => void
}

const freshKeys = (count: number, from: number): readonly number[] =>
  Array.from({ length: count }, (_, index) => from + index)

export function useListEdits(values: StaticList, onChange: (values: StaticList) => void): ListEdits {
  const [known, setKnown] = useState<KnownKeys>({ keys: freshKeys(values.length, 0), next: values.length })
  // Others have changed the list meanwhile.
  const isStale = known.keys.length !== values.length
  const { keys, next } = isStale
    ? { keys: freshKeys(values.length, known.next), next: known.next + values.length }
    : known
  if (isStale) setKnown({ keys, next })
  return {
    keys,
    added: known.added,
    add(element) {
      setKnown({ keys: [...keys, next], next: next + 1, added: next })
      onChange([...values, element])
    },
    replace: (index, element) => onChange(values.with(index, element)),
    remove(index) {
      setKnown({ keys: keys.toSpliced(index, 1), next })
      onChange(values.toSpliced(index, 1))
    },
    move(index, step) {
      setKnown({ keys: swapped(keys, index, index + step), next })
      onChange(swapped(values, index, index + step))
    },
  }
}

function swapped<Item>(items: readonly Item[], a: number, b: number): readonly Item[] {
  const [first, second] = [items[a], items[b]]
  return first === undefined || second === undefined ? items : items.with(a, second).with(b, first)
}
