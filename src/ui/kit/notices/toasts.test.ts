import { expect, test } from 'vitest'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { droppedText } from './toasts.tsx'

test.each([
  ['12x', 'Enter a number. Not entered: 12x'],
  [' ', 'Enter a number.'],
])('of the text %j that could not be written is told: %s', async (text, expected) => {
  const words = {} as Parameters<ReturnType<typeof droppedText>>[1]
  expect(droppedText(text, () => 'Enter a number.')(await strictTranslator('en'), words)).toBe(expected)
})
