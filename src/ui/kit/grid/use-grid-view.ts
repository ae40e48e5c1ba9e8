import { type RefCallback, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { CellCoord, GridHit } from './grid-column.ts'
import {
  type ColumnWidth,
  canPinColumns,
  drawnWindow,
  type GridView,
  hitAt,
  isSameWindow,
  layOutColumns,
  nearestCell,
  pageSize,
  scrollToShow,
} from './grid-layout.ts'

export type Point = { readonly clientX: number; readonly clientY: number }

/** Of the last grid. The next one most often stands in its place, and draws at once what is in sight there. */
let lastSize: Pick<GridView, 'width' | 'height'> | undefined

/** The scroll box of a grid: what of the rows and columns is drawn, and which cell lies where. */
export function useGridView(
  columns: readonly ColumnWidth[],
  /** Only lines that are rows belong to what the pointer selects. */
  { rowCount, lineCount }: { readonly rowCount: number; readonly lineCount: number },
  scrollRef: RefCallback<HTMLElement> | undefined,
  /** Where `scrollRef` scrolls to at first. */
  startsAt: Pick<GridView, 'left' | 'top'>,
) {
  const box = useRef<HTMLDivElement>(null)
  // Measured before the first drawing is seen; rows for the whole window are ready then.
  const [view, setView] = useState<GridView>(() => ({
    ...startsAt,
    ...(lastSize ?? { width: window.innerWidth, height: window.innerHeight }),
  }))
  const [pinnedFor, setPinnedFor] = useState(view.width)
  const arePinned = canPinColumns(columns, pinnedFor)
  const layout = useMemo(() => layOutColumns(columns, arePinned), [columns, arePinned])
  const shown = drawnWindow(layout, view, lineCount)
  const latest = useRef({ layout, rowCount, lineCount, shown })
  useLayoutEffect(() => {
    latest.current = { layout, rowCount, lineCount, shown }
  })
  useLayoutEffect(() => {
    const element = box.current
    if (element === null) return
    // A cell that becomes pinned, or stops being so, gets another field: letters on their way to this one would be lost.
    const pin = () => {
      if (element.querySelector('[data-editing]') === null) setPinnedFor(element.clientWidth)
      else element.addEventListener('focusin', pin, { once: true })
    }
    const measure = () => {
      const next = viewOf(element)
      lastSize = next
      setView((present) => (isSameView(present, next) ? present : next))
      pin()
    }
    measure()
    // Within the event: a letter that came before the drawing would be typed into a field that goes with it.
    const observer = new ResizeObserver(() => flushSync(measure))
    observer.observe(element)
    return () => {
      observer.disconnect()
      element.removeEventListener('focusin', pin)
    }
  }, [])

  const attach = useCallback<RefCallback<HTMLDivElement>>(
    (element) => {
      box.current = element
      return scrollRef?.(element)
    },
    [scrollRef],
  )
  /** Questions and moves that read the box as it is now. */
  const place = useMemo(
    () => ({
      box: (): HTMLElement | null => box.current,
      hitAt: (at: Point): GridHit | undefined => {
        const { point, view: now } = pointIn(box.current, at)
        return hitAt(latest.current.layout, now, latest.current.lineCount, point)
      },
      cellAt: (at: Point): CellCoord => {
        const { point, view: now } = pointIn(box.current, at)
        return nearestCell(latest.current.layout, now, latest.current.rowCount, point)
      },
      scrollToCell(cell: CellCoord): void {
        box.current?.scrollTo(scrollToShow(latest.current.layout, viewOf(box.current), cell))
      },
      pageSize: (): number => (box.current === null ? 1 : pageSize(viewOf(box.current))),
    }),
    [],
  )
  const onScroll = () => {
    if (box.current === null) return
    const next = viewOf(box.current)
    const isDrawn = isSameWindow(drawnWindow(layout, next, lineCount), latest.current.shown)
    // Within the event, so that the rows are there when the browser draws.
    if (!isDrawn) flushSync(() => setView(next))
  }
  return { boxRef: box, attach, onScroll, layout, shown, place }
}

const viewOf = (element: HTMLElement): GridView => ({
  left: element.scrollLeft,
  top: element.scrollTop,
  width: element.clientWidth,
  height: element.clientHeight,
})

const isSameView = (a: GridView, b: GridView): boolean =>
  a.left === b.left && a.top === b.top && a.width === b.width && a.height === b.height

function pointIn(element: HTMLElement | null, { clientX, clientY }: Point) {
  if (element === null) return { point: { x: 0, y: 0 }, view: { left: 0, top: 0, width: 0, height: 0 } }
  const { left, top } = element.getBoundingClientRect()
  return { point: { x: clientX - left, y: clientY - top }, view: viewOf(element) }
}
