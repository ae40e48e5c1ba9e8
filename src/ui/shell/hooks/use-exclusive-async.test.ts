import { expect, test, vi } from 'vitest'
import { exclusiveRunner } from './use-exclusive-async.ts'

test('a task that comes while another runs is not run, and late progress is not shown', async () => {
  const shown: (string | null)[] = []
  const run = exclusiveRunner((label) => shown.push(label))
  const first = Promise.withResolvers<void>()
  let progress = (_: string) => {}
  const running = run('Fetching', (show) => {
    progress = show
    return first.promise
  })
  const second = vi.fn()
  await run('Second', second)
  expect(second).not.toHaveBeenCalled()
  progress('Unpacking')
  first.reject(new Error('offline'))
  await expect(running).rejects.toThrow('offline')
  progress('Late')
  expect(shown).toEqual(['Fetching', 'Unpacking', null])
  await run('Third', async () => progress('Later'))
  expect(shown).toEqual(['Fetching', 'Unpacking', null, 'Third', null])
})
