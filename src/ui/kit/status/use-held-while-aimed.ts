import { useEffect, useRef, useState } from 'react'

/** A pointer that has rested so long aims at nothing. */
const AIM_MS = 1000

type Held<Value> = { readonly value: Value }

/**
 * Keeps what is drawn in an element as it is while a pointer moves or presses there. What is found late can stand above
 * the line that somebody is about to press, and would take its place under the pointer.
 */
export function useHeldWhileAimed<Value>(present: Value) {
  const [held, setHeld] = useState<Held<Value>>()
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(resting.current), [])
  const shown = held === undefined ? present : held.value
  function release(): void {
    clearTimeout(resting.current)
    setHeld(undefined)
  }
  function releaseAtRest(): void {
    clearTimeout(resting.current)
    resting.current = setTimeout(release, AIM_MS)
  }
  const hold = () => setHeld((before) => before ?? { value: shown })
  return {
    shown,
    aiming: {
      onPointerMove({ buttons }: { readonly buttons: number }) {
        hold()
        if (buttons === 0) releaseAtRest()
      },
      onPointerDown() {
        hold()
        clearTimeout(resting.current)
        // The press may end elsewhere, and is no click then.
        for (const end of ['pointerup', 'pointercancel']) document.addEventListener(end, releaseAtRest, { once: true })
      },
      onClick: release,
    },
  }
}
