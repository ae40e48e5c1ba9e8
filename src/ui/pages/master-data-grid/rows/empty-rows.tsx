import { type ClipboardEvent, type ReactNode, useEffect, useRef } from 'react'
import { moveFocus } from '#ui/kit/dialogs/use-focus-return.ts'
import { isMac } from '#ui/kit/is-mac.ts'
import { CenteredState } from '#ui/kit/layout/centered-state.tsx'
import { type GridKeyCommand, gridCommandOf } from '#ui/pages/master-data-grid/selection/clipboard-keys.ts'

type EmptyRowsProps = {
  readonly text: string
  readonly action: ReactNode
  readonly onCommand: (command: GridKeyCommand) => void
  readonly onClipboard: (event: ClipboardEvent<HTMLElement>) => void
}

/** Below the titles of columns without any row. It has the keys of the grid, whose cells have the keyboard otherwise. */
export function EmptyRows({ text, action, onCommand, onClipboard }: EmptyRowsProps) {
  const box = useRef<HTMLElement>(null)
  useEffect(() => {
    // The last row went, and the keyboard with it.
    if (document.activeElement === document.body && box.current !== null) moveFocus(box.current)
  }, [])
  return (
    <section
      ref={box}
      aria-label={text}
      tabIndex={-1}
      data-region-entry
      className="absolute inset-x-0 top-8 bottom-0 outline-none"
      onPaste={onClipboard}
      onKeyDown={(event) => {
        const command = gridCommandOf(event.nativeEvent, isMac())
        if (command === undefined) return
        event.preventDefault()
        onCommand(command)
      }}
    >
      <CenteredState testId="no-rows">
        <p className="max-w-96">{text}</p>
        {action}
      </CenteredState>
    </section>
  )
}
