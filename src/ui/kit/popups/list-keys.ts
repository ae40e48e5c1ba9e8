import type { KeyboardEvent } from 'react'
import { ROW_MOVES } from '#ui/kit/tables/use-row-focus.ts'

const ITEMS = ':is([role^=menuitem], [role=option], [data-row]):not([data-disabled])'

/** After it, letters begin another word. */
const WORD_PAUSE_MS = 1000

let typed: { readonly list: HTMLElement | null; readonly word: string; readonly at: number } = {
  list: null,
  word: '',
  at: 0,
}

/**
 * Arrows, Home, End and letters lead to an item of an open menu or list in the moment of the key; for `onKeyDownCapture`.
 * The library would do so in a later task: on a busy machine Enter comes before that, and chooses another item.
 */
export function moveInList(event: KeyboardEvent<HTMLElement>): void {
  const { key, currentTarget: list } = event
  if (event.ctrlKey || event.metaKey || event.altKey || event.nativeEvent.isComposing) return
  const items = [...list.querySelectorAll<HTMLElement>(ITEMS)]
  const index = items.findIndex((item) => item.matches(':focus'))
  const isLetter = key.length === 1 && (key !== ' ' || wordBefore(event) !== '')
  const move = ROW_MOVES[key]
  if (move === undefined && !isLetter) return
  // Whoever has opened it by the pointer is at no item yet.
  const from = index === -1 && key === 'ArrowUp' ? items.length : index
  const next = move === undefined ? itemOfWord(event, items, index) : items[move(from, items.length)]
  event.preventDefault()
  event.stopPropagation()
  next?.focus()
}

const wordBefore = ({ currentTarget, timeStamp }: KeyboardEvent<HTMLElement>): string =>
  typed.list === currentTarget && timeStamp - typed.at < WORD_PAUSE_MS ? typed.word : ''

/** The same letter again goes on to the next item that begins with it. */
function itemOfWord(
  event: KeyboardEvent<HTMLElement>,
  items: readonly HTMLElement[],
  index: number,
): HTMLElement | undefined {
  const word = wordBefore(event) + event.key.toLocaleLowerCase()
  typed = { list: event.currentTarget, word, at: event.timeStamp }
  const letter = word.charAt(0)
  const isOneLetter = word === letter.repeat(word.length)
  const start = Math.max(index + (isOneLetter ? 1 : 0), 0)
  return [...items.slice(start), ...items.slice(0, start)].find((item) =>
    item.textContent
      .trim()
      .toLocaleLowerCase()
      .startsWith(isOneLetter ? letter : word),
  )
}
