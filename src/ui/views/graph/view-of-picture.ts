import { type GraphBox, type GraphPoint, type GraphSize, TITLE_HEIGHT } from './graph.ts'

/** What part of the picture is shown: where its origin stands in the view, and how large it is drawn. */
export type PictureView = GraphPoint & { readonly zoom: number }

export const ZOOM = { least: 0.1, most: 2, step: 1.25 } as const

const MARGIN = 24

/** Below this names can no longer be read. */
const READABLE_ZOOM = 0.6

/** Shows all, never larger than it is. */
export function viewOfAll(boxes: Iterable<GraphBox>, size: GraphSize): PictureView {
  const picture = boxAround([...boxes])
  return viewAt(
    Math.max(ZOOM.least, Math.min(fitOf(picture, size, 'width'), fitOf(picture, size, 'height'))),
    picture,
    size,
  )
}

/**
 * Shows all if it can be read then, else what begins at the upper left, like a page that scrolls, or what stands around
 * the given card.
 */
export function openingView(given: Iterable<GraphBox>, size: GraphSize, start?: GraphBox): PictureView {
  const boxes = [...given]
  const picture = boxAround(boxes)
  const acrossFit = fitOf(picture, size, 'width')
  const fit = Math.min(acrossFit, fitOf(picture, size, 'height'))
  const view = viewAt(fit < READABLE_ZOOM ? Math.max(READABLE_ZOOM, acrossFit) : fit, picture, size)
  if (start === undefined || fit >= READABLE_ZOOM) return view
  /** The card in the middle, but nothing empty beyond the picture's own edges. */
  const placed = (side: 'width' | 'height', position: number, middle: number) => {
    const [room, length] = [size[side], picture[side] * view.zoom]
    if (length + 2 * MARGIN <= room) return undefined
    const least = room - MARGIN - (position + picture[side]) * view.zoom
    return Math.min(MARGIN - position * view.zoom, Math.max(least, room / 2 - middle * view.zoom))
  }
  const centred = {
    x: placed('width', picture.x, start.x + start.width / 2) ?? view.x,
    y: placed('height', picture.y, start.y + TITLE_HEIGHT / 2) ?? view.y,
    zoom: view.zoom,
  }
  return withWholeColumn(centred, boxes, size, start)
}

/** Moved by up to the width of a card, so that the left edge cuts off none. The given one stays in sight. */
function withWholeColumn(view: PictureView, boxes: readonly GraphBox[], size: GraphSize, start: GraphBox): PictureView {
  const { x, y, zoom } = view
  const shifts = boxes.flatMap((box) => {
    const [left, top] = [x + box.x * zoom, y + box.y * zoom]
    const isCut = left < 0 && left + box.width * zoom > 0 && top < size.height && top + box.height * zoom > 0
    // What is wider holds cards.
    return isCut && -left < start.width * zoom ? [MARGIN - left] : []
  })
  const shift = Math.max(0, ...shifts)
  const end = x + (start.x + start.width) * zoom + shift
  return shift === 0 || end > size.width - MARGIN ? view : { ...view, x: x + shift }
}

/** Around all of them; empty without any. */
export function boxAround(boxes: readonly GraphBox[]): GraphBox {
  if (boxes.length === 0) return { x: 0, y: 0, width: 0, height: 0 }
  const x = Math.min(...boxes.map((box) => box.x))
  const y = Math.min(...boxes.map((box) => box.y))
  const right = Math.max(...boxes.map((box) => box.x + box.width))
  return { x, y, width: right - x, height: Math.max(...boxes.map((box) => box.y + box.height)) - y }
}

const fitOf = (picture: GraphBox, size: GraphSize, side: 'width' | 'height'): number =>
  Math.min(1, (size[side] - 2 * MARGIN) / picture[side])

const viewAt = (zoom: number, picture: GraphBox, size: GraphSize): PictureView => ({
  x: Math.max(MARGIN, (size.width - picture.width * zoom) / 2) - picture.x * zoom,
  y: Math.max(MARGIN, (size.height - picture.height * zoom) / 2) - picture.y * zoom,
  zoom,
})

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

/** The view is divided into so many steps each way. */
const STEPS = 4

/** What of the picture has to be drawn: what is in sight, and a step around it. It moves by whole steps. */
export function drawnPart({ x, y, zoom }: PictureView, size: GraphSize): GraphBox {
  const [stepX, stepY] = [size.width / zoom / STEPS, size.height / zoom / STEPS]
  return {
    x: (Math.floor(-x / zoom / stepX) - 1) * stepX,
    y: (Math.floor(-y / zoom / stepY) - 1) * stepY,
    width: (STEPS + 3) * stepX,
    height: (STEPS + 3) * stepY,
  }
}

export const overlaps = (box: GraphBox, other: GraphBox): boolean =>
  box.x < other.x + other.width &&
  other.x < box.x + box.width &&
  box.y < other.y + other.height &&
  other.y < box.y + box.height
