import { type RefObject, useEffect, useRef } from 'react'
import { isMac } from '#ui/kit/is-mac.ts'
import { gridCommandOf } from '#ui/pages/master-data-grid/selection/clipboard-keys.ts'
import { type EditCommand, isText, onEditCommand } from '#ui/shell/frame/edit-commands.ts'
import { isDialogOpen } from '#ui/shell/navigation/shortcuts.ts'

/**
 * "Edit > Paste" and its neighbours act on the cells, unless an editor is open in one of them. The keys of "Undo" and
 * "Redo" do so too wherever the focus stands, such as in the list of tables. Other pages have these two alone.
 */
export function useEditMenu(
  place: RefObject<HTMLElement | null>,
  commands: Readonly<Partial<Record<EditCommand, () => unknown>>>,
): void {
  const latest = useRef(commands)
  useEffect(() => {
    latest.current = commands
  })
  useEffect(() => {
    if (place.current === null) return
    return onEditCommand(place.current, (command, target) => {
      const run = latest.current[command]
      if (run === undefined || target.matches('[data-editing]')) return false
      run()
      return true
    })
  }, [place])
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const command = gridCommandOf(event, isMac())
      if (event.defaultPrevented || (command !== 'undo' && command !== 'redo') || isDialogOpen()) return
      const { target } = event
      if (target instanceof Element && (isText(target) || target.closest('[role=menu]') !== null)) return
      event.preventDefault()
      latest.current[command]?.()
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [])
}
