import { expect, test } from 'vitest'
import { parseAppUrl, parseStrictUrl } from './strict-url.ts'

test.each([
  ['https://app.example', '/'],
  ['https://app.example/', '/'],
  ['https://app.example/packages/a%20b?owner=/../x#/..', '/packages/a b'],
  ['https://app.example/剣', '/剣'],
  ['https://app.example/a/../packages', null],
  ['https://app.example/a/%2e%2E/packages', null],
  ['https://app.example/a%2F..%2Fpackages', null],
  ['https://app.example/./packages', null],
  ['https://app.example//packages', null],
  ['https://app.example/%2Fpackages', null],
  ['https://app.example/a\\packages', null],
  ['https://app.example/a%5Cpackages', null],
  ['https://app.example/a%00', null],
  ['https://app.example/a\tb', null],
  ['https://app.example/%ff', null],
  ['/packages', null],
])('%j has the path %j', (text, path) => {
  expect(parseStrictUrl(text)?.path ?? null).toBe(path)
})

test.each([
  ['https://app.example/packages?window=1', true],
  ['https://app.example.net/packages', false],
  ['http://app.example/packages', false],
  ['https://app.example:8443/packages', false],
  ['https://ann@app.example/packages', false],
  ['https://app.example/a/../packages', false],
])("%s is the application's own: %s", (text, own) => {
  expect(parseAppUrl(text, 'https://app.example') !== null).toBe(own)
})
