/*
 * Checks the arithmetic of both placing functions on plain rectangles, without a browser: first
 * where the very first window goes, then how a further one steps aside.
 */
import { expect, test } from 'vitest'
import { firstPlace, freePlace } from './place-window.ts'

const bounds = (left: number, top: number, width: number, height: number) => ({ left, top, width, height })

// Width and height are settled separately. In the first row left is 1920 + (1920 - 1280) / 2 =
// 2240 and top is 30 + (1050 - 800) / 2 = 155. In the third, 1366 is wide enough to centre, but
// 768 is too low, so top and height stay.
test.each([
  ['stands in the middle of a large screen', bounds(1920, 30, 1920, 1050), bounds(2240, 155, 1280, 800)],
  ['keeps what fits a small one', bounds(0, 0, 1024, 600), bounds(10, 20, 1004, 560)],
  ['takes the width that a low one has', bounds(0, 0, 1366, 768), bounds(43, 20, 1280, 560)],
])('the first window %s', (_, screen, place) => {
  expect(firstPlace(bounds(10, 20, 1004, 560), screen)).toEqual(place)
})

/**
 * Leaves the chosen window 1440 - 1100 = 340 pixels of room across and 900 - 700 = 200 down.
 */
const screen = bounds(0, 0, 1440, 900)
const chosen = bounds(200, 100, 1100, 700)
// A window less than 16 pixels off counts as covered, as 199, 101 is by 200, 100. A step past the
// room wraps round: (330 + 32) % 340 = 22 and (190 + 32) % 200 = 22. In the last row the window is
// as high as the screen, so only left moves.
test.each([
  ['stays where nothing is', [bounds(10, 20, 500, 500)], chosen],
  ['uncovers the one below', [bounds(199, 101, 1100, 700)], bounds(232, 132, 1100, 700)],
  ['passes all that are in the way', [chosen, bounds(232, 132, 1100, 700)], bounds(264, 164, 1100, 700)],
  ['never leaves the screen', [bounds(330, 190, 1100, 700)], bounds(22, 22, 1100, 700), bounds(330, 190, 1100, 700)],
  ['moves only where there is room', [bounds(0, 0, 700, 900)], bounds(32, 0, 700, 900), bounds(0, 0, 700, 900)],
])('a further window %s', (_, taken, place, from = chosen) => {
  expect(freePlace(from, taken, screen)).toEqual(place)
})
