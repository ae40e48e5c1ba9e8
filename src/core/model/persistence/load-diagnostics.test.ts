/*
 * Pins down three load diagnostics: stray entries, a circle of dependencies and a remote
 * dependency that could not be loaded. The stray entries are compared as whole diagnostics with
 * their localization, the other two only in part, mainly for how lists are joined into a sentence.
 * The expected texts and the limit of ten names are written out here, so a change to either in the
 * diagnostics has to be made here as well.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { ProjectLoadDiagnostics } from './load-diagnostics.ts'

const numbered = (count: number) => Array.from({ length: count }, (_, index) => `${index + 1}.txt`)

// The counts stand for one entry with singular words, several that are all named, and more than
// ten, where the text names ten, counts the other two and has a message key of its own.
test.each([
  [
    1,
    'strayEntries',
    '1.txt is not part of the project and will be removed on the next save; move it outside packages/ to keep it.',
  ],
  [
    2,
    'strayEntries',
    '1.txt, 2.txt are not part of the project and will be removed on the next save; ' +
      'move them outside packages/ to keep them.',
  ],
  [
    12,
    'strayEntriesTruncated',
    `${numbered(10).join(', ')} and 2 more are not part of the project and will be removed on the next save; ` +
      'move them outside packages/ to keep them.',
  ],
])('%i stray entries are named with what saves them', (count, key, message) => {
  const names = numbered(count)
  const strayPaths = names.map((name) => `/game/packages/${name}`)
  // The paths are complete in each case, also for the two names that the text leaves out.
  expect(ProjectLoadDiagnostics.strayEntries('/game/packages', strayPaths, names)).toEqual({
    kind: 'stray_entries',
    paths: ['/game/packages', ...strayPaths],
    message,
    localization: {
      messageKey: `validation:adapters.project.load.${key}`,
      params: {
        entries: names.slice(0, 10).join(', '),
        count: String(count),
        more: String(Math.max(0, count - 10)),
        directory: '/game/packages',
      },
    },
  })
})

test('a circle is told by its packages, their dependencies and one way around', () => {
  const [shop, event] = [PackageId.trusted('shop'), PackageId.trusted('event')]
  // The example cycle starts at `event` but the packages at `shop`, which shows that each list
  // keeps the order it came in. The repeated `event` at the end is part of the input.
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
  // `reason` follows a colon in the middle of the sentence, hence the lower case and no full stop.
  const missing = { packageId: 'items', reason: 'the registry was not reachable', declarers: ['shop', 'event'] }
  const diagnostic = ProjectLoadDiagnostics.remoteDependencyUnavailable('/game/packages/shop', missing, {
    kind: 'unreachable',
    textKey: 'validation:adapters.project.load.remoteDependency.unpinnedResolved',
    params: {},
  })
  // Matches in part: the paths, the diagnostic's own kind and the localization are not compared.
  expect(diagnostic).toMatchObject({
    message:
      'Remote dependency package "items" could not be loaded: the registry was not reachable ' +
      '(depended on by "shop", "event")',
    dependencyFailure: { source: 'remote', kind: 'unreachable' },
  })
})
