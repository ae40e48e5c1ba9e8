import { expect, test } from 'vitest'
import { oneByOne } from './one-by-one.ts'

test('each subject is asked about once, after the one before it has ended, and every caller hears the end', async () => {
  const asked: string[] = []
  const answers: PromiseWithResolvers<void>[] = []
  const ask = oneByOne(String, async (subject: string) => {
    asked.push(subject)
    const answer = Promise.withResolvers<void>()
    answers.push(answer)
    await answer.promise
  })
  const harbour = [ask('harbour'), ask('harbour')]
  const lagoon = ask('lagoon')
  await expect.poll(() => asked).toEqual(['harbour'])
  answers[0]?.reject(new Error('gone'))
  for (const one of harbour) await expect(one).rejects.toThrow('gone')
  await expect.poll(() => asked).toEqual(['harbour', 'lagoon'])
  answers[1]?.resolve()
  await lagoon
  void ask('harbour')
  await expect.poll(() => asked).toEqual(['harbour', 'lagoon', 'harbour'])
})
