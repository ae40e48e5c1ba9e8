import { expect, test } from 'vitest'
import type { ReplacedGuid } from '#core/contract/unity-channels.ts'
import { createTranslator } from '#core/messages/translator.ts'
import { unityProjectRefusalLines } from './unity-refusals.ts'

const linesOf = (files: readonly string[], generated: readonly string[], replacedGuids: readonly ReplacedGuid[] = []) =>
  unityProjectRefusalLines({ kind: 'filesInTheWay', files, generated, replacedGuids }, createTranslator('en'))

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
  const used = { file: 'A5.cs', from: 'aa', to: 'bb', referencedBy: ['Main.unity'] }
  expect(linesOf([], names, [used]).slice(0, 2)).toEqual([
    expect.stringContaining('A5.cs was generated'),
    'A5.cs gets its own .meta file back. To keep it in Main.unity, replace there: aa → bb',
  ])
})

test('where Git ignores all ".meta" files, one line has their number, and scenes are still named', () => {
  const names = Array.from({ length: 300 }, (_, index) => `A${index}.cs`)
  const used = { file: 'A5.cs', from: 'aa', to: 'bb', referencedBy: ['Main.unity'] }
  expect(linesOf([], names, [used])).toEqual([
    expect.stringMatching(/^300 generated files in Assets\/VarnGenerated have no \.meta file/),
    expect.stringContaining('aa → bb'),
  ])
})
