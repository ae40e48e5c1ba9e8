/*
 * Logs the beginning and end of each step, so that an overlap or another order would show.
 */
import { expect, test } from 'vitest'
import { createSerialMutations } from './serial-mutations.ts'

test('changes run one after the other, and a read waits for those before it', async () => {
  const { mutate, afterMutations } = createSerialMutations()
  const log: string[] = []
  const step = (name: string) => async () => {
    log.push(`${name} begins`)
    await new Promise((resolve) => setImmediate(resolve))
    log.push(`${name} ends`)
    return name
  }
  const failed = mutate(async () => {
    await step('first')()
    throw new Error('refused')
  })
  // Both are queued before the failing change has settled. Its rejection reaches its own caller,
  // while the queue goes on with the next step.
  const results = Promise.all([mutate(step('second')), afterMutations(step('read'))])
  await expect(failed).rejects.toThrow('refused')
  expect(await results).toEqual(['second', 'read'])
  expect(log).toEqual(['first begins', 'first ends', 'second begins', 'second ends', 'read begins', 'read ends'])
})
