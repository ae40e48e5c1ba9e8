/*
 * Checks how the master data of a root is built, cached and refused, mostly on a small guild
 * project that single tests vary. The cache is tested through object identity: the same object
 * means that no new build was given out, a different one that the inputs changed. Other tests
 * compare the JSON with its trace, finish a paused build, or expect a failure or refusal of a
 * certain kind. The tests that compare identity must therefore use toBe or ===, since equal
 * content would prove nothing.
 */
import { expect, test } from 'vitest'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { atOnce } from '#core/values/steps.ts'
import { buildRoot, tracedRoot } from '#fixtures/built-master-data.ts'
import { areHeld } from '#fixtures/collect-garbage.ts'
import { masterDataId } from '#fixtures/deploy-reads.ts'
import { GUILD_PACKAGE, guildProject } from '#fixtures/guild-project.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'
import { completedMasterDataBuild, masterDataRootBuild, masterDataRootBuildInSteps } from './master-data-root-build.ts'

const core = PackageId.trusted('core')

/**
 * The given fields replace those of Clans whole, one level deep. A caller that changes a single
 * binding has to spread the existing bindings itself, or the others are lost. Master data inside
 * the second argument has no effect, because it is written over.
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
  // indexOf compares by identity, so the indexes 0 and 1 show that the trace holds the very
  // objects of the JSON list and not copies. A copy would give -1.
  const { guildModels } = result.json
  const guilds = trace.rows.filter(({ scope }) => scope.resourceId === masterDataId('Clans'))
  expect(guilds.map(({ json }) => Array.isArray(guildModels) && guildModels.indexOf(json))).toEqual([0, 1])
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

/**
 * Adds two kinds of rows that the guild master data does not read: Zone stands alone, and Note
 * points at a clan. The reference runs from the note to the clan, so the clan does not lead to the
 * note.
 */
const NOTES: ShortPackage = {
  ...GUILD_PACKAGE,
  types: {
    ...GUILD_PACKAGE.types,
    Zone: { properties: { title: 'string' } },
    Note: { properties: { clan: 'ref Clan' } },
  },
  rows: { ...GUILD_PACKAGE.rows, Zone: { north: {} }, Note: { first: { clan: 'red' } } },
}

/**
 * Gives undefined when the project has no core package. Asking twice with the same inputs is
 * expected to give the same object.
 */
const guildsOf = (project: Project) => {
  const pkg = project.getPackage(core)
  return pkg && masterDataRootBuild({ project, catalog, pkg, rootResourceId: masterDataId('Guilds') })
}

const withoutRow = (project: Project, pkg: Package, rowKey: AuthoredValueRowKey): Project =>
  Result.unwrap(
    project.withReplacedPackage(pkg.withFields({ authoredInstances: pkg.authoredInstances.withRemovedKeys([rowKey]) })),
  )

test('a build is made again when it could give something else', () => {
  const project = guildProject(NOTES)
  const [pkg] = project
  if (pkg === undefined) throw new Error('The project is empty')
  const before = guildsOf(project)
  // Each row is removed from the original project on its own, so the edits do not add up, and the
  // build is compared with the first one by identity.
  const removed = [...pkg.authoredInstances].map(({ id, rowKey }) => {
    const after = guildsOf(withoutRow(project, pkg, rowKey))
    return [id, after === before]
  })
  // Removing red or blue changes the guild list and needs a new build. Removing north or first
  // leaves the rows behind the list alone, so the earlier build is found again.
  expect(removed).toEqual([
    ['red', false],
    ['blue', false],
    ['north', true],
    ['first', true],
  ])
  // No row changes here, yet a new package version alone must lead to another build.
  const versioned = Result.unwrap(project.withReplacedPackage(pkg.withFields({ version: '1.0.1' })))
  expect(guildsOf(versioned)).not.toBe(before)
})

test.each([
  ['nobody', false],
  ['somebody', true],
])('a build with pauses, during which %s else needs it, is the one that all find', (_, isNeeded) => {
  // Ninety rows make the build long enough to be still unfinished after the six steps taken below.
  const rows = Object.fromEntries(Array.from({ length: 90 }, (_row, index) => [`clan${index}`, { title: 'Clan' }]))
  const project = guildProject({ ...GUILD_PACKAGE, rows: { ...GUILD_PACKAGE.rows, Clan: rows } })
  const [pkg] = project
  if (pkg === undefined) throw new Error('The project is empty')
  const steps = masterDataRootBuildInSteps({ project, catalog, pkg, rootResourceId: masterDataId('Guilds') })
  // Six steps by hand leave the build halfway. If one of them were already done, the case would no
  // longer test a build that is interrupted.
  const pauses = Array.from({ length: 6 }, () => steps.next().done)
  expect(pauses).not.toContain(true)
  // In the second case the whole build is asked for while the other one is paused, so a finished
  // result is stored before the paused one ends.
  const found = isNeeded ? guildsOf(project) : undefined
  const built = atOnce(steps)
  expect(built).toMatchObject({ kind: 'success', value: { kind: 'traced', trace: { failures: [] } } })
  // Whoever asks later gets the object that the paused build returned.
  expect(guildsOf(project)).toBe(built)
  // The paused build has to give up its own result for the one already found, otherwise two
  // objects for the same inputs would be in use.
  if (isNeeded) expect(found).toBe(built)
})

/** The project before an edit of other rows, whose build is asked for again. */
function projectBeforeEdit(): { readonly earlier: WeakRef<Project>; readonly after: Project } {
  const before = guildProject(NOTES)
  const [pkg] = before
  // The note is a row that the guilds do not read, so removing it keeps the build the same.
  const note = pkg && [...pkg.authoredInstances].find(({ id }) => id === 'first')
  if (pkg === undefined || note === undefined) throw new Error('The row is missing')
  const after = withoutRow(before, pkg, note.rowKey)
  // The build is made from the earlier project and found again for the later one. That is the
  // situation in which a cached build could keep the earlier project in memory.
  expect(guildsOf(before)).toBe(guildsOf(after))
  // Only a weak reference leaves the function. The strong ones are its local variables and end
  // with the call, which is why this is not written inside the test.
  return { earlier: new WeakRef(before), after }
}

test('a build keeps no earlier project', async () => {
  const { earlier, after } = projectBeforeEdit()
  // Garbage collection has no fixed moment, so the check is repeated until the project is gone.
  await expect.poll(() => areHeld([earlier])).toEqual([false])
  // Using the later project after the wait keeps it reachable until then, and shows that its build
  // can still be had.
  expect(guildsOf(after)).toMatchObject({ kind: 'success', value: { kind: 'traced' } })
})

test('rows with the same key make the build fail, the first key with all its rows', () => {
  // Both clans get the name 'same'. Tracing still ends normally, and the fault shows once the
  // build is to be completed.
  const build = tracedRoot(
    withClans({ bindings: { ...GUILD_PACKAGE.masterData.Clans.bindings, name: 'static same' } }),
    'Guilds',
  )
  expect(completedMasterDataBuild(build)).toMatchObject({
    kind: 'failure',
    error: { kind: 'duplicateKey', rows: [{ instanceId: 'red' }, { instanceId: 'blue' }] },
  })
})

test('a type without rows gives nothing to send', () => {
  expect(tracedRoot({ ...GUILD_PACKAGE, rows: {} }, 'Guilds').result).toMatchObject({
    isEmpty: true,
    json: { guildModels: [] },
  })
})

test('a resource without rows is written once, with the requests of its actions as text', () => {
  // The placeholder is an object here and ends up as the plain text {userId} inside the request
  // string.
  const request = { namespaceName: 'static levels', userId: { kind: 'placeholder', value: '{userId}' } }
  const { result } = tracedRoot(
    {
      masterData: {
        Shop: { model: 'exchange/Namespace', bindings: { name: 'static shop' } },
        Rate: {
          model: 'exchange/RateModel',
          parent: 'Shop',
          bindings: { name: 'static daily' },
          groups: { consumeActions: { action: 'KvxExperience:SubExperienceByUserId', request } },
        },
      },
    },
    'Shop',
  )
  expect(result.json.rateModels).toMatchObject([
    {
      name: 'daily',
      consumeActions: [
        { action: 'KvxExperience:SubExperienceByUserId', request: '{"namespaceName":"levels","userId":"{userId}"}' },
      ],
    },
  ])
  // The request lacks two fields. Each gives its own warning, and the action is written
  // nevertheless.
  expect(result.warnings).toMatchObject([
    { kind: 'actionRequestIssue', issue: { kind: 'requiredFieldMissing', path: ['experienceName'] } },
    { kind: 'actionRequestIssue', issue: { kind: 'requiredFieldMissing', path: ['propertyId'] } },
  ])
})

/**
 * Takes the mount away but keeps the bindings, so a binding that reads a row has no row left to
 * read.
 */
const unmounted = (clans: Partial<ShortMasterData>): ShortPackage => {
  const { Guilds, Clans } = GUILD_PACKAGE.masterData
  const { mount: _, ...model } = Clans
  return { ...GUILD_PACKAGE, masterData: { Guilds, Clans: { ...model, ...clans } } }
}

// Each case breaks the build in one place, and the expected error names the parameter, the
// resource or the mount that caused it.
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
  // The base package is there in each case, though only the last one mounts a type from it.
  const base: ShortPackage = { types: { Ally: {} } }
  expect(buildRoot(pkg, 'Guilds', { base })).toMatchObject({ kind: 'refused', error })
})
