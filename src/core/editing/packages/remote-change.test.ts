/*
 * Runs `changeRemotePackage` against an in-memory registry, for additions, reinstallations,
 * updates and range changes. Short descriptions are built into projects and into published
 * releases, and `pinOf` derives the lock entries for both, so that the same release has the same
 * pin on either side. The registry logs the lookups it answers and attaches a warning to each
 * fetched package, which lets the tests see what was asked and in which order packages came. The
 * projects declared at the top level are shared between tests and are not changed by them.
 */
import { maxSatisfying } from 'semver'
import { expect, test } from 'vitest'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { RemotePackageLocator } from '#core/model/package-sources/remote-package-locator.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildPackages, buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import type { FetchedPackage, PackageRegistry } from './package-registry.ts'
import { changeRemotePackage } from './remote-change.ts'

/**
 * `shop` is the package being installed; `game` and `event` are the targets that declare it,
 * `event` where a second package asks for it.
 */
const game = PackageId.trusted('game')
const event = PackageId.trusted('event')
const shop = PackageId.trusted('shop')

const npm = (packageName: string): RemotePackageLocator => ({ kind: 'npm', packageName })

/**
 * Depends on id, version and source alone. Reuse compares whole pins, so the installed and the
 * published copy of one release must yield equal ones: shop 1.0.0 gets the integrity
 * "sha512-shop-1.0.0" and, from GitHub, the commit "c-1.0.0".
 */
function pinOf({ id: packageId, version, source }: Package): ProjectLockEntry {
  const release = { packageId, version, integrity: `sha512-${packageId}-${version}` }
  // The npm name is taken from the package id, so an npm fixture has to be published under its id
  // for its pin to fit the requested source.
  return source.kind === 'github'
    ? { ...release, sourceKind: 'github', owner: source.owner, repo: source.repo, commitSha: `c-${version}` }
    : { ...release, sourceKind: 'npm', packageName: packageId, tarballUrl: '' }
}

/** Sources that have published these packages, and what they were asked. */
function publishing(...published: readonly ShortProject[]): PackageRegistry & { readonly asked: readonly string[] } {
  // The position in this list serves as the `resolutionId`, so the list must keep its order while
  // the registry is in use.
  const releases = published.flatMap(buildPackages)
  const asked: string[] = []
  const find = (source: PackageSource, range = '*') => {
    const offered = releases.filter((pkg) => PackageSource.equals(pkg.source, source))
    // Picks the highest version within the range, or null if there is none. From 1.4.0 and 2.0.0,
    // "^1.0.0" yields 1.4.0 and "*" yields 2.0.0.
    const version = maxSatisfying(
      offered.map((pkg) => pkg.version),
      range,
    )
    // Searches the whole list, not `offered`, because the index has to be valid in `releases`. It
    // is -1 when no version fits, but then it is not used.
    const index = releases.findIndex((pkg) => offered.includes(pkg) && pkg.version === version)
    // Logged before the outcome is known, so lookups that fail are in the log as well.
    asked.push(`${PackageSource.toKey(source)} ${range}`)
    return version === null
      ? Result.failure(ApplicationError.registryError('None'))
      : Result.success({ resolutionId: String(index), version })
  }
  return {
    asked,
    resolveVersion: async (source, range) => find(source, range),
    resolveDeclared: async ({ source, versionRange }) => find(source, versionRange),
    // Bypasses `find` and so leaves no trace in `asked`: an empty log means that only pins were
    // resolved. A pinned release that is not published gets the index -1 and fails later, in
    // `fetchPackage`.
    async resolveLocked({ packageId, version }) {
      const index = releases.findIndex((pkg) => pkg.id === packageId && pkg.version === version)
      return Result.success({ resolutionId: String(index), version })
    },
    async fetchPackage({ resolutionId }) {
      const pkg = releases[Number(resolutionId)]
      if (pkg === undefined) return DiagnosticResult.failure(ApplicationError.registryError('Gone'))
      const fetched: FetchedPackage = { package: pkg, lockEntry: pinOf(pkg) }
      // The warning carries the package id as its message, so the diagnostics of a change list the
      // fetched packages in order.
      return DiagnosticResult.success(fetched, [DiagnosticResult.warning('fetched', pkg.id)])
    },
  }
}

/**
 * A release of shop that depends on every package in `more`; those packages are published along
 * with it.
 */
const released = (version: string, more: ShortProject = {}): ShortProject => ({
  shop: { from: 'npm', version, on: Object.keys(more) },
  ...more,
})

/**
 * Local packages are left out, as they have no pin.
 */
const pinsOf = (project: Project): readonly ProjectLockEntry[] =>
  project.packages
    .toArray()
    .filter(({ source }) => PackageSource.isRemote(source))
    .map(pinOf)

/**
 * Here game declares shop, installed at 1.0.0, while event declares nothing yet.
 */
const installed = buildProject({ game: { on: ['shop'] }, event: {}, shop: { from: 'npm' } })

test('an added package comes with all that it needs, each pinned', async () => {
  const project = buildProject({ game: {} })
  const registry = publishing(released('1.2.0', { chat: { from: 'github', on: ['text'] }, text: { from: 'npm' } }))
  const request = { project, registry, lockEntries: [], targetPackageId: game, source: npm('shop') }
  // The spaces around the range are deliberate; the declaration checked below holds the trimmed
  // "^1.0.0".
  const added = await changeRemotePackage({ ...request, kind: 'add', versionRange: ' ^1.0.0 ' })
  // Arrays must match in length too, so exactly chat and text are pinned as dependencies, and the
  // pin of shop stands apart in `lockEntry`. The text package is reached both from shop and from
  // chat but is fetched once.
  expect(added).toMatchObject({
    kind: 'success',
    value: {
      data: {
        installedPackageId: 'shop',
        lockEntry: { version: '1.2.0' },
        dependencyLockEntries: [{ packageId: 'chat' }, { packageId: 'text' }],
      },
      diagnostics: [{ message: 'shop' }, { message: 'chat' }, { message: 'text' }],
    },
  })
  const target = Result.unwrap(added).data.project.getPackage(game)
  expect(target?.dependencies.get(shop)).toEqual({ packageId: 'shop', source: npm('shop'), versionRange: '^1.0.0' })

  // Under this policy shop itself is still added, but what it depends on is not fetched.
  const alone = await changeRemotePackage({ ...request, kind: 'add', dependencyClosure: 'unchanged' })
  expect(alone).toMatchObject({ value: { data: { dependencyLockEntries: [] } } })
})

test('a second package uses the installed version when a newer one is out', async () => {
  // The request names no range, so without the pin the lookup would yield 2.0.0.
  const registry = publishing(released('1.0.0'), released('2.0.0'))
  const added = await changeRemotePackage({
    kind: 'add',
    project: installed,
    registry,
    lockEntries: pinsOf(installed),
    targetPackageId: event,
    source: npm('shop'),
  })
  const { project } = Result.unwrap(added).data
  // Identity, not just equality: the installed package object is carried over.
  expect(project.getPackage(shop)).toBe(installed.getPackage(shop))
  expect(project.getPackage(event)?.dependencies.has(shop)).toBe(true)
  // Neither a requested nor a declared version was looked up; the version came from the pin.
  expect(registry.asked).toEqual([])
})

test('a missing package that is declared already comes back in the declared range', async () => {
  const declaration = { packageId: 'shop', source: npm('shop'), versionRange: '^1.0.0' }
  const project = buildProject({ game: { dependencies: [declaration] } })
  const request = { kind: 'add', project, lockEntries: [], targetPackageId: game, source: npm('shop') } as const
  // No range is given here, yet 1.4.0 is chosen over 2.0.0, because the range that game already
  // declares is used for the lookup.
  const added = await changeRemotePackage({ ...request, registry: publishing(released('1.4.0'), released('2.0.0')) })
  const { project: edited } = Result.unwrap(added).data
  expect(edited.getPackage(shop)?.version).toBe('1.4.0')
  // The existing declaration is kept as it was, so the target remains the same object.
  expect(edited.getPackage(game)).toBe(project.getPackage(game))
})

/**
 * A second pin for shop under another npm name. It does not match the installed source, so it
 * shows up among the locked locations but not among the reusable ones.
 */
const oldPin: ProjectLockEntry = {
  sourceKind: 'npm',
  packageId: shop,
  version: '1.0.0',
  integrity: 'sha512-x',
  packageName: 'old-shop',
  tarballUrl: '',
}

/**
 * Also recognised by identity in the table test below, where it decides what the published shop
 * depends on.
 */
const lonelyEvent = buildProject({ event: {} })

// Each row holds a name, the project, its pins, fields laid over the request, and the part of the
// refusal that must match.
test.each<[string, Project, readonly ProjectLockEntry[], object, object]>([
  [
    'a range that the installed version misses',
    installed,
    pinsOf(installed),
    { versionRange: '^2.0.0' },
    { code: 'remotePackage.installedPackageUnsatisfied', context: { installedVersion: '1.0.0' } },
  ],
  [
    'a package that is pinned twice',
    installed,
    [...pinsOf(installed), oldPin],
    {},
    {
      code: 'remotePackage.lockDuplicate',
      context: { lockedLocation: 'shop, old-shop', reusableLocation: 'shop' },
    },
  ],
  ['an installed package without a pin', installed, [], {}, { code: 'remotePackage.lockMissing' }],
  [
    'a package that the project has from elsewhere',
    buildProject({ game: { on: ['shop'] }, event: {}, shop: { from: 'github' } }),
    [],
    {},
    {
      code: 'remotePackage.reuseSourceConflict',
      context: { sourceKind: 'github' },
      detail: { kind: 'dependencyDeletions', deletions: [{ targetPackageId: 'game', dependencyPackageId: 'shop' }] },
    },
  ],
  [
    'a package with another id than the expected one',
    installed,
    [],
    { packageId: PackageId.trusted('store') },
    { code: 'remotePackage.fetchIdMismatch', context: { packageId: 'store', fetchedPackageId: 'shop' } },
  ],
  [
    'a package that depends on the one to which it is added',
    lonelyEvent,
    [],
    {},
    {
      code: 'packageInstall.dependencyClosesCycle',
      context: { cyclePath: ['event', 'shop', 'event'] },
      detail: { cause: 'newDependency' },
    },
  ],
])('%s is refused', async (_, project, lockEntries, more, refusal) => {
  // Only for `lonelyEvent` does shop depend on event, which closes the cycle event, shop, event.
  // In the other rows shop needs nothing, so no such refusal can get in the way.
  const registry = publishing(released('1.0.0', project === lonelyEvent ? { event: {} } : {}))
  const request = { kind: 'add', project, registry, lockEntries, targetPackageId: event, source: npm('shop') } as const
  // Spread last so that a row can add a range or an expected id to the common request.
  const added = await changeRemotePackage({ ...request, ...more })
  // The refusal sits one level down, in `error.error`.
  expect(added).toMatchObject({ kind: 'failure', error: { error: refusal } })
})

test('a reinstalled package may come from elsewhere', async () => {
  // Differs from the installed copy in both source and version, 3.0.0 from GitHub against 1.0.0
  // from npm.
  const registry = publishing({ shop: { from: 'github', version: '3.0.0' } })
  const source = { kind: 'github', owner: 'studio', repo: 'shop' } as const
  const request = { project: installed, registry, lockEntries: pinsOf(installed), targetPackageId: game, source }
  const changed = await changeRemotePackage({ ...request, kind: 'reinstall' })
  const { project } = Result.unwrap(changed).data
  expect(project.getPackage(shop)).toMatchObject({ version: '3.0.0', source })
  // The declaration has to follow the package; otherwise game would still ask for the npm source.
  expect(project.getPackage(game)?.dependencies.get(shop)?.source).toEqual(source)
})

test('an update takes a newer version and lets go what only the old one needed', async () => {
  const project = buildProject({ game: { on: ['shop'] }, shop: { from: 'npm', on: ['chat'] }, chat: { from: 'npm' } })
  const lockEntries = pinsOf(project)
  const request = { kind: 'update', project, lockEntries, targetPackageId: game, packageId: shop } as const
  // Version 1.1.0 of shop no longer depends on chat, and nothing else in the project does.
  const updated = await changeRemotePackage({ ...request, registry: publishing(released('1.1.0')) })
  expect(updated).toMatchObject({ value: { data: { kind: 'updated', previousVersion: '1.0.0' } } })
  const { data } = Result.unwrap(updated)
  // The check of `kind` narrows the union to the variant that has a project; for "alreadyCurrent"
  // the expression would be false and the test would fail.
  expect(data.kind === 'updated' && data.project.packages.toArray().map(({ id }) => id)).toEqual(['game', 'shop'])

  const current = await changeRemotePackage({ ...request, registry: publishing(released('1.0.0')) })
  // Empty diagnostics show that nothing was fetched, since each fetch from this registry adds a
  // warning.
  expect(current).toMatchObject({ value: { data: { kind: 'alreadyCurrent', version: '1.0.0' }, diagnostics: [] } })
})

test('an update takes what a branch holds now, though its version is the same', async () => {
  const project = buildProject({ game: { on: ['shop'] }, shop: { from: 'github' } })
  const published = publishing({ shop: { from: 'github' } })
  const updateTo = (commitSha: string) => {
    const registry: PackageRegistry = {
      ...published,
      // The plain registry resolves without a commit, so one is added here to stand for the
      // current head of the branch.
      resolveDeclared: async (declared) =>
        Result.map(await published.resolveDeclared(declared), (found) => ({ ...found, commitSha })),
    }
    const lockEntries = pinsOf(project)
    return changeRemotePackage({
      kind: 'update',
      project,
      registry,
      lockEntries,
      targetPackageId: game,
      packageId: shop,
    })
  }
  // Equals the commit that `pinOf` derives for version 1.0.0, so the package counts as current.
  expect(await updateTo('c-1.0.0')).toMatchObject({ value: { data: { kind: 'alreadyCurrent' } } })
  // Only the commit differs, and the previous version equals the new one.
  expect(await updateTo('c-later')).toMatchObject({ value: { data: { kind: 'updated', previousVersion: '1.0.0' } } })
})

test('another range brings the newest version in it', async () => {
  // The only version below 1 is older than the installed 1.0.0, so this also shows that a range
  // change may go back.
  const registry = publishing(released('1.0.0'), released('0.9.0'))
  const request = { project: installed, registry, lockEntries: pinsOf(installed), targetPackageId: game }
  const changed = await changeRemotePackage({ ...request, kind: 'changeRange', packageId: shop, versionRange: '<1' })
  const { project } = Result.unwrap(changed).data
  expect(project.getPackage(shop)?.version).toBe('0.9.0')
  expect(project.getPackage(game)?.dependencies.get(shop)?.versionRange).toBe('<1')
})

test('a dependency that was missing before stays missing, and one that cannot be fetched is named', async () => {
  const remote = { chat: { from: 'npm' }, shop: { from: 'npm' } } as const
  // Chat is described so that game can depend on it, but only the first package, game, is taken.
  // The project therefore starts with a dependency it does not have.
  const [lacking] = buildPackages({ game: { on: ['chat'] }, ...remote })
  const project = Result.unwrap(buildProject({}).withAddedPackage(lacking ?? expect.fail()))
  const request = { kind: 'add', project, lockEntries: [], targetPackageId: game, source: npm('shop') } as const
  const added = await changeRemotePackage({ ...request, registry: publishing(released('1.0.0')) })
  // Just game and shop: chat was missing before the change, so it is not fetched and does not make
  // the change fail.
  expect(Result.unwrap(added).data.project.packages.size).toBe(2)

  // This shop needs text, which the registry below does not publish; the replaced `fetchPackage`
  // delivers it all the same.
  const [needy] = buildPackages({ shop: { from: 'npm', on: ['text'] }, text: { from: 'npm' } })
  const registry = publishing({ shop: { from: 'npm' } })
  const failed = await changeRemotePackage({
    ...request,
    registry: {
      ...registry,
      fetchPackage: async () =>
        DiagnosticResult.success({ package: needy ?? expect.fail(), lockEntry: pinOf(needy ?? expect.fail()) }),
    },
  })
  // The lookup of text fails with "None", and that error is kept as the cause, next to the names
  // of the missing package and of the one that needs it.
  expect(failed).toMatchObject({
    error: {
      error: {
        code: 'packageInstall.dependencyNotFetched',
        context: { dependencyPackageId: 'text', dependedBy: 'shop' },
        cause: { message: 'None' },
      },
    },
  })
})
