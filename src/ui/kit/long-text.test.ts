import { expect, test } from 'vitest'
import { piecesOfText } from './long-text.tsx'

test.each([0, 1, 200, 201, 1000])('no line of %i is lost between the pieces of a text', (count) => {
  const text = Array.from({ length: count }, (_, line) => `line ${line}\n`).join('')
  const pieces = piecesOfText(text)
  expect(pieces.map((piece) => piece.text).join('')).toBe(text)
  expect(pieces.reduce((sum, { lineCount }) => sum + lineCount, 0)).toBe(count)
})
