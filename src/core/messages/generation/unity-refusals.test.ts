import { expect, test } from 'vitest'
import { createTranslator } from '#core/messages/translator.ts'
import { unityProjectRefusalLines } from './unity-refusals.ts'

test('a few files in the way are told one by one; many have lost what showed that they are generated', () => {
  const linesOf = (count: number) => {
    const files = Array.from({ length: count }, (_, index) => `A${index}.cs`)
    return unityProjectRefusalLines({ kind: 'filesInTheWay', folder: 'Assets/V', files }, createTranslator('en'))
  }
  expect(linesOf(1)).toEqual(['Move or rename A0.cs: it is not generated.'])
  expect(linesOf(12)).toEqual([
    'If nobody has changed these files, delete Assets/V and update again.',
    ...Array.from({ length: 10 }, (_, index) => `A${index}.cs`),
    'and 2 more',
  ])
})
