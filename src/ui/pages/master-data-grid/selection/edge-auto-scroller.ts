/** Distance from an edge within which dragging scrolls. */
const EDGE = 28
const FASTEST_STEP = 40

type ScrollStep = { readonly dx: number; readonly dy: number }

type Edges = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>

/** The farther the pointer is beyond an edge, the faster the box scrolls. */
export function edgeScrollVector({ clientX, clientY }: { clientX: number; clientY: number }, box: Edges): ScrollStep {
  return { dx: stepOf(clientX, box.left, box.right), dy: stepOf(clientY, box.top, box.bottom) }
}

function stepOf(position: number, start: number, end: number): number {
  const before = start + EDGE - position
  const behind = position - (end - EDGE)
  if (before > 0) return -Math.min(FASTEST_STEP, Math.ceil(before / 2))
  return behind > 0 ? Math.min(FASTEST_STEP, Math.ceil(behind / 2)) : 0
}

type EdgeAutoScroller = { readonly update: (step: ScrollStep) => void; readonly stop: () => void }

/** Scrolls a box frame by frame while something is dragged to its edge, until there is nothing left to scroll. */
export function createEdgeAutoScroller(
  box: () => Pick<
    Element,
    'scrollLeft' | 'scrollTop' | 'scrollWidth' | 'scrollHeight' | 'clientWidth' | 'clientHeight' | 'scrollBy'
  > | null,
  afterStep: () => void,
): EdgeAutoScroller {
  let step: ScrollStep = { dx: 0, dy: 0 }
  let frame = 0
  const scroll = () => {
    frame = 0
    const element = box()
    if (element === null) return
    const { scrollLeft, scrollTop, scrollWidth, scrollHeight, clientWidth, clientHeight } = element
    const left = Math.max(-scrollLeft, Math.min(step.dx, scrollWidth - clientWidth - scrollLeft))
    const top = Math.max(-scrollTop, Math.min(step.dy, scrollHeight - clientHeight - scrollTop))
    if (Math.abs(left) < 1 && Math.abs(top) < 1) return
    element.scrollBy({ left, top, behavior: 'instant' })
    afterStep()
    frame = requestAnimationFrame(scroll)
  }
  const stop = () => {
    cancelAnimationFrame(frame)
    frame = 0
    step = { dx: 0, dy: 0 }
  }
  return {
    update(next) {
      if (next.dx === 0 && next.dy === 0) return stop()
      step = next
      if (frame === 0) frame = requestAnimationFrame(scroll)
    },
    stop,
  }
}
