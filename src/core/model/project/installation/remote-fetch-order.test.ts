/*
 * Checks which missing package is fetched next after an edit and what such a fetch asks for.
 * `nextAfter` builds the project before and after the edit, both around `game`, and returns the
 * dependency chosen; the last test passes that dependency on to the locator.
 */
import { expect, test } from 'vitest'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { packagesOpeningReaches } from './opening-reach.ts'
import { nextFetchableRemoteDependency, requestedRemoteLocatorFor } from './remote-fetch-order.ts'

/**
 * Spreading `false` adds nothing, so without a range the key is absent.
 */
const asksFor = (packageId: string, versionRange?: string) => ({
  packageId,
  source: { kind: 'github', owner: 'studio', repo: packageId },
  ...(versionRange !== undefined && { versionRange }),
})
const pin: ProjectLockEntry = {
  sourceKind: 'github',
  packageId: PackageId.trusted('gems'),
  owner: 'studio',
  repo: 'gems',
  subdirectory: 'packages/gems',
  version: '1.0.0',
  integrity: 'sha256-x',
  commitSha: 'c0ffee',
}
const dependencies = (...list: readonly object[]): ShortPackage => ({
  dependencies: list.map((entry) => ({ ...entry })),
})

/**
 * `earlier` and `edited` are the same package before and after the edit, and `pins` become the
 * lock by package id.
 */
function nextAfter(earlier: ShortPackage, edited: ShortPackage, pins: readonly ProjectLockEntry[] = []) {
  const before = buildProject({ game: earlier })
  // Nobody reaches what this package asks for.
  const loose = { from: 'github', ...dependencies(asksFor('far')) } as const
  const lock = new Map(pins.map((entry) => [entry.packageId, entry]))
  // The answer is never `far`: missing dependencies of unreached packages are dropped before the
  // search.
  return nextFetchableRemoteDependency(
    buildProject({ loose, game: edited }),
    { before, reachedBefore: packagesOpeningReaches(before) },
    lock,
  )?.dependency
}

// A pin alone does not stop a fetch: in the first row `game` did not ask for `gems` before. In the
// fourth it did, so the pin outweighs the change from no range to ^2, which without a pin asks
// again. `on` declares a sibling, which is not remote and is filtered out.
test.each<[string, ShortPackage, ShortPackage, boolean, string | undefined]>([
  ['a new dependency is fetched', {}, dependencies(asksFor('gems')), true, 'gems'],
  [
    'one that was missing before is not',
    dependencies(asksFor('gems')),
    dependencies(asksFor('gems')),
    false,
    undefined,
  ],
  ['a changed range asks again', dependencies(asksFor('gems')), dependencies(asksFor('gems', '^2')), false, 'gems'],
  ['a pin keeps the old answer', dependencies(asksFor('gems')), dependencies(asksFor('gems', '^2')), true, undefined],
  [
    'the next one is taken behind it',
    dependencies(asksFor('gems')),
    dependencies(asksFor('gems'), asksFor('shop')),
    false,
    'shop',
  ],
  ['a missing sibling cannot be fetched', {}, { on: ['gems'] }, false, undefined],
])('%s', (_, earlier, edited, isPinned, expected) => {
  expect(nextAfter(earlier, edited, isPinned ? [pin] : [])?.packageId).toBe(expected)
})

test('a fetch asks for the pin, or else for what is declared in the folder that was found', () => {
  // `expect.fail` throws, so the dependency is defined from here on.
  const dependency = nextAfter({}, dependencies(asksFor('gems'))) ?? expect.fail('nothing to fetch')
  const declared = { kind: 'github', owner: 'studio', repo: 'gems', subdirectory: 'packages/gems' }
  // The declaration has no subdirectory, so it comes from the fetched entry. The commit of that
  // entry is left out, because the request did not name one.
  expect(requestedRemoteLocatorFor(dependency, undefined, pin)).toEqual(declared)
  // With a pin the declaration no longer matters, and the request names the pinned commit.
  expect(requestedRemoteLocatorFor(dependency, pin, pin)).toEqual({ ...declared, commitSha: 'c0ffee' })
})
