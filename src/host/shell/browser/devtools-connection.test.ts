/*
 * Drives the connection through in-memory streams in place of the browser's two pipes: what a test
 * writes to `fromBrowser` is what the browser would have said. One test covers how messages are
 * put together from fragments, the other what becomes of calls when that stream closes.
 */
import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { connectDevtools } from './devtools-connection.ts'

test('messages arrive whole, however the pipe cuts them', async () => {
  const fromBrowser = new PassThrough()
  const connection = connectDevtools(new PassThrough(), fromBrowser)
  const urls: string[] = []
  connection.listen((event) => {
    if (event.method === 'Page.windowOpen') urls.push(event.params.url)
  })
  const answer = connection.call('Browser.close', {})
  // The empty last entry makes `join` put a NUL behind the second message too; without it that
  // message would never count as complete and `answer` would stay pending.
  const bytes = Buffer.from(
    ['{"method":"Page.windowOpen","params":{"url":"é漢"}}', '{"id":1,"result":{}}', ''].join('\0'),
  )
  // One byte a chunk cuts through the two bytes of é and the three of 漢, so text decoded chunk by
  // chunk would come out garbled.
  for (const byte of bytes) fromBrowser.write(Buffer.of(byte))
  expect(await answer).toEqual({})
  expect(urls).toEqual(['é漢'])
})

test('calls fail once the browser is gone', async () => {
  const fromBrowser = new PassThrough()
  const connection = connectDevtools(new PassThrough(), fromBrowser)
  const waiting = connection.call('Page.enable', {})
  fromBrowser.destroy()
  await expect(waiting).rejects.toThrow('The browser has ended')
  await expect(connection.call('Page.enable', {})).rejects.toThrow('The browser has ended')
})
