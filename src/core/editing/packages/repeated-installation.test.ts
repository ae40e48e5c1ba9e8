import { expect, test } from 'vitest'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildPackages, buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { replayed } from '#fixtures/replayed-journal.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { attachDependencyToTargetPackage } from './dependency-declaration.ts'
import { withInstalledCopy } from './installed-copy.ts'
import { replayOfInstallation } from './repeated-installation.ts'

const game = PackageId.trusted('game')
const shop = PackageId.trusted('shop')
const source = { kind: 'npm', packageName: 'shop' } as const

const shopOf = (version: string): ShortPackage => ({ from: 'npm', version })
const pinOf = (version: string): ProjectLockEntry => ({
  sourceKind: 'npm',
  packageId: shop,
  version,
  integrity: `sha512-${version}`,
  packageName: 'shop',
  tarballUrl: '',
})

/** Installs the release 1.4.0, which the game asks for as "^1.2.0". */
function withShop(before: Project): Project {
  const [pkg] = buildPackages({ shop: shopOf('1.4.0') })
  const dependency = { packageId: shop, source, versionRange: '^1.2.0' }
  return Result.unwrap(
    Result.flatMap(pkg === undefined ? Result.success(before) : withInstalledCopy(before, pkg), (installed) =>
      attachDependencyToTargetPackage(installed, game, dependency),
    ),
  )
}

function takenIn(base: Project, disk: ShortProject, lockEntries: readonly ProjectLockEntry[]) {
  const replay = replayOfInstallation(base, withShop(base))
  const journal = [{ dirtyVersion: 1, before: base, replay, fetchedPins: [pinOf('1.4.0')] }]
  const merged = replayed({ journal, disk: buildProject(disk), catalog: smallCatalog, lockEntries })
  return {
    dropped: merged.dropped.length,
    version: merged.project.getPackage(shop)?.version,
    pins: merged.lockEntries.map(({ version }) => version),
    isDeclared: merged.project.getPackage(game)?.dependencies.has(shop),
    types: merged.project.getPackage(game)?.domainTypes.size,
  }
}

const TYPES = { Item: {} }

test.each<[string, ShortProject, ShortProject, readonly string[], object]>([
  ['nothing of the package', { game: {} }, { game: { types: TYPES } }, [], { version: '1.4.0', pins: ['1.4.0'] }],
  [
    'the release that was replaced',
    { game: {}, shop: shopOf('1.3.0') },
    { game: { types: TYPES }, shop: shopOf('1.3.0') },
    ['1.3.0'],
    { version: '1.4.0', pins: ['1.4.0'] },
  ],
  [
    'a newer release that fits as well',
    { game: {} },
    { game: { types: TYPES }, shop: shopOf('1.5.0') },
    ['1.5.0'],
    { version: '1.5.0', pins: ['1.5.0'] },
  ],
])('a package is installed again without network where others have %s', (_, base, disk, pins, expected) => {
  expect(takenIn(buildProject(base), disk, pins.map(pinOf))).toEqual({
    dropped: 0,
    isDeclared: true,
    types: 1,
    ...expected,
  })
})

test('a release that nobody asked for keeps a package from being installed again', () => {
  const disk = { game: {}, shop: shopOf('2.0.0') }
  expect(takenIn(buildProject({ game: {} }), disk, [pinOf('2.0.0')])).toMatchObject({ dropped: 1, version: '2.0.0' })
})

test('an edit that changes more than packages and their declarations cannot run again', () => {
  expect(replayOfInstallation(buildProject({ game: {} }), buildProject({ game: { types: TYPES } }))).toBeNull()
})
