import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAppProtocolHandler } from './app-protocol.ts'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varn-assets-'))
  mkdirSync(join(folder, 'assets/catalog'), { recursive: true })
  writeFileSync(join(folder, 'index.html'), '<title>Varn</title>')
  writeFileSync(join(folder, 'assets/main.JS'), 'start()')
  writeFileSync(join(folder, 'assets/parser.wasm'), new Uint8Array([0, 97, 115, 109]))
  writeFileSync(join(folder, 'assets/catalog/größe.json'), '{}')
})
afterEach(() => rmSync(folder, { recursive: true }))

function openFolder() {
  const serve = createAppProtocolHandler(folder)
  return (path: string, method = 'GET') => {
    const { status, headers, body } = serve({ method, url: `https://app.varn.invalid${path}` })
    return { status, headers, text: new TextDecoder().decode(body) }
  }
}

test.each([
  ['/', 200, 'text/html; charset=utf-8', '<title>Varn</title>'],
  ['/?window=2#top', 200, 'text/html; charset=utf-8', '<title>Varn</title>'],
  ['/assets/main.JS', 200, 'text/javascript; charset=utf-8', 'start()'],
  ['/assets/parser.wasm', 200, 'application/octet-stream', '\0asm'],
  ['/assets/catalog/gr%C3%B6%C3%9Fe.json', 200, 'application/json; charset=utf-8', '{}'],
  ['/assets/missing.js', 404, 'text/plain; charset=utf-8', 'Not found'],
  ['/assets', 404, 'text/plain; charset=utf-8', 'Not found'],
  ['/assets/%2e%2e/index.html', 400, 'text/plain; charset=utf-8', 'Invalid app URL'],
  ['.example/index.html', 400, 'text/plain; charset=utf-8', 'Invalid app URL'],
])('%s is answered with %i', (path, status, contentType, text) => {
  expect(openFolder()(path)).toMatchObject({ status, headers: { 'content-type': contentType }, text })
})

test('HEAD has the headers of GET and no body, and other methods are refused', () => {
  const request = openFolder()
  const page = request('/')
  expect(page.headers).toMatchObject({ 'content-length': '19', 'x-content-type-options': 'nosniff' })
  expect(page.headers['content-security-policy']).toContain("default-src 'none'")
  expect(request('/', 'HEAD')).toEqual({ ...page, text: '' })
  expect(request('/', 'POST')).toMatchObject({ status: 405, headers: { allow: 'GET, HEAD' } })
})

test('an asset that is replaced while the program runs is served as it was', () => {
  const request = openFolder()
  writeFileSync(join(folder, 'assets/main.JS'), 'other()')
  expect(request('/assets/main.JS').text).toBe('start()')
})

test('what a request does to its answer does not reach the next one', () => {
  const serve = createAppProtocolHandler(folder)
  const request = { method: 'GET', url: 'https://app.varn.invalid/assets/main.JS' }
  serve(request).body.fill(0)
  expect(new TextDecoder().decode(serve(request).body)).toBe('start()')
})

test.skipIf(process.platform === 'win32')('links among the files stop the program', () => {
  symlinkSync('/etc/hostname', join(folder, 'assets/catalog/linked.json'))
  expect(openFolder).toThrow(`Renderer asset may not be a symlink: ${join(folder, 'assets/catalog/linked.json')}`)
  rmSync(join(folder, 'assets'), { recursive: true })
  symlinkSync(tmpdir(), join(folder, 'assets'))
  expect(openFolder).toThrow('Renderer asset directory must be a non-symlink directory')
  rmSync(join(folder, 'index.html'))
  symlinkSync('/etc/hostname', join(folder, 'index.html'))
  expect(openFolder).toThrow('Renderer asset must be a regular non-symlink file')
})
