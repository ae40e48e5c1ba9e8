import { assertNever } from '#core/values/invariant.ts'
import type { StaticList, StaticValue } from '#core/values/json/static-value.ts'

/** Names the elements of a list as long as the pane shows it: what is typed in their fields goes with them. */
export type ElementKeys = {
  readonly keys: readonly number[]
  readonly next: number
  /** Of the element that was added last, until the list changes again. */
  readonly added?: number
}

export type ListEdit =
  | { readonly kind: 'add'; readonly element: StaticValue }
  | { readonly kind: 'replace'; readonly index: number; readonly element: StaticValue }
  | { readonly kind: 'remove'; readonly index: number }
  | { readonly kind: 'move'; readonly index: number; readonly step: 1 | -1 }

const freshKeys = (count: number, from: number): ElementKeys => ({
  keys: Array.from({ length: count }, (_, index) => from + index),
  next: from + count,
})

/** The same ones, unless others have changed the list meanwhile: then all are new. */
export const keysFor = (values: StaticList, known: ElementKeys = freshKeys(0, 0)): ElementKeys =>
  known.keys.length === values.length ? known : freshKeys(values.length, known.next)

/** What becomes of a list and of its keys. */
export function editedList(
  values: StaticList,
  known: ElementKeys,
  edit: ListEdit,
): { readonly values: StaticList; readonly known: ElementKeys } {
  const { keys, next } = known
  switch (edit.kind) {
    case 'add':
      return { values: [...values, edit.element], known: { keys: [...keys, next], next: next + 1, added: next } }
    case 'replace':
      return { values: values.with(edit.index, edit.element), known }
    case 'remove':
      return { values: values.toSpliced(edit.index, 1), known: { keys: keys.toSpliced(edit.index, 1), next } }
    case 'move': {
      const [from, to] = [edit.index, edit.index + edit.step]
      return { values: swapped(values, from, to), known: { keys: swapped(keys, from, to), next } }
    }
    default:
      return assertNever(edit)
  }
}

function swapped<Item>(items: readonly Item[], a: number, b: number): readonly Item[] {
  const [first, second] = [items[a], items[b]]
  return first === undefined || second === undefined ? items : items.with(a, second).with(b, first)
}
