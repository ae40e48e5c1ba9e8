import { useState } from 'react'
import type { StaticList, StaticValue } from '#core/values/json/static-value.ts'
import { type ElementKeys, editedList, keysFor, type ListEdit } from './list-edits.ts'

type ListEdits = Pick<ElementKeys, 'keys' | 'added'> & {
  readonly add: (element: StaticValue) => void
  readonly replace: (index: number, element: StaticValue) => void
  readonly remove: (index: number) => void
  readonly move: (index: number, step: 1 | -1) => void
}

export function useListEdits(values: StaticList, onChange: (values: StaticList) => void): ListEdits {
  const [last, setKnown] = useState(() => keysFor(values))
  const known = keysFor(values, last)
  if (known !== last) setKnown(known)
  const run = (edit: ListEdit) => {
    const edited = editedList(values, known, edit)
    if (edited.known !== known) setKnown(edited.known)
    onChange(edited.values)
  }
  return {
    keys: known.keys,
    ...(known.added !== undefined && { added: known.added }),
    add: (element) => run({ kind: 'add', element }),
    replace: (index, element) => run({ kind: 'replace', index, element }),
    remove: (index) => run({ kind: 'remove', index }),
    move: (index, step) => run({ kind: 'move', index, step }),
  }
}
