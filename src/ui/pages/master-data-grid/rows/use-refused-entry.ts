import { type RefObject, useCallback, useRef } from 'react'
import type { GridHandle, RefusedEntry } from '#ui/kit/grid/grid.tsx'
import { registerUnsavedSource } from '#ui/shell/navigation/unsaved-changes-store.ts'
import type { MasterRow } from './display-order.ts'

/** A text that could not be written stands in its cell, and would be lost with the page. */
export function useRefusedEntry(
  typeName: string,
  grid: RefObject<GridHandle | null>,
): (entry: RefusedEntry<MasterRow> | undefined) => void {
  const unregister = useRef<() => void>(undefined)
  return useCallback(
    (entry) => {
      unregister.current?.()
      unregister.current =
        entry &&
        registerUnsavedSource({
          sourceId: `cell/${entry.row.key}/${entry.column.key}`,
          label: [typeName, entry.row.id, entry.column.title].filter(Boolean).join(' › '),
          discard: entry.discard,
          show: () => grid.current?.focus(),
        })
    },
    [typeName, grid],
  )
}
