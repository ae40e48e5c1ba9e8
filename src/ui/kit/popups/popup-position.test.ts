/*
 * Checks where a popup goes in a window of 800 by 600, for triggers 32 high and 200 wide.
 */
import { expect, test } from 'vitest'
import { popupPosition } from './popup-position.ts'

const size = { width: 800, height: 600 }
const trigger = (left: number, top: number) => ({ left, top, bottom: top + 32, width: 200 })

// Only the listed fields are compared. In the third case 600 - 322 - 4 - 8 = 266 is left below, at
// least 200, so the popup stays there although 278 is free above.
test.each([
  ['room below', trigger(100, 100), { left: 100, top: 136, bottom: null, maxWidth: 692, maxHeight: 320 }],
  ['no room below', trigger(100, 500), { left: 100, top: null, bottom: 104, maxWidth: 692, maxHeight: 320 }],
  ['room for some options below', trigger(100, 290), { left: 100, top: 326, bottom: null, maxHeight: 266 }],
  ['trigger reaches over the right edge', trigger(700, 100), { left: 592, minWidth: 200, maxWidth: 200 }],
  ['trigger scrolled away above', trigger(100, -400), { top: -364, maxHeight: 320 }],
])('%s', (_, rectangle, expected) => {
  expect(popupPosition(rectangle, size)).toMatchObject(expected)
})
