/*
 * Checks the trial reading of C# with a real worker. The nested text is reported as unreadable,
 * while a mere syntax error, as in class B, is not, and a second call answers from memory.
 */
import { expect, test } from 'vitest'
import { cliHost } from '#fixtures/cli-host.ts'
import { trialReadingOf } from './csharp-parser.ts'

test('C# that nobody can read is found in a worker, and what stands beside it can be read', async () => {
  const readOnTrial = trialReadingOf(cliHost())
  const texts = ['class A { }', 'a<'.repeat(25_000), 'class B { int x = ; }']
  const unreadable = async () => {
    const found = await readOnTrial(texts)
    return texts.map((text) => found.has(text))
  }
  expect(await unreadable()).toEqual([false, true, false])
  // No worker starts for what is known.
  const start = performance.now()
  expect(await unreadable()).toEqual([false, true, false])
  expect(performance.now() - start).toBeLessThan(500)
})
