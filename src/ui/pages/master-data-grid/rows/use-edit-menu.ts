import { type RefObject, useEffect, useRef } from 'react'
import type { GridHandle } from '#ui/kit/grid/grid.tsx'
import { type EditCommand, onEditCommand } from '#ui/shell/frame/edit-commands.ts'

/** "Edit > Paste" and its neighbours act on the cells, unless an editor is open in one of them. */
export function useEditMenu(
  grid: RefObject<GridHandle | null>,
  commands: Readonly<Record<EditCommand, () => unknown>>,
): void {
  const latest = useRef(commands)
  useEffect(() => {
    latest.current = commands
  })
  useEffect(() => {
    const box = grid.current?.box()
    if (!box) return
    return onEditCommand(box, (command, target) => {
      if (target.matches('[data-editing]')) return false
      latest.current[command]()
      return true
    })
  }, [grid])
}
