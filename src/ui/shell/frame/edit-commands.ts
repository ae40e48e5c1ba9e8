/** What the "Edit" menu does with the element that had the focus before it. */
export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll'

const EVENT = 'editcommand'
const ATTRIBUTE = 'data-takes-edit-commands'

/** For elements that carry the commands out themselves, also where there is no text to edit. */
export const TAKES_EDIT_COMMANDS = { [ATTRIBUTE]: true } as const

export const takesEditCommands = (element: Element | null): boolean =>
  element !== null && (element.matches(':read-write') || element.closest(`[${ATTRIBUTE}]`) !== null)

/** Whether what has the focus has carried the command out, in place of the browser. */
export const offerEditCommand = (detail: EditCommand): boolean =>
  document.activeElement?.dispatchEvent(new CustomEvent(EVENT, { detail, bubbles: true, cancelable: true })) === false

/** `carryOut` says whether it has done so. Gives back what ends it. */
export function onEditCommand(
  element: Element,
  carryOut: (command: EditCommand, target: Element) => boolean,
): () => void {
  const listener = (event: Event) => {
    if (!(event instanceof CustomEvent) || !(event.target instanceof Element)) return
    if (carryOut(event.detail as EditCommand, event.target)) event.preventDefault()
  }
  element.addEventListener(EVENT, listener)
  return () => element.removeEventListener(EVENT, listener)
}
