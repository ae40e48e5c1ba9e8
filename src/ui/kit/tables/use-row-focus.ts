import { type KeyboardEvent, useState } from 'react'

/** Where each key leads from a row. */
export const ROW_MOVES: Readonly<Record<string, (index: number, count: number) => number>> = {
  ArrowUp: (index) => Math.max(index - 1, 0),
  ArrowDown: (index, count) => Math.min(index + 1, count - 1),
  Home: () => 0,
  End: (_, count) => count - 1,
}

export type RowFocus = {
  /** For the element around all rows. */
  readonly onKeyDown: (event: KeyboardEvent<HTMLElement>) => void
  /** For the element of each row that takes the focus. */
  readonly rowProps: (key: string) => RowFocusProps
}

export type RowFocusProps = {
  readonly 'data-row': string
  /** 0 for the one row that Tab leads to. */
  readonly tabIndex: number
  readonly onFocus: () => void
}

/** Arrows, Home and End go from row to row; Tab leaves the list. */
export function useRowFocus(keys: readonly string[]): RowFocus {
  const [focused, setFocused] = useState({ key: '', index: 0 })
  // Where the row has gone, the one in its place is next.
  const currentKey = keys.includes(focused.key) ? focused.key : keys[Math.min(focused.index, keys.length - 1)]
  return {
    onKeyDown(event) {
      const move = ROW_MOVES[event.key]
      if (move === undefined || currentKey === undefined || !isKeyOfRow(event)) return
      event.preventDefault()
      rowElement(event.currentTarget, keys[move(keys.indexOf(currentKey), keys.length)])?.focus()
    },
    rowProps: (key) => ({
      'data-row': key,
      tabIndex: key === currentKey ? 0 : -1,
      onFocus: () => setFocused({ key, index: keys.indexOf(key) }),
    }),
  }
}

/** Menus and dialogs that a row opens hand their keys on to it, although they stand elsewhere. */
export const isKeyOfRow = (event: KeyboardEvent<HTMLElement>): boolean =>
  event.target instanceof Node &&
  event.currentTarget.contains(event.target) &&
  !(event.ctrlKey || event.metaKey || event.altKey || event.shiftKey)

export const rowElement = (list: HTMLElement | null, key: string | undefined): HTMLElement | null =>
  key === undefined ? null : (list?.querySelector<HTMLElement>(`[data-row="${CSS.escape(key)}"]`) ?? null)

/** The row that has the focus, had it last or gets it first. */
const currentRow = (list: HTMLElement | null): HTMLElement | null =>
  list?.querySelector<HTMLElement>('[data-row][tabindex="0"]') ?? null

export const currentRowKey = (list: HTMLElement | null): string | undefined => currentRow(list)?.dataset.row

/** For when the row that had the focus is gone. */
export const focusCurrentRow = (list: HTMLElement | null): void => currentRow(list)?.focus()
