import { useCallback, useRef } from 'react'
import type { RefusedEntry } from '#ui/kit/grid/grid.tsx'
import { registerUnsavedSource } from '#ui/shell/navigation/unsaved-changes-store.ts'
import type { MasterRow } from './display-order.ts'

/** A text that could not be written stands in its cell, and would be lost with the page. */
export function useRefusedEntry(typeName: string): (entry: RefusedEntry<MasterRow> | undefined) => void {
  const unregister = useRef<() => void>(undefined)
  return useCallback(
    (entry) => {
      unregister.current?.()
      unregister.current =
        entry &&
        registerUnsavedSource({
          sourceId: `cell/${entry.row.key}/${entry.column.key}`,
          label: [typeName, entry.row.id, entry.column.title].join(' › '),
          discard: entry.discard,
        })
    },
    [typeName],
  )
}
