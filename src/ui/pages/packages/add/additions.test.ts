/*
 * Runs the additions against a scripted host and then looks at the outcome and at the active tab
 * of the workspace store. Before each test the store gets a fresh tab with the package game, and
 * the host a registry that serves shop 1.4.0. A test replaces just the answers it needs, or holds
 * one back to act while the addition waits for it. Failed and cancelled additions are checked for
 * what they leave in the project, not only for what they return.
 */
import { beforeEach, expect, test } from 'vitest'
import type { PackageLoadReply } from '#core/contract/package-channels.ts'
import { FeatureCatalog } from '#core/editing/packages/feature-catalog.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { openTabs } from '#fixtures/open-tabs.ts'
import { buildPackages, type ShortProject } from '#fixtures/project-builder.ts'
import { createScriptedWindowHost } from '#fixtures/scripted-window-host.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'
import { addFeature } from './add-feature.ts'
import { addFromFolder } from './add-from-folder.ts'
import { addRemotePackage } from './add-remote-package.ts'
import type { AdditionProgress } from './run-addition.ts'

const host = createScriptedWindowHost()
// The additions reach the host through this global, so it is set while the module loads, before a
// test runs.
globalThis.varnHost = host.varnHost

/**
 * The target most tests use: a package that exists, named by its id. The other kind, 'new',
 * carries a name from which an id is made.
 */
const game = { kind: 'present', packageId: PackageId.trusted('game') } as const
const source = { kind: 'npm', packageName: '@studio/shop' } as const
/**
 * Answers for a registry that cannot be reached, both when a version is resolved and when a
 * declared dependency is.
 */
const offline = { kind: 'failure', error: { message: 'offline', reason: { kind: 'unreachable' } } } as const

/**
 * Host replies carry packages as snapshots, so the short notation is built into real packages
 * first and then converted.
 */
const snapshotsOf = (project: ShortProject) => buildPackages(project).map(packageToSnapshotDto)
/**
 * Keeps the project's own order, so the expectations below also check where a new package is
 * placed. Without a tab or project the list is empty.
 */
const packageIds = () => [...(activeTab()?._project?.packages.keys() ?? [])]
const dependenciesOf = (id: string) => [
  ...(activeTab()?._project?.getPackage(PackageId.trusted(id))?.dependencies.keys() ?? []),
]

// Opening the tabs anew also starts dirtyVersion afresh, which lets a test read it as the number
// of commits it caused.
beforeEach(() => {
  initializeCatalogStore(smallCatalog)
  openTabs({ duel: { game: {} } })
  const [shop] = snapshotsOf({ shop: { from: 'npm', version: '1.4.0' } })
  const { packageName } = source
  const pin = { packageId: 'shop', version: '1.4.0', integrity: 'sha512-x', packageName, tarballUrl: 'https://r/shop' }
  host.answer({
    registryResolveVersion: { kind: 'success', versionInfo: { resolutionId: 'r1', version: '1.4.0' } },
    registryFetchPackage: {
      kind: 'fetched',
      package: { ...shop, source },
      lockEntry: { sourceKind: 'npm', ...pin },
      warnings: [],
    },
    registryCancelOperation: true,
  })
})

// A dirtyVersion of 1 shows that the package, the dependency of game and the lock entry arrived
// together. The fetching step can name version 1.4.0 only because resolving came before it.
test('a package from the registry is there in one commit, and says on the way what it waits for', async () => {
  const steps: AdditionProgress[] = []
  const outcome = await addRemotePackage({ source, target: game }, { onProgress: (step) => steps.push(step) })
  expect(outcome).toMatchObject({ kind: 'success', value: { installedPackageId: 'shop', warnings: [] } })
  expect(steps).toEqual([{ kind: 'resolving' }, { kind: 'fetching', name: '@studio/shop', version: '1.4.0' }])
  expect(packageIds()).toEqual(['game', 'shop'])
  expect(dependenciesOf('game')).toEqual(['shop'])
  expect(activeTab()).toMatchObject({ dirtyVersion: 1, lockEntries: [{ packageId: 'shop' }] })
})

// The only package here comes from a local file, so the target has to be created. Its name Ranking
// would give the id ranking, which is taken, hence ranking-2. After the failed first try neither
// ranking-2 nor shop may be left behind.
test('where no package is the user’s own, one comes with what is added, or not at all', async () => {
  openTabs({ duel: { ranking: { from: 'localFile' } } })
  const target = { kind: 'new', name: 'Ranking' } as const
  host.answer({ registryResolveVersion: offline })
  expect(await addRemotePackage({ source, target }, {})).toMatchObject({ kind: 'failure' })
  expect(packageIds()).toEqual(['ranking'])
  host.answer({ registryResolveVersion: { kind: 'success', versionInfo: { resolutionId: 'r1', version: '1.4.0' } } })
  await addRemotePackage({ source, target }, {})
  expect(packageIds()).toEqual(['ranking', 'ranking-2', 'shop'])
  expect(dependenciesOf('ranking-2')).toEqual(['shop'])
})

// Compares with toBe, so even an equal copy of the project would fail: a cancelled addition must
// not replace the object at all.
test('a cancelled addition leaves the project the same object', async () => {
  const project = activeTab()?._project
  const held = host.hold('registryFetchPackage')
  const controller = new AbortController()
  const adding = addRemotePackage({ source, target: game }, { signal: controller.signal })
  // Waits until the fetch has reached the host, so that the abort falls into the middle of the
  // addition and not before its start.
  await held.payload
  controller.abort()
  held.release({ kind: 'cancelled' })
  expect(await adding).toBeNull()
  expect(activeTab()?._project).toBe(project)
})

// Three selections in a row: loot brings dice along from the same folder, a reply with errors
// becomes a failure that carries their messages, and a dismissed dialog gives null.
test('a package from a folder comes with the ones beside it; one that cannot be read says why', async () => {
  const folder = { capabilityId: 'c1', path: '/kit/packages', name: 'packages', selectedPackageDirectoryName: 'loot' }
  const loaded = {
    kind: 'loaded',
    packages: snapshotsOf({ loot: { on: ['dice'] }, dice: {} }),
    importedPackageId: 'loot',
    sourcePaths: { loot: '/kit/packages/loot', dice: '/kit/packages/dice' },
    warnings: [],
  } as const
  host.answer({ selectPackageDirectory: folder, loadPackageFromDirectory: loaded })
  expect(await addFromFolder(game)).toMatchObject({ value: { installedPackageId: 'loot' } })
  expect(packageIds()).toEqual(['game', 'loot', 'dice'])
  // Only the capability id and the name of the package's directory go back to the host; the path
  // from the selection is not sent.
  const request = { packageCapabilityId: 'c1', selectedPackageDirectoryName: 'loot' }
  expect(host.requestsOf('loadPackageFromDirectory')).toEqual([request])

  const refusal = { kind: 'validation', message: 'No package.json' } as const
  host.answer({ loadPackageFromDirectory: { kind: 'failed', errors: [refusal], warnings: [] } })
  expect(await addFromFolder(game)).toMatchObject({ error: { diagnostics: [{ message: 'No package.json' }] } })
  host.answer({ selectPackageDirectory: null })
  expect(await addFromFolder(game)).toBeNull()
})

// Holds the selection open, as a dialog would be, and aborts meanwhile. The outcome is null once
// the host answers the held request with null.
test('who cancels while the system asks for a folder is asked no longer', async () => {
  const held = host.hold('selectPackageDirectory')
  host.answer({ cancelPackageSelection: true })
  const controller = new AbortController()
  const adding = addFromFolder(game, { signal: controller.signal })
  // The listener is already in place here, because addFromFolder runs synchronously up to its
  // first await, which is the selection itself.
  controller.abort()
  await expect.poll(() => host.requestsOf('cancelPackageSelection')).toHaveLength(1)
  held.release(null)
  expect(await adding).toBeNull()
})

/**
 * A catalog entry with no texts, installed from the application's bundle; tests vary only its id
 * and what it depends on.
 */
const feature = (id: string, dependsOn: readonly string[]) => ({
  id,
  role: 'core',
  label: {},
  description: {},
  dependsOn,
  install: { kind: 'bundled' },
})

/**
 * Replies with the one package asked for, although the whole project is built. For gacha, neither
 * items nor odds is in the reply, so the addition has to get them in other ways.
 */
const loadedFeature = (id: string, project: ShortProject): PackageLoadReply => ({
  kind: 'loaded',
  packages: snapshotsOf(project).filter((pkg) => pkg.id === id),
  importedPackageId: id,
  sourcePaths: {},
  warnings: [],
})

// First items loads but gacha does not, and the project must stay at game alone. Then both load,
// while odds, a dependency from the registry that is no feature, cannot be resolved: that yields a
// warning naming odds and gacha, and the addition still succeeds.
test('a feature comes behind those that it needs, also when something else of it cannot be fetched', async () => {
  const document = { features: [feature('gacha', ['items']), feature('items', [])] }
  const { features } = Result.unwrap(FeatureCatalog.parseDocument(document, '1'))
  const wanted = { features, featureId: PackageId.trusted('gacha'), target: game }
  const project: ShortProject = { gacha: { on: ['items', 'odds'] }, items: {}, odds: { from: 'npm' } }
  host.answer({
    registryResolveDeclared: offline,
    // Answers per feature, so that the failure strikes only after a needed feature could be
    // loaded.
    loadBundledFeaturePackage: ({ featureId }) =>
      featureId === 'items' ? loadedFeature('items', project) : { kind: 'failed', errors: [], warnings: [] },
  })
  expect(await addFeature(wanted, {})).toMatchObject({ kind: 'failure' })
  expect(packageIds()).toEqual(['game'])

  host.answer({ loadBundledFeaturePackage: ({ featureId }) => loadedFeature(featureId, project) })
  expect(await addFeature(wanted, {})).toMatchObject({
    value: {
      installedPackageId: 'gacha',
      warnings: [{ metadata: { dependencyPackageId: 'odds', dependedBy: 'gacha' } }],
    },
  })
  expect(packageIds()).toEqual(['game', 'items', 'gacha'])
  // Still 1 after two calls: the failed one committed nothing, and the second brought items and
  // gacha in a single commit.
  expect(activeTab()?.dirtyVersion).toBe(1)
})

// Adds the same feature for game and then for events. The project ends with items once, and both
// packages declare it.
test('a feature that is there is only declared by the next package that wants it', async () => {
  openTabs({ duel: { game: {}, events: {} } })
  const { features } = Result.unwrap(FeatureCatalog.parseDocument({ features: [feature('items', [])] }, '1'))
  host.answer({ loadBundledFeaturePackage: loadedFeature('items', { items: {} }) })
  const featureId = PackageId.trusted('items')
  for (const packageId of ['game', 'events'].map(PackageId.trusted)) {
    expect(await addFeature({ features, featureId, target: { kind: 'present', packageId } }, {})).toMatchObject({
      kind: 'success',
    })
  }
  expect(packageIds()).toEqual(['game', 'events', 'items'])
  expect([dependenciesOf('game'), dependenciesOf('events')]).toEqual([['items'], ['items']])
})

// Adding gacha must leave a lock entry for items too, with items first because gacha depends on
// it.
test('features from the registry are pinned, also those that another one needs', async () => {
  const fromRegistry = (id: string, dependsOn: readonly string[]) => ({
    ...feature(id, dependsOn),
    install: { kind: 'npm', packageName: id },
  })
  const document = { features: [fromRegistry('gacha', ['items']), fromRegistry('items', [])] }
  const { features } = Result.unwrap(FeatureCatalog.parseDocument(document, '1'))
  const published = snapshotsOf({ gacha: { on: ['items'], from: 'npm' }, items: { from: 'npm' } })
  host.answer({
    // Uses the package name as the resolution id, so that the fetch below can tell from the id
    // alone which package is meant.
    registryResolveVersion: ({ source }) => ({
      kind: 'success',
      versionInfo: { resolutionId: source.kind === 'npm' ? source.packageName : '', version: '1.0.0' },
    }),
    registryFetchPackage: ({ resolutionId: id }) => {
      const pin = {
        packageId: id,
        version: '1.0.0',
        integrity: 'sha512-x',
        packageName: id,
        tarballUrl: `https://r/${id}`,
      }
      const found = published.find((pkg) => pkg.id === id)
      // Throws on an unexpected id, so that a wrong request shows up by name and not as a puzzling
      // reply.
      if (found === undefined) throw new Error(`${id} was never published`)
      const source = { kind: 'npm', packageName: id } as const
      return { kind: 'fetched', package: { ...found, source }, lockEntry: { sourceKind: 'npm', ...pin }, warnings: [] }
    },
  })
  expect(await addFeature({ features, featureId: PackageId.trusted('gacha'), target: game }, {})).toMatchObject({
    kind: 'success',
  })
  expect(activeTab()?.lockEntries.map(({ packageId }) => packageId)).toEqual(['items', 'gacha'])
})
