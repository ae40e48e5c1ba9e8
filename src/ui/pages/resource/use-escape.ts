import { type FocusEvent, type KeyboardEvent, useRef } from 'react'

/** Escape brings back what the field held when it got the focus. */
export function useEscape<Binding>(binding: Binding | undefined, restore: (held: Binding | undefined) => void) {
  const held = useRef<{ readonly binding: Binding | undefined }>(null)
  // What opens from the field stands elsewhere in the page, and has an Escape of its own.
  const isInside = ({ currentTarget, target }: FocusEvent | KeyboardEvent) =>
    target instanceof Node && currentTarget.contains(target)
  return {
    onFocus(event: FocusEvent) {
      if (isInside(event) && !event.currentTarget.contains(event.relatedTarget)) held.current = { binding }
    },
    onKeyDown(event: KeyboardEvent) {
      if (event.key !== 'Escape' || event.nativeEvent.isComposing || !isInside(event)) return
      if (held.current === null || held.current.binding === binding) return
      event.stopPropagation()
      restore(held.current.binding)
    },
  }
}
