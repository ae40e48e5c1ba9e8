import { expect, test } from 'vitest'
import { inSlices } from './in-slices.ts'

test('others run while long work goes on, and its result is given', async () => {
  let answers = 0
  const answering = setInterval(() => {
    answers += 1
  }, 1)
  function* waitForAnswers(): Generator<undefined, string> {
    while (answers < 2) yield
    return 'done'
  }
  expect(await inSlices(waitForAnswers())).toBe('done')
  clearInterval(answering)
})
