/*
 * Checks the bookkeeping of operations by window, with mocked handlers in place of real sources.
 * Most tests resolve first to get a resolution id and then fetch, cancel or let time pass. Pages
 * are plain objects whose document can be declared gone, and a source that hangs is played by a
 * promise that settles on abort. The mocks and the operations are set up anew before each test.
 */
import { once } from 'node:events'
import { beforeEach, expect, test, vi } from 'vitest'
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildPackages } from '#fixtures/project-builder.ts'
import type { RemotePackageHandlers } from './remote-package-access.ts'
import { type OperationContext, RemotePackageOperations } from './remote-package-operations.ts'

const packageId = PackageId.trusted('items')
/**
 * Serves both as the artifact that resolving yields and as the lock entry that fetching returns.
 */
const pin: ProjectLockEntry = {
  sourceKind: 'npm',
  packageId,
  version: '1.0.0',
  integrity: 'sha512-A',
  packageName: 'items',
  tarballUrl: 'https://registry.test/items/-/items-1.0.0.tgz',
}
const [items] = buildPackages({ items: {} })

function openPage(): OperationContext & { isOpen: boolean } {
  // Every call makes a new window object, so two pages from here count as two windows. The checks
  // read isOpen when they are called, so a test can close the page later.
  const page = {
    window: {},
    isOpen: true,
    isDocumentCurrent: () => page.isOpen,
    assertCurrent() {
      if (!page.isOpen) throw new Error('The page is gone')
    },
  }
  return page
}

const fetched = () => {
  if (items === undefined) throw new Error('The package was not built')
  return Result.success({ package: items, lockEntry: pin, warnings: [] })
}
const fetch = vi.fn<RemotePackageHandlers['fetch']>()
const resolve = vi.fn<RemotePackageHandlers['resolve']>()

/** What a source does that never answers. */
async function untilAborted(signal: AbortSignal): Promise<Result<never, { message: string }>> {
  // A signal that is already aborted sends no further event, and waiting for one would hang.
  if (!signal.aborted) await once(signal, 'abort')
  return Result.failure({ message: 'aborted' })
}

let operations: RemotePackageOperations
const limits = { resolutions: 2, requestSeconds: 300, unfetchedMinutes: 10 }

beforeEach(() => {
  // The reset also clears recorded calls, so a check for calls sees those of its own test only.
  resolve.mockReset().mockResolvedValue(Result.success(pin))
  fetch.mockReset().mockImplementation(async () => fetched())
  operations = new RemotePackageOperations(async () => ({ resolve, fetch }), limits)
})

/**
 * The default id 'install' is also the one that a test has to name when it cancels.
 */
const ask = (page: OperationContext, operationId = 'install') =>
  operations.resolve(operationId, page, (handlers, signal) =>
    handlers.resolve({ source: { kind: 'npm', packageName: 'items' }, range: undefined }, signal),
  )

async function resolutionOf(page: OperationContext, operationId?: string): Promise<string> {
  const reply = await ask(page, operationId)
  if (reply.kind !== 'success') throw new Error(JSON.stringify(reply))
  return reply.versionInfo.resolutionId
}

/**
 * The minutes are the limit set above, not the time that has passed.
 */
const expired = { kind: 'refused', refusal: { kind: 'resolutionExpired', minutes: 10 } }

test('a resolved package is fetched once, by the window that resolved it, with the pins to keep', async () => {
  const page = openPage()
  const resolutionId = await resolutionOf(page)
  // Another window gets the same answer as for an expired id, and its attempt does not use up the
  // resolution.
  expect(await operations.fetchRemotePackageThroughMain({ resolutionId }, openPage())).toEqual(expired)
  // Pins travel as plain snapshots and are restored before the handler sees them.
  const keepPinned = [ProjectLockEntry.toSnapshotDto(pin)]
  expect(await operations.fetchRemotePackageThroughMain({ resolutionId, keepPinned }, page)).toMatchObject({
    kind: 'fetched',
    package: { id: 'items' },
    lockEntry: pin,
  })
  expect(fetch.mock.lastCall?.[1].keepPinned).toEqual([pin])
  // The first fetch has taken the operation out of its resolved phase, so the id works once.
  expect(await operations.fetchRemotePackageThroughMain({ resolutionId }, page)).toEqual(expired)
})

test('a pin that cannot be restored ends the operation', async () => {
  const page = openPage()
  const resolutionId = await resolutionOf(page)
  // An id with a space in it is not a valid package id, so restoring the entry fails.
  const keepPinned = [{ ...pin, packageId: 'a b' }]
  const refused = { kind: 'failed', errors: [{ message: 'Invalid lock entry' }], warnings: [] }
  expect(await operations.fetchRemotePackageThroughMain({ resolutionId, keepPinned }, page)).toEqual(refused)
  expect(fetch).not.toHaveBeenCalled()
})

test('a window has one operation at a time, and one that was cancelled makes room', async () => {
  const page = openPage()
  resolve.mockImplementation((_, signal) => untilAborted(signal))
  // Not awaited, as it settles only when it is aborted. It still joins before the second request,
  // which starts after it.
  const first = ask(page, 'first')
  expect(await ask(page, 'second')).toEqual({ kind: 'refused', refusal: { kind: 'busy' } })
  // The id is right but the window is another one.
  expect(await operations.cancel('first', openPage())).toBe(false)
  // Cancelling returns after the first request has ended, so the window is free for the next
  // operation.
  expect(await operations.cancel('first', page)).toBe(true)
  expect(await first).toMatchObject({ kind: 'failure' })
  resolve.mockResolvedValue(Result.success(pin))
  expect(await ask(page, 'second')).toMatchObject({ kind: 'success' })
})

test('a cancelled fetch says so', async () => {
  const page = openPage()
  const resolutionId = await resolutionOf(page)
  // The handler reports an ordinary failure after the abort. The reply must say 'cancelled' all
  // the same.
  fetch.mockImplementation(async (_, { signal }) =>
    Result.mapError(await untilAborted(signal), (error) => ({ errors: [error], warnings: [] })),
  )
  const fetching = operations.fetchRemotePackageThroughMain({ resolutionId }, page)
  expect(await operations.cancel('install', page)).toBe(true)
  expect(await fetching).toEqual({ kind: 'cancelled' })
})

test('what a page began ends when another page of its window begins something', async () => {
  const page = openPage()
  // Only the first call hangs; the next one falls back to the answer set before each test.
  resolve.mockImplementationOnce((_, signal) => untilAborted(signal))
  const first = ask(page)
  // The page must close while its request is running. Closed earlier, it would be turned away
  // before the handler is called, with the same error.
  await expect.poll(() => resolve).toHaveBeenCalled()
  page.isOpen = false
  // A new document in the same window: the window object is shared, while the checks belong to the
  // new page.
  const reloaded = { ...openPage(), window: page.window }
  const second = ask(reloaded, 'other')
  await expect(first).rejects.toThrow('The page is gone')
  expect(await second).toMatchObject({ kind: 'success' })
})

test('requests and resolutions of one operation are limited', async () => {
  const page = openPage()
  await ask(page)
  await ask(page)
  // With a limit of 2, two resolutions count and the third is refused before the handler is
  // called.
  expect(await ask(page)).toEqual({ kind: 'refused', refusal: { kind: 'resolutionLimit', limit: 2 } })

  // The deadline is 10 milliseconds, and the handler answers only when that aborts its signal.
  operations = new RemotePackageOperations(async () => ({ resolve, fetch }), { ...limits, requestSeconds: 0.01 })
  resolve.mockImplementation((_, signal) => untilAborted(signal))
  expect(await ask(page)).toEqual({ kind: 'refused', refusal: { kind: 'timeLimit', seconds: 0.01 } })
})

test('a resolution that nobody fetches expires', async () => {
  // Only the timers behind the expiry are faked. The deadline of a request comes from
  // AbortSignal.timeout and is left alone.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    const page = openPage()
    const resolutionId = await resolutionOf(page)
    // 10 minutes are 600,000 milliseconds, exactly the time after which the resolution lapses.
    vi.advanceTimersByTime(10 * 60_000)
    expect(await operations.fetchRemotePackageThroughMain({ resolutionId }, page)).toEqual(expired)
  } finally {
    vi.useRealTimers()
  }
})
