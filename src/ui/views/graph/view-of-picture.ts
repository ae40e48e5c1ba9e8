import { type GraphBox, type GraphPoint, type GraphSize, TITLE_HEIGHT } from './graph.ts'

/** What part of the picture is shown: where its origin stands in the view, and how large it is drawn. */
export type PictureView = GraphPoint & { readonly zoom: number }

export const ZOOM = { least: 0.1, most: 2, step: 1.25 } as const

const MARGIN = 24

/** Shows all, never larger than it is. */
export function viewOfAll(boxes: Iterable<GraphBox>, size: GraphSize): PictureView {
  const all = [...boxes]
  if (all.length === 0) return { x: 0, y: 0, zoom: 1 }
  const left = Math.min(...all.map(({ x }) => x))
  const top = Math.min(...all.map(({ y }) => y))
  const width = Math.max(...all.map((box) => box.x + box.width)) - left
  const height = Math.max(...all.map((box) => box.y + box.height)) - top
  const fitting = Math.min((size.width - 2 * MARGIN) / width, (size.height - 2 * MARGIN) / height, 1)
  const zoom = Math.max(ZOOM.least, fitting)
  return {
    x: (size.width - width * zoom) / 2 - left * zoom,
    y: (size.height - height * zoom) / 2 - top * zoom,
    zoom,
  }
}

/** The middle of the view stays where it is. */
export function zoomed(view: PictureView, size: GraphSize, factor: number): PictureView {
  const zoom = Math.min(ZOOM.most, Math.max(ZOOM.least, view.zoom * factor))
  const scale = zoom / view.zoom
  const [middleX, middleY] = [size.width / 2, size.height / 2]
  return { x: middleX - (middleX - view.x) * scale, y: middleY - (middleY - view.y) * scale, zoom }
}

/** Moved by as little as brings the title of a card into sight; the same view when it is there. */
export function withCardInSight(view: PictureView, size: GraphSize, box: GraphBox): PictureView {
  const shift = (start: number, length: number, room: number) => {
    if (start < MARGIN) return MARGIN - start
    return Math.min(0, Math.max(room - MARGIN - start - length, MARGIN - start))
  }
  const x = shift(view.x + box.x * view.zoom, box.width * view.zoom, size.width)
  const y = shift(view.y + box.y * view.zoom, Math.min(box.height, TITLE_HEIGHT) * view.zoom, size.height)
  return x === 0 && y === 0 ? view : { ...view, x: view.x + x, y: view.y + y }
}
