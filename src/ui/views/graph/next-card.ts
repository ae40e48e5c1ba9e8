/*
 * Finds the card that a step in one of four directions leads to, by giving the boxes ahead of the
 * start a weighted distance and keeping the smallest.
 */
import { type GraphBox, TITLE_MIDDLE } from './graph.ts'

export type Direction = 'left' | 'right' | 'up' | 'down'

/** The nearest card in a direction, where what lies straight ahead counts as nearer than what lies aside. */
export function nextCard(boxes: ReadonlyMap<string, GraphBox>, from: string, direction: Direction): string | undefined {
  const start = boxes.get(from)
  if (start === undefined) return undefined
  const isSideways = direction === 'left' || direction === 'right'
  const sign = direction === 'right' || direction === 'down' ? 1 : -1
  let best: { readonly id: string; readonly distance: number } | undefined
  for (const [id, box] of boxes) {
    const across = box.x - start.x
    const along = box.y + TITLE_MIDDLE - (start.y + TITLE_MIDDLE)
    const ahead = sign * (isSideways ? across : along)
    if (id === from || ahead <= 0) continue
    // An offset to the side counts threefold. Going right, a card 100 across and level scores 100,
    // while one 50 across and 20 lower scores 50 + 60 = 110 and loses. On a tie the earlier box of
    // the map stays.
    const distance = ahead + 3 * Math.abs(isSideways ? along : across)
    if (best === undefined || distance < best.distance) best = { id, distance }
  }
  return best?.id
}
