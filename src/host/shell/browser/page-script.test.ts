/*
 * Runs the generated script in a bare `node:vm` context that has just the globals it touches on
 * the way to `varnHost`, and records what reaches the raw binding.
 */
import { createContext, runInContext } from 'node:vm'
import { expect, test } from 'vitest'
import { pageScript, RAW_BINDING } from './page-script.ts'

test('a long message leaves the page one piece a task, and the next one waits for its end', async () => {
  const posted: string[] = []
  const finished = Promise.withResolvers<void>()
  const page = createContext({
    [RAW_BINDING](piece: string) {
      // Keeps the first character, which marks whether more follows, and the last, which tells the
      // pieces apart.
      posted.push(piece[0] + piece.slice(-1))
      if (piece === '.b') finished.resolve()
    },
    MessageChannel,
    location: { origin: 'https://app' },
    navigator: { platform: 'Linux' },
    addEventListener() {},
  })
  // The script stops before it defines `varnHost` unless `window.top` is the window itself.
  runInContext('globalThis.window = globalThis; globalThis.top = globalThis', page)
  runInContext(pageScript('https://app'), page)
  runInContext('varnHost.post("x".repeat(500_000) + "a"); varnHost.post("b")', page)
  // The first piece goes out within `post`; the other three need later tasks.
  expect(posted).toEqual(['+x'])
  await finished.promise
  expect(posted).toEqual(['+x', '+x', '.a', '.b'])
})
