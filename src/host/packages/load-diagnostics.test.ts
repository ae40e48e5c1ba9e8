/*
 * Pins the English messages that are put together from lists: stray entries, a circle of
 * dependencies and a missing remote package. The paths are plain strings, so nothing is read from
 * disk.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { ProjectLoadDiagnostics } from './load-diagnostics.ts'

const numbered = (count: number) => Array.from({ length: count }, (_, index) => `${index + 1}.txt`)

// Two names stay below the limit of ten and are all shown. Twelve exceed it, so ten are listed and
// 12 - 10 = 2 are counted.
test.each([
  [2, 'project: 1.txt, 2.txt. The next save removes them.'],
  [12, `${numbered(10).join(', ')} and 2 more. The next save removes them.`],
])('%i stray entries are named with what saves them', (count, message) => {
  const names = numbered(count)
  const strayPaths = names.map((name) => `/game/packages/${name}`)
  // Only the message is shortened; the paths still hold each stray entry.
  expect(ProjectLoadDiagnostics.strayEntries('/game/packages', strayPaths, names)).toMatchObject({
    paths: ['/game/packages', ...strayPaths],
    message: expect.stringContaining(message),
  })
})

test('a circle is told by its packages, their dependencies and one way around', () => {
  const [shop, event] = [PackageId.trusted('shop'), PackageId.trusted('event')]
  // The packages start with shop but the cycle starts with event, so the expected text also shows
  // that each list keeps its own order.
  const diagnostic = ProjectLoadDiagnostics.circularDependencyComponent(['/game/packages/shop'], {
    packages: [
      { id: shop, name: 'Shop' },
      { id: event, name: 'Event' },
    ],
    dependencyEdges: [
      { packageId: shop, dependencyPackageId: event },
      { packageId: event, dependencyPackageId: shop },
    ],
    representativeCycle: { packageIds: [event, shop, event], packageNames: ['Event', 'Shop', 'Event'] },
  })
  expect(diagnostic.message).toBe(
    'Circular dependency detected among Shop (shop), Event (event). Dependencies: shop -> event, event -> shop. ' +
      'Example cycle: Event -> Shop -> Event (IDs: event -> shop -> event)',
  )
})

test('a missing remote dependency names all that need it', () => {
  const missing = { packageId: 'items', reason: 'the registry was not reachable', declarers: ['shop', 'event'] }
  // The text key belongs to a different problem, which does not matter here: the message is built
  // from the missing dependency alone.
  const diagnostic = ProjectLoadDiagnostics.remoteDependencyUnavailable('/game/packages/shop', missing, {
    kind: 'unreachable',
    textKey: 'validation:adapters.project.load.remoteDependency.unpinnedResolved',
    params: {},
  })
  expect(diagnostic).toMatchObject({
    message:
      'Remote dependency package "items" could not be loaded: the registry was not reachable ' +
      '(depended on by "shop", "event")',
    dependencyFailure: { source: 'remote', kind: 'unreachable' },
  })
})
