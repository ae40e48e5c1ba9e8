import type { KeyboardEvent } from 'react'
import { isMac } from '#ui/kit/is-mac.ts'
import { isKeyOfRow } from '#ui/kit/tables/use-row-focus.ts'

/** What can be done with a row of a list: by its key while the row has the focus, and in the row's menu. */
export type RowAction = {
  readonly key?: keyof typeof KEY_LABELS
  readonly text: string
  /** What follows from it that its name doesn't say. */
  readonly note?: string | undefined
  readonly run: () => void
  /** Else its key does nothing, and the menu leaves it out. */
  readonly isAllowed: boolean
  /** Stands apart in the menu, and turns red under pointer and focus. */
  readonly isDestructive?: boolean
  readonly testId?: string
}

const KEY_LABELS = { Enter: ['Enter', '↩'], F2: ['F2', 'F2'], Delete: ['Del', '⌫'] } as const

/** As the keyboard is labelled. */
export const rowKeyLabel = (key: keyof typeof KEY_LABELS): string => KEY_LABELS[key][isMac() ? 1 : 0]

/** For the keys of a row. */
export function runRowActionOfKey(event: KeyboardEvent<HTMLElement>, actions: readonly RowAction[]): void {
  // What the key is called on a Mac.
  const pressed = event.key === 'Backspace' ? 'Delete' : event.key
  const action = actions.find(({ key }) => key === pressed)
  if (action === undefined || !isKeyOfRow(event)) return
  event.preventDefault()
  if (action.isAllowed) action.run()
}
