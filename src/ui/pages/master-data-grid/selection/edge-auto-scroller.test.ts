import { afterEach, expect, test, vi } from 'vitest'
import { createEdgeAutoScroller, edgeScrollVector } from './edge-auto-scroller.ts'

afterEach(() => vi.unstubAllGlobals())

test('the farther beyond an edge, the faster; in the middle not at all', () => {
  const box = { left: 0, right: 500, top: 0, bottom: 500 }
  const at = (clientX: number, clientY: number) => edgeScrollVector({ clientX, clientY }, box)
  expect(at(250, 250)).toEqual({ dx: 0, dy: 0 })
  expect(at(490, 250).dx).toBeGreaterThan(0)
  expect(at(250, -1000).dy).toBeLessThan(at(250, 10).dy)
})

test('scrolls frame by frame up to the end, and tells after each step', () => {
  const frames: (() => void)[] = []
  vi.stubGlobal('requestAnimationFrame', (frame: () => void) => frames.push(frame))
  vi.stubGlobal('cancelAnimationFrame', () => frames.splice(0))
  const runFrame = () => frames.shift()?.()
  const box = {
    scrollLeft: 0,
    scrollTop: 0,
    scrollWidth: 100,
    scrollHeight: 125,
    clientWidth: 100,
    clientHeight: 100,
    scrollBy({ top = 0 }: ScrollToOptions = {}) {
      box.scrollTop += top
    },
  }
  const tops: number[] = []
  const scroller = createEdgeAutoScroller(
    () => box as unknown as Element,
    () => tops.push(box.scrollTop),
  )
  scroller.update({ dx: 10, dy: 10 })
  scroller.update({ dx: 10, dy: 10 })
  while (frames.length > 0) runFrame()
  expect(tops).toEqual([10, 20, 25])
  scroller.update({ dx: 0, dy: -10 })
  scroller.stop()
  runFrame()
  expect(box.scrollTop).toBe(25)
})
