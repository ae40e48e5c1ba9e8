import { expect, test } from 'vitest'
import { createTranslator } from '#core/messages/translator.ts'
import { unityProjectRefusalLines } from './unity-refusals.ts'

const linesOf = (files: readonly string[], generated: readonly string[]) =>
  unityProjectRefusalLines({ kind: 'filesInTheWay', files, generated, replacedGuids: [] }, createTranslator('en'))

test('a file of people is to be moved; of generated ones without their ".meta" files each is told, and no folder', () => {
  const names = Array.from({ length: 12 }, (_, index) => `A${index}.cs`)
  expect(linesOf(['A0.cs'], [])).toEqual(['Move or rename A0.cs: it is not generated.'])
  expect(linesOf(names, [])).toHaveLength(11)
  expect(linesOf([], names)).toEqual(
    names.map(
      (name) =>
        `${name} was generated, but its .meta file is missing or new. If nobody has changed it, delete both and update again.`,
    ),
  )
})
