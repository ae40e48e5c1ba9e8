/*
 * Stores one package in the cache and then tries to commit another release to the same entry, as
 * if the first had arrived during the download. The commit must fail and leave both folders as
 * they were.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { ReadBoundary } from '#host/files/read-boundary.ts'
import { commitRemoteCacheEntry } from './cache-commit.ts'
import { type RemoteCacheMarker, readCacheMarker, writeCacheMarker } from './cache-marker.ts'

/**
 * Two of these markers differ in the digest alone, so nothing but `integrity` can tell the
 * releases apart.
 */
const marker = (integrity: string): RemoteCacheMarker & { provenance: { integrity: string } } => ({
  version: '1.0.0',
  provenance: { kind: 'npm', integrity, tarballUrl: 'https://registry.test/items.tgz' },
  fetchedAt: '2026-11-20T00:00:00.000Z',
})

test('another package that came into the cache meanwhile is not overwritten', async () => {
  const cacheRoot = mkdtempSync(join(tmpdir(), 'varn-cache-'))
  onTestFinished(() => rmSync(cacheRoot, { recursive: true }))
  const [packageCacheDir, stagingDir] = [join(cacheRoot, 'entry'), join(cacheRoot, 'staged')]
  for (const folder of [packageCacheDir, stagingDir]) mkdirSync(folder)
  const theirs = marker('sha512-theirs')
  await writeCacheMarker(packageCacheDir, theirs)
  const committed = await ReadBoundary.enter(cacheRoot, [], () =>
    commitRemoteCacheEntry(cacheRoot, {
      expected: marker('sha512-ours'),
      staleMarker: undefined,
      packageCacheDir,
      stagingDir,
      stagedMarker: marker('sha512-ours'),
      keptMarkers: [],
      holdsStaleFiles: false,
      assertAuthorized() {},
    }),
  )
  // The entry is not the expected release, and without a `staleMarker` there was nothing known
  // that could be replaced. So the commit ends before any rename.
  expect(committed).toEqual(Result.failure('A valid cache entry appeared concurrently with different provenance'))
  expect(ReadBoundary.enter(cacheRoot, [], () => readCacheMarker(packageCacheDir))).toEqual(Result.success(theirs))
  // A failed commit does not clean up the staged folder; that is left to the caller.
  expect(existsSync(stagingDir)).toBe(true)
})
