/** What the "Edit" menu does with the element that had the focus before it. */
export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll'

const EVENT = 'editcommand'
const ATTRIBUTE = 'data-takes-edit-commands'

/** For elements that carry the commands out themselves, also where there is no text to edit. */
export const TAKES_EDIT_COMMANDS = { [ATTRIBUTE]: true } as const

export const takesEditCommand = (element: Element | null, command: EditCommand): boolean =>
  takerOf(element, command) !== null

/** Whether what has the focus, or else the page, has carried the command out in place of the browser. */
export const offerEditCommand = (detail: EditCommand): boolean =>
  takerOf(document.activeElement, detail)?.dispatchEvent(
    new CustomEvent(EVENT, { detail, bubbles: true, cancelable: true }),
  ) === false

/** Steps are taken back wherever the focus stands, as long as that is no text with steps of its own. */
function takerOf(element: Element | null, command: EditCommand): Element | null {
  if (element !== null && (isText(element) || element.closest(`[${ATTRIBUTE}]`) !== null)) return element
  return command === 'undo' || command === 'redo' ? document.querySelector(`[${ATTRIBUTE}]`) : null
}

export const isText = (element: Element): boolean => element.matches(':read-write')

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
