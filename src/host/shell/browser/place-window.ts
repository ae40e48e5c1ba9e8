import type { DevtoolsConnection } from './devtools-connection.ts'
import type { Bounds } from './devtools-protocol.ts'

const FIRST_WIDTH = 1280
const FIRST_HEIGHT = 800
/** About the height of a title bar. */
const OFFSET = 32

type NewWindow = {
  readonly connection: DevtoolsConnection
  readonly sessionId: string
  /** Sessions of the windows that are there already. */
  readonly others: readonly string[]
  /** The browser has no window of an earlier run to remember. */
  readonly isFirstEver: boolean
}

/** The browser opens a window where the user left the last one, on whatever screen there is now; this does the rest. */
export async function placeWindow({ connection, sessionId, others, isFirstEver }: NewWindow): Promise<void> {
  if (!isFirstEver && others.length === 0) return
  const windowOf = (session: string) => connection.call('Browser.getWindowForTarget', {}, session)
  const { windowId, bounds } = await windowOf(sessionId)
  const { windowState, ...chosen } = bounds
  if (windowState !== 'normal') return
  const expression =
    '({ left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight })'
  const { result } = await connection.call('Runtime.evaluate', { expression, returnByValue: true }, sessionId)
  const taken = await Promise.all(others.map(async (session) => (await windowOf(session)).bounds))
  const place = isFirstEver ? firstPlace(chosen, result.value) : freePlace(chosen, taken, result.value)
  await connection.call('Browser.setWindowBounds', { windowId, bounds: place })
}

/** In the middle of the screen; where that is too small, as the browser has chosen. */
export function firstPlace(chosen: Bounds, screen: Bounds): Bounds {
  const place = { ...chosen }
  if (screen.width > FIRST_WIDTH) {
    place.left = screen.left + Math.floor((screen.width - FIRST_WIDTH) / 2)
    place.width = FIRST_WIDTH
  }
  if (screen.height > FIRST_HEIGHT) {
    place.top = screen.top + Math.floor((screen.height - FIRST_HEIGHT) / 2)
    place.height = FIRST_HEIGHT
  }
  return place
}

/** Down and to the right of windows that it would cover, and on from the screen's edge where there is no more room. */
export function freePlace(chosen: Bounds, taken: readonly Bounds[], screen: Bounds): Bounds {
  const next = (at: number, start: number, room: number) => (room > 0 ? start + ((at - start + OFFSET) % room) : at)
  let place = chosen
  for (let tries = 0; tries < taken.length && taken.some((other) => isCovered(other, place)); tries += 1) {
    place = {
      ...place,
      left: next(place.left, screen.left, screen.width - place.width),
      top: next(place.top, screen.top, screen.height - place.height),
    }
  }
  return place
}

/** Systems put a window some pixels beside the place that was asked for. */
const isCovered = (other: Bounds, { left, top }: Bounds): boolean =>
  Math.max(Math.abs(other.left - left), Math.abs(other.top - top)) < OFFSET / 2
