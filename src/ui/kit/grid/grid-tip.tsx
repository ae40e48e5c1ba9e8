import { type Ref, type RefObject, useEffect, useImperativeHandle, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { popupStyle } from '#ui/kit/popups/popup-position.ts'
import { useTrackedPosition } from '#ui/kit/popups/use-tracked-position.ts'

const TIP_DELAY_MS = 300

export type GridTipHandle = {
  /** Whoever was led to a cell reads what is wrong there without a pointer. */
  readonly showFor: (cell: () => HTMLElement | null) => void
}

type GridTipProps = {
  readonly ref: Ref<GridTipHandle>
  readonly box: RefObject<HTMLElement | null>
  /** Nothing when the cell shows all there is to know. */
  readonly textOf: (cell: HTMLElement) => string | undefined
}

type Tip = { readonly cell: HTMLElement; readonly text: string }

/** One tip for all cells: a component in each of them would slow scrolling down. */
export function GridTip({ ref, box, textOf }: GridTipProps) {
  const [hovered, setHovered] = useState<HTMLElement | null>(null)
  /** The grid may still scroll to the cell, which must not take its tip away. */
  const arrival = useRef<ReturnType<typeof setTimeout>>(undefined)
  useImperativeHandle(ref, () => ({
    showFor(cell) {
      clearTimeout(arrival.current)
      arrival.current = setTimeout(() => setHovered(cell()), TIP_DELAY_MS)
    },
  }))
  useEffect(() => {
    const grid = box.current
    if (grid === null) return
    let timer: ReturnType<typeof setTimeout> | undefined
    let under: HTMLElement | null = null
    const listening = new AbortController()
    const options = { signal: listening.signal, passive: true }
    const hide = () => {
      clearTimeout(timer)
      setHovered(null)
    }
    const follow = ({ target }: Event) => {
      const cell = target instanceof Element ? target.closest<HTMLElement>('.grid-cell, .grid-number') : null
      if (cell === under) return
      under = cell
      hide()
      if (cell === null) return
      timer = setTimeout(() => setHovered(cell), TIP_DELAY_MS)
    }
    const leave = () => {
      under = null
      hide()
    }
    grid.addEventListener('pointerover', follow, options)
    for (const type of ['pointerleave', 'scroll']) grid.addEventListener(type, leave, options)
    const begin = () => {
      clearTimeout(arrival.current)
      hide()
    }
    for (const type of ['pointerdown', 'keydown']) grid.addEventListener(type, begin, options)
    return () => {
      clearTimeout(timer)
      clearTimeout(arrival.current)
      listening.abort()
    }
  }, [box])
  // Worded when it is drawn: what is wrong in the cell can change under the pointer, and so can the language.
  const text = hovered?.isConnected ? textOf(hovered) : undefined
  return hovered === null || text === undefined ? null : <TipBox key={text} cell={hovered} text={text} />
}

function TipBox({ cell, text }: Tip) {
  const trigger = useRef(cell)
  const popup = useRef<HTMLDivElement>(null)
  const position = useTrackedPosition(trigger, popup)
  const { minWidth, ...style } = popupStyle(position)
  return createPortal(
    // A screen reader has all of it in the name of the field.
    <div
      ref={popup}
      aria-hidden="true"
      style={style}
      className="pointer-events-none fixed z-60 overflow-hidden whitespace-pre-line break-words rounded-md border border-border bg-raised px-2 py-1 text-foreground text-sm shadow-raised"
    >
      <div className="max-w-96">{text}</div>
    </div>,
    document.body,
  )
}
