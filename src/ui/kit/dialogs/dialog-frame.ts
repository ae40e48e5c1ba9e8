/**
 * Look that all dialogs share. The body scrolls; title and buttons stay in place. Centred without a transform, which
 * would cut off the lists that open inside. Toasts stand between backdrop and box; the backdrop of a second dialog covers
 * the first one.
 */
export const DIALOG_BACKDROP_CLASSES = 'fixed inset-0 z-30 animate-appear bg-backdrop [[role$=dialog]~&]:z-40'
export const DIALOG_BOX_CLASSES =
  'fixed inset-0 z-40 m-auto flex h-fit max-h-[calc(100vh-4rem)] w-[calc(100vw-4rem)] max-w-lg ' +
  'animate-appear flex-col rounded-lg border border-border bg-raised shadow-raised outline-none'
export const DIALOG_BODY_CLASSES = 'flex min-h-0 flex-col gap-4 overflow-y-auto px-5 pt-1 pb-4 *:shrink-0'
export const DIALOG_FOOTER_CLASSES = 'flex justify-end gap-2 border-border border-t px-5 py-3'

/** Escape in a field that holds a draft drops that alone, see `useDraftField`. */
export function keepOpenForDraft(event: KeyboardEvent): void {
  if (event.target instanceof Element && event.target.closest('[data-draft]') !== null) event.preventDefault()
}
