/*
 * Tests the build of a whole master data root from the guild fixture: the JSON and its trace, the
 * reuse of a build, and the ways in which it fails or is refused. Most cases vary the fixture
 * through `withClans` or `unmounted` and compare the outcome. `tracedRoot` gives result and trace
 * together, and `completedMasterDataBuild` turns such a build into the final outcome. The last
 * test follows the same rows to the keys by which the game finds them.
 */
import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildRoot, tracedRoot } from '#fixtures/built-master-data.ts'
import { masterDataId } from '#fixtures/deploy-reads.ts'
import { GUILD_PACKAGE, guildProject } from '#fixtures/guild-project.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'
import { expectedRuntimeAliases } from './expected-runtime-aliases.ts'
import { completedMasterDataBuild, masterDataRootBuild } from './master-data-root-build.ts'

const core = PackageId.trusted('core')

/**
 * `clans` replaces single fields of the `Clans` resource, and `more` replaces whole fields of the
 * package. `masterData` is set last, so one given in `more` has no effect.
 */
const withClans = (clans: Partial<ShortMasterData>, more: ShortPackage = {}): ShortPackage => {
  const { masterData } = GUILD_PACKAGE
  return { ...GUILD_PACKAGE, ...more, masterData: { ...masterData, Clans: { ...masterData.Clans, ...clans } } }
}

test('the master data holds a list for each element, and its trace the row behind each object', () => {
  const { result, trace } = tracedRoot(GUILD_PACKAGE, 'Guilds')
  const roles = ['master', 'member'].map((name) => ({ name, policyDocument: '{}' }))
  const guild = (name: string, metadata: string) => ({
    name,
    metadata,
    defaultMaximumMemberCount: 10,
    maximumMemberCount: 50,
    guildMasterRole: 'master',
    guildMemberDefaultRole: 'member',
    roles,
  })
  expect(result).toEqual({
    json: { version: '2024-04-25', guildModels: [guild('red', 'Red'), guild('blue', 'Blue')] },
    warnings: [],
    isEmpty: false,
    masterDataType: 'CurrentGuildMaster',
  })
  const { guildModels } = result.json
  const guilds = trace.rows.filter(({ scope }) => scope.resourceId === masterDataId('Clans'))
  // `indexOf` compares by identity, so this holds only if the trace has the same objects as the
  // JSON. A copy with equal values would give -1.
  expect(guilds.map(({ json }) => Array.isArray(guildModels) && guildModels.indexOf(json))).toEqual([0, 1])
  // The root scope is the sole ancestor, since a guild stands directly in the top list.
  expect(guilds[0]).toMatchObject({
    scope: { keys: new Map([['guildModelName', 'red']]), origin: { kind: 'mounted', instanceId: 'red' } },
    ancestors: [trace.root],
  })
  expect(trace.root).toMatchObject({
    keys: new Map([['namespaceName', 'guilds']]),
    origin: { kind: 'rootUntraversed' },
  })
  expect([trace.failures, trace.unplaced]).toEqual([[], []])
})

test('a build is made once for each revision of the project', () => {
  const build = (project: Project) => {
    const pkg = project.getPackage(core)
    // If the package were not found, both builds would be undefined and `toBe` would hold for
    // them. The second expectation below would then fail and show it.
    return pkg && masterDataRootBuild({ project, catalog, pkg, rootResourceId: masterDataId('Guilds') })
  }
  const project = guildProject()
  // Each step replaces one package in the project made by the step before, which leaves `project`
  // itself as it was for the comparison.
  const edited = [...project].reduce(
    (next, pkg) => Result.unwrap(next.withReplacedPackage(pkg.withFields({ version: '1.0.1' }))),
    project,
  )
  // `toBe` asks for the same object, not an equal one: the second call must return the build of
  // the first.
  expect(build(project)).toBe(build(project))
  expect(build(edited)).not.toBe(build(project))
})

test('rows with the same key make the build fail, the first key with all its rows', () => {
  // A static name gives the rows `red` and `blue` the same key, `same`. The failure is in the
  // trace of the build at first, and becomes the outcome in `completedMasterDataBuild`.
  const build = tracedRoot(
    withClans({ bindings: { ...GUILD_PACKAGE.masterData.Clans.bindings, name: 'static same' } }),
    'Guilds',
  )
  expect(completedMasterDataBuild(build)).toMatchObject({
    kind: 'failure',
    error: { kind: 'duplicateKey', rows: [{ instanceId: 'red' }, { instanceId: 'blue' }] },
  })
})

// The list is present although it has no items, so `isEmpty` and not a missing field is what tells
// that there is nothing to send.
test('a type without rows gives nothing to send', () => {
  expect(tracedRoot({ ...GUILD_PACKAGE, rows: {} }, 'Guilds').result).toMatchObject({
    isEmpty: true,
    json: { guildModels: [] },
  })
})

/**
 * Takes the mount away but keeps the bindings, which then still ask for values of a row. Of the
 * master data, `Guilds` and `Clans` alone remain.
 */
const unmounted = (clans: Partial<ShortMasterData>): ShortPackage => {
  const { Guilds, Clans } = GUILD_PACKAGE.masterData
  const { mount: _, ...model } = Clans
  return { ...GUILD_PACKAGE, masterData: { Guilds, Clans: { ...model, ...clans } } }
}

// Each case has a title, the package to build and the part of the error that must appear. The
// first lacks a mount, the second has a program on a model that takes none, and the third mounts a
// type of the package `base`, on which it depends.
test.each<[string, ShortPackage, object]>([
  [
    'a value of a row, for a resource without rows',
    unmounted({}),
    { kind: 'unsupportedUnmountedBinding', refusal: { parameterName: 'name' } },
  ],
  [
    'an action for a model that is none',
    withClans({ program: { action: 'KvxInbox:SendMessageByUserId' } }),
    { kind: 'buildBlocked', blockers: [{ resourceId: 'md_Clans', cause: { kind: 'programPlacement' } }] },
  ],
  [
    'rows of another package',
    withClans({ mount: 'base.Ally' }, { on: ['base'] }),
    { kind: 'nonLocalMountPath', source: { ownerPackageId: 'core', ownerResourceId: 'md_Clans' } },
  ],
])('a build is refused: %s', (_, pkg, error) => {
  // Present in every case, though only the last one mounts something from it.
  const base: ShortPackage = { types: { Ally: {} } }
  expect(buildRoot(pkg, 'Guilds', { base })).toMatchObject({ kind: 'refused', error })
})

// The scopes run from the outside in: `red` is found by the namespace `guilds` first and by its
// own key `red` after that.
test('the game finds built rows by the keys from the namespace down', () => {
  const clans = ExternalResourceRef.masterData(core, masterDataId('Clans'))
  expect(expectedRuntimeAliases(guildProject(), catalog, clans)).toMatchObject({
    kind: 'available',
    unresolved: false,
    rows: [
      { deployId: 'red', scopes: [{ keys: [{ value: 'guilds' }] }, { keys: [{ value: 'red' }] }] },
      { deployId: 'blue', scopes: [{ keys: [{ value: 'guilds' }] }, { keys: [{ value: 'blue' }] }] },
    ],
  })
  // An id without a resource gives `unavailable`, which differs from an available result with an
  // empty list of rows.
  const missing = ExternalResourceRef.masterData(core, masterDataId('Gone'))
  expect(expectedRuntimeAliases(guildProject(), catalog, missing)).toEqual({ kind: 'unavailable' })
})
