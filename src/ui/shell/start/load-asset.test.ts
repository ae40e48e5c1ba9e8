/*
 * Runs `loadAsset` against a stubbed `fetch`: a plain module, a packed one, a missing one and a
 * packed one cut short.
 */
import { gzipSync } from 'node:zlib'
import { afterEach, expect, test, vi } from 'vitest'
import { Result } from '#core/values/result.ts'
import { loadAsset } from './load-asset.ts'

const module = Buffer.from('a module '.repeat(8000))
const packed = gzipSync(module)

afterEach(() => {
  vi.unstubAllGlobals()
})

/**
 * The message may be a matcher too: the text for a broken archive comes from elsewhere, so that
 * case checks only that it is a string.
 */
const refusal = (message: string) => Result.failure({ kind: 'csharpParserInitialization', message })

test.each([
  ['/grammar.wasm', new Response(module), Result.success(new Uint8Array(module))],
  ['/grammar.wasm.gz', new Response(packed), Result.success(new Uint8Array(module))],
  ['/missing.wasm', new Response('Not found', { status: 404 }), refusal('C# parser asset load failed (404)')],
  ['/broken.wasm.gz', new Response(packed.subarray(0, -100)), refusal(expect.any(String))],
])('%s', async (url, response, expected) => {
  vi.stubGlobal('fetch', async () => response)
  expect(await loadAsset(url)).toEqual(expected)
})
