/*
 * Checks which names may form a cache path, and that neither `..` nor a link takes one out of the
 * root. The path of a release is only computed, so `/cache` need not exist; the other tests work
 * in a real temporary folder.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { inspectCacheEntry } from './cache-lookup.ts'
import { ensureCacheDirectory, remoteCachePathFor } from './cache-paths.ts'

/**
 * A full commit id of 40 hexadecimal digits; a branch name such as `main` is refused.
 */
const commitSha = 'a'.repeat(40)
const release = { owner: 'acme', repo: 'items', version: '1.0.0', commitSha }

// The second row has a bad owner and a bad repository but expects only the owner in the message,
// which fixes the order of the checks.
test.each([
  ['a folder for each commit', release, Result.success(join('/cache/git/acme/items/1.0.0', commitSha))],
  ['the owner first', { ...release, owner: '..', repo: 'a/b' }, Result.failure('Invalid GitHub owner: ..')],
  ['the repository', { ...release, repo: 'a/b', version: 'x' }, Result.failure('Invalid GitHub repository: a/b')],
  ['the version', { ...release, version: '../1' }, Result.failure('Invalid package version: ../1')],
  ['the commit', { ...release, commitSha: 'main' }, Result.failure('Invalid GitHub commit SHA: main')],
])('a path names %s', (_, given, expected) => {
  expect(remoteCachePathFor('/cache', given)).toEqual(expected)
})

let folder = ''
let cacheRoot = ''

beforeEach(() => {
  // The system's temporary folder can lie behind a link, as on macOS. Resolving it first keeps the
  // expected paths equal to resolved ones.
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-cache-')))
  cacheRoot = join(folder, 'cache')
  mkdirSync(cacheRoot)
})
afterEach(() => rmSync(folder, { recursive: true }))

test('folders are made below the root alone', () => {
  expect(ensureCacheDirectory(cacheRoot, 'npm/items')).toBe(join(cacheRoot, 'npm/items'))
  expect(() => ensureCacheDirectory(cacheRoot, '../other')).toThrow('Remote package cache path is outside its root')
})

test('a link in the cache leads nowhere', () => {
  // The folders exist behind the link, so the refusal comes from where they are. If they were
  // missing, `inspectCacheEntry` would answer `absent` and the test would show nothing.
  mkdirSync(join(folder, 'other/items/1.0.0'), { recursive: true })
  symlinkSync(join(folder, 'other'), join(cacheRoot, 'npm'))
  const message = 'Remote package cache path resolves outside its root'
  expect(() => ensureCacheDirectory(cacheRoot, 'npm/items')).toThrow(message)
  const expected = { version: '1.0.0', provenance: { kind: 'github', commitSha } } as const
  expect(inspectCacheEntry(cacheRoot, join(cacheRoot, 'npm/items/1.0.0'), expected)).toEqual(Result.failure(message))
})
