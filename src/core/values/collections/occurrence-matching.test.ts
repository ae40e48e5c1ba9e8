import { expect, test } from 'vitest'
import { matchOccurrences } from './occurrence-matching.ts'

test.each([
  ['the first gives way to one that fits nowhere else', { candidates: [[0, 1], [0]] }, [1, 0]],
  ['a chain of holders moves on', { candidates: [[0, 1], [1, 2], [0]] }, [1, 2, 0]],
  [
    'three cannot share two',
    {
      candidates: [
        [0, 1],
        [0, 1],
        [0, 1],
      ],
    },
    [1, 0, undefined],
  ],
  [
    'a preferred entry is kept',
    {
      candidates: [
        [0, 1],
        [0, 1],
      ],
      preferred: [1, undefined],
    },
    [1, 0],
  ],
  ['a preference wins over the order', { candidates: [[0], [0]], preferred: [undefined, 0] }, [undefined, 0]],
  ['a preference yields where it costs no match', { candidates: [[0], [0, 1]], preferred: [undefined, 0] }, [0, 1]],
  ['a preference that is no candidate is ignored', { candidates: [[0]], preferred: [1] }, [0]],
  ['a satisfied entry takes none', { candidates: [[0], [0]], satisfied: [true, false] }, [undefined, 0]],
])('%s', (_, given, matched) => {
  expect(matchOccurrences(given)).toEqual(matched)
})
