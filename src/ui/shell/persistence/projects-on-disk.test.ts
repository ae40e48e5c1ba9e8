import fc from 'fast-check'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { LoadReply, SaveReply } from '#core/contract/project-channels.ts'
import { editActionTransform } from '#core/editing/action-transforms/transform-commands.ts'
import type { GridCommandPayload } from '#core/editing/grid/grid-payload.ts'
import { applyResourceEdit } from '#core/editing/resources/resource-commands.ts'
import { createTranslator } from '#core/messages/translator.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { OverlayInstanceCollection } from '#core/model/instances/instance-collections.ts'
import type { Project } from '#core/model/project/project.ts'
import { toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { ADAPTER_ERROR_CODES } from '#core/values/errors/display-error.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { EditedRows, storedRows } from '#fixtures/grid-edits.ts'
import { buildPackages, buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { createScriptedWindowHost } from '#fixtures/scripted-window-host.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { dismissToast, showLastingError, showSuccess } from '#ui/kit/notices/toasts.tsx'
import { packageManagementOf } from '#ui/shell/hooks/use-package-management.ts'
import { projectNotice } from '#ui/shell/navigation/project-line.tsx'
import { registerUnsavedSource } from '#ui/shell/navigation/unsaved-changes-store.ts'
import { nextTask } from '#ui/shell/next-task.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { executeAsyncProjectCommand } from '#ui/shell/workspace/async-project-command.ts'
import { executePackageCommand } from '#ui/shell/workspace/package-commands.ts'
import { executeRowCommand, restoreLastRows } from '#ui/shell/workspace/row-commands.ts'
import { handleCloseTab } from '#ui/shell/workspace/tab-moves.ts'
import { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import { activeTab, useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { createProjectFolder } from './create-project.ts'
import {
  closeNoticeDialog,
  keepHiddenChanges,
  projectConditionOf,
  takeInChanges,
  useNoticeDialog,
} from './disk-changes-notice.ts'
import { loadMissingPackages } from './load-missing-packages.ts'
import { chooseProjectFolder, openSelection } from './open-project.ts'
import { keepOwnVersion, reloadProject } from './reload-project.ts'
import { saveOperationTab } from './save-operation-tab.ts'
import { saveActiveTab, saveTab } from './use-project-lifecycle.ts'

vi.mock('#ui/kit/notices/toasts.tsx', () => ({
  dismissToast: vi.fn(),
  showError: vi.fn(),
  showLastingError: vi.fn(),
  showSuccess: vi.fn(),
  showWarning: vi.fn(),
}))
vi.stubGlobal('document', { activeElement: null })

const host = createScriptedWindowHost()
globalThis.varnHost = host.varnHost

const roles = PackageId.trusted('roles')
const season = PackageId.trusted('season')
const guilds = PackageId.trusted('guilds')

const GAME = {
  roles: { types: { Role: { properties: { power: 'int32' } } } },
  guilds: { on: ['roles'] },
  season: { types: { Event: { properties: { price: 'int32' } } }, rows: { Event: { festival: { price: 5 } } } },
} satisfies ShortProject
const WITH_TYPE = { ...GAME, roles: { types: { ...GAME.roles.types, Rank: {} } } }

const folder = { capabilityId: 'c-duel', path: '/games/duel', name: 'duel' }
const loaded = (project: Project): LoadReply => ({
  kind: 'loaded',
  project: toProjectSnapshotDto(project),
  lockEntries: [],
  remoteCacheFetchedAtByPackageId: {},
  hasUnsavedLockEntries: false,
  errors: [],
  warnings: [],
})
const reasonOf = (packageId: string) => ({
  messageKey: 'validation:adapters.project.load.remoteDependency.fetchFailed' as const,
  params: { packageId },
})
const SAVED: SaveReply = { kind: 'success', diagnostics: [] }

const navigate = vi.fn()
const notices = { showError: vi.fn(), showWarning: vi.fn(), showSuccess: vi.fn(), t: createTranslator('en') }

let tabId = ''

/** What the folder holds from now on. */
const onDisk = (project: ShortProject) => host.answer({ loadProject: () => loaded(buildProject(project)) })
const changedOutside = (project: ShortProject): void => {
  onDisk(project)
  host.raise('projectChanged', { projectCapabilityId: folder.capabilityId })
}
const open = () => openSelection(async () => ({ kind: 'open', project: folder }), { navigate })
const save = () => saveOperationTab(tabId, notices)
const renameRoles = (name: string) => packageManagementOf(roles).updatePackageMetadata({ name })
const tab = () => activeTab() ?? expect.unreachable('the tab is closed')
const condition = () => projectConditionOf(tab())
const packageOf = (id: PackageId) => tab()._project?.getPackage(id)
const isUnsaved = () => TabSnapshot.isUnsaved(tab())
const countOf = (channel: Parameters<typeof host.requestsOf>[0]) => host.requestsOf(channel).length

/** As something that was fetched, and cannot be fetched again by a replay. */
const addFetched = () =>
  executeAsyncProjectCommand(async () =>
    Result.success({ editedProject: buildProject({ ...GAME, shop: { from: 'npm' } }), lockEntries: [] }),
  )

async function reopen(project: ShortProject): Promise<void> {
  if (tabId !== '') handleCloseTab(tabId, navigate)
  useNoticeDialog.setState({ dialog: null })
  onDisk(project)
  const opened = await open()
  tabId = opened.kind === 'opened' ? opened.tabId : expect.unreachable(JSON.stringify(opened))
}

beforeEach(async () => {
  vi.clearAllMocks()
  initializeCatalogStore(smallCatalog)
  host.answer({ watchProjectChanges: true, unwatchProjectChanges: true, saveProject: SAVED })
  await reopen(GAME)
})

test('an edit made during a save stays unsaved and goes with the next one', async () => {
  renameRoles('First')
  const held = host.hold('saveProject')
  const saving = save()
  const request = await held.payload
  expect(Object.keys(request).sort()).toEqual(['lockEntries', 'projectCapabilityId', 'projectDto'])
  expect(TabSnapshot.isBusy(tab())).toBe(true)
  renameRoles('Second')
  held.release(SAVED)
  expect(await saving).toBe(true)
  expect(notices.showSuccess.mock.lastCall?.[0](notices.t)).toBe('duel was saved')
  expect([isUnsaved(), TabSnapshot.isBusy(tab())]).toEqual([true, false])

  await save()
  const [, second] = host.requestsOf('saveProject').slice(-2)
  expect(second).toMatchObject({ projectDto: { packages: [{ name: 'Second' }, {}, {}] } })
  expect(isUnsaved()).toBe(false)
  expect(tab().editJournal).toEqual([])
})

test('a save asked for while another one runs writes what was edited meanwhile, once', async () => {
  renameRoles('First')
  const held = host.hold('saveProject')
  const saves = countOf('saveProject')
  const asked = [save()]
  await held.payload
  renameRoles('Second')
  asked.push(save(), save())
  held.release(SAVED)
  expect(await Promise.all(asked)).toEqual([true, true, true])
  expect([countOf('saveProject') - saves, isUnsaved()]).toEqual([2, false])
  expect(host.requestsOf('saveProject').at(-1)).toMatchObject({
    projectDto: { packages: [{ name: 'Second' }, {}, {}] },
  })
})

test('without unsaved edits a change from outside is taken in, and other packages stay the same objects', async () => {
  const before = [guilds, season].map(packageOf)
  changedOutside(WITH_TYPE)
  await expect.poll(() => packageOf(roles)?.domainTypes.size).toBe(2)
  expect([guilds, season].map(packageOf)).toEqual(before)
  expect([guilds, season].every((id, index) => packageOf(id) === before[index])).toBe(true)
  expect(showSuccess).toHaveBeenCalledOnce()
  const { _project } = tab()
  expect(await reloadProject(tabId)).toBe('unchanged')
  expect(tab()._project).toBe(_project)
})

test('under unsaved edits nothing moves until the user takes the changes in', async () => {
  renameRoles('Duel')
  changedOutside(WITH_TYPE)
  await expect.poll(() => condition().isChangedOnDisk).toBe(true)
  expect(packageOf(roles)?.domainTypes.size).toBe(1)
  await takeInChanges(tabId)
  expect(packageOf(roles)).toMatchObject({ name: 'Duel', domainTypes: { size: 2 } })
  expect([condition().isChangedOnDisk, isUnsaved()]).toEqual([false, true])
  expect(await save()).toBe(true)
})

test('changes that others take back are no longer told', async () => {
  renameRoles('Duel')
  const changed = { projectCapabilityId: folder.capabilityId }
  host.raise('projectChanged', changed)
  await expect.poll(() => condition().isChangedOnDisk).toBe(true)
  host.raise('projectChanged', { ...changed, isKnown: true })
  await expect.poll(() => condition().isChangedOnDisk).toBe(false)
})

test('changes below a deleted package are named, also after the folder was read again', async () => {
  packageManagementOf().removePackage(season)
  onDisk({ ...GAME, season: { ...GAME.season, rows: { Event: { festival: { price: 7 } } } } })
  await takeInChanges(tabId)
  expect(tab().folder.hiddenChanges).toEqual([
    {
      package: { packageId: 'season', packageName: 'season' },
      missingPackage: 'deleted',
      row: { typeName: 'Event', rowId: 'festival', propertyName: 'price' },
    },
  ])
  await takeInChanges(tabId)
  expect(condition().hiddenChanges).toBe(1)
})

test('changes of others that lie hidden are written over only by somebody who was asked', async () => {
  packageManagementOf(roles).updatePackageMetadata({ version: '3.0.0' })
  onDisk({ ...GAME, roles: { ...GAME.roles, version: '2.0.0' } })
  await takeInChanges(tabId)
  expect([condition().hiddenChanges, vi.mocked(showSuccess).mock.calls]).toEqual([1, []])
  const saves = countOf('saveProject')
  const saveAnswered = async (answer: () => unknown) => {
    const saving = saveTab(tabId)
    await expect.poll(() => useNoticeDialog.getState().dialog?.kind).toBe('hiddenChanges')
    await answer()
    closeNoticeDialog()
    await saving
    return [countOf('saveProject') - saves, isUnsaved()]
  }
  expect(await saveAnswered(() => {})).toEqual([0, true])
  expect(await saveAnswered(() => keepHiddenChanges(tabId))).toEqual([1, false])
  renameRoles('Mine again')
  await saveTab(tabId)
  expect(isUnsaved()).toBe(false)
})

test('why a save failed stands there until one succeeds, or until others have taken back what it was about', async () => {
  const changed = { projectCapabilityId: folder.capabilityId }
  const isDismissed = () => vi.mocked(dismissToast).mock.calls.some(([id]) => id === `save-${tabId}`)
  const failure = (reason: Extract<SaveReply, { kind: 'failure' }>['error']): SaveReply => ({
    kind: 'failure',
    error: reason,
    diagnostics: [],
  })
  renameRoles('Mine')
  host.raise('projectChanged', changed)
  await expect.poll(() => condition().isChangedOnDisk).toBe(true)
  host.answer({ saveProject: failure({ kind: 'message', message: 'the disk is full' }) })
  expect(await saveActiveTab()).toBe(false)
  expect(showLastingError).toHaveBeenCalledOnce()
  host.raise('projectChanged', { ...changed, isKnown: true })
  await expect.poll(() => condition().isChangedOnDisk).toBe(false)
  expect(isDismissed()).toBe(false)

  const changedOnDisk = { kind: 'reason', message: '', reason: { code: 'changedOnDisk', params: {} } } as const
  host.answer({ saveProject: failure(changedOnDisk) })
  expect(await saveActiveTab()).toBe(false)
  host.raise('projectChanged', { ...changed, isKnown: true })
  await expect.poll(isDismissed).toBe(true)
})

test('a folder that is gone is told before anything else', async () => {
  renameRoles('Mine')
  host.raise('projectChanged', { projectCapabilityId: folder.capabilityId, isGone: true })
  await expect.poll(() => projectNotice(condition())?.kind).toBe('folderGone')
  host.raise('projectChanged', { projectCapabilityId: folder.capabilityId, isKnown: true })
  await expect.poll(() => projectNotice(condition())).toBeNull()
})

test('a save that waits while changes are taken in asks about those that it would write over', async () => {
  packageManagementOf(roles).updatePackageMetadata({ version: '3.0.0' })
  const held = host.hold('loadProject')
  const taking = takeInChanges(tabId)
  await held.payload
  const saves = countOf('saveProject')
  const saving = saveTab(tabId)
  held.release(loaded(buildProject({ ...GAME, roles: { ...GAME.roles, version: '2.0.0' } })))
  await taking
  await expect.poll(() => useNoticeDialog.getState().dialog?.kind).toBe('hiddenChanges')
  closeNoticeDialog()
  expect([await saving, countOf('saveProject') - saves]).toEqual([null, 0])
})

test('files that the next save removes are named until it has', async () => {
  const metadata = { entries: 'roles/notes.txt', count: '1', more: '0' }
  const strays = {
    kind: 'stray_entries',
    message: '',
    localization: { messageKey: 'validation:adapters.project.load.strayEntries', params: metadata },
  } as const
  host.answer({ loadProject: { ...loaded(buildProject(GAME)), warnings: [strays] } })
  await reloadProject(tabId)
  expect(condition().strayFiles).toEqual({ files: 'roles/notes.txt', count: 1 })
  renameRoles('Duel')
  await save()
  expect([condition().strayFiles, condition().loadProblems]).toEqual([null, 0])
})

test('a folder that cannot be read leaves the tab usable, and the next change on disk tries again', async () => {
  const file = 'packages/season/instances/festival.json'
  const errors = [{ kind: 'parse_error', message: 'conflict marks', file }] as const
  host.answer({ loadProject: { kind: 'failed', errors, warnings: [] } })
  host.raise('projectChanged', { projectCapabilityId: folder.capabilityId })
  await expect.poll(() => condition().failedRead?.file).toBe(file)
  expect(packageOf(season)).toBeDefined()
  changedOutside(WITH_TYPE)
  await expect.poll(() => condition().failedRead).toBeNull()
  expect(packageOf(roles)?.domainTypes.size).toBe(2)
})

test('a damaged file is named until it is mended, whatever else is tried', async () => {
  const file = 'packages/season/instances/festival.json'
  const errors = [{ kind: 'parse_error', message: 'conflict marks', file }] as const
  const reason = { code: 'changedOnDisk', params: {} } as const
  host.answer({
    loadProject: { kind: 'failed', errors, warnings: [] },
    saveProject: { kind: 'failure', error: { kind: 'reason', message: '', reason }, diagnostics: [] },
  })
  host.raise('projectChanged', { projectCapabilityId: folder.capabilityId })
  await expect.poll(() => condition().failedRead).toMatchObject({ file, isRepeated: false })
  renameRoles('Duel')
  expect(await save()).toBe(false)
  expect(condition().failedRead?.file).toBe(file)
  expect(notices.showError).toHaveBeenLastCalledWith(expect.objectContaining({ context: { file } }))
  host.raise('projectChanged', { projectCapabilityId: folder.capabilityId })
  await expect.poll(() => condition().failedRead).toMatchObject({ file, isRepeated: true })

  changedOutside(WITH_TYPE)
  await expect.poll(() => condition().failedRead).toBeNull()
  expect([condition().isChangedOnDisk, packageOf(roles)?.domainTypes.size]).toEqual([true, 1])
  await takeInChanges(tabId)
  expect(packageOf(roles)).toMatchObject({ name: 'Duel', domainTypes: { size: 2 } })
})

test('an edit made while the folder is read again stands on top of it', async () => {
  const held = host.hold('loadProject')
  const reloading = reloadProject(tabId)
  await held.payload
  renameRoles('Duel')
  held.release(loaded(buildProject(WITH_TYPE)))
  expect(await reloading).toBe('updated')
  expect(packageOf(roles)).toMatchObject({ name: 'Duel', domainTypes: { size: 2 } })
  expect(isUnsaved()).toBe(true)
})

const PIN_OF_SHOP = {
  sourceKind: 'npm',
  version: '1.0.0',
  integrity: 'sha512-x',
  packageName: 'shop',
  tarballUrl: '',
} as const

const addShop = () =>
  executeAsyncProjectCommand(async ({ project }) => {
    const [shop] = buildPackages({ shop: { from: 'npm' } })
    const editedProject = Result.unwrap(shop ? project.withAddedPackage(shop) : Result.success(project))
    return Result.success({ editedProject, lockEntries: [{ ...PIN_OF_SHOP, packageId: PackageId.trusted('shop') }] })
  })

test('packages that are missing are fetched while the project is edited and saved', async () => {
  const lacking = { ...GAME, guilds: { on: ['roles', 'shop'] } }
  const notFetched = (message: string) =>
    ({ kind: 'remote_dependency_unavailable', message, localization: reasonOf('shop') }) as const
  host.answer({ loadProject: { ...loaded(buildProject(lacking)), errors: [notFetched('not in the cache')] } })
  await reloadProject(tabId)
  expect(host.requestsOf('loadProject').at(-1)).toMatchObject({ reread: { lockEntries: [] } })

  const held = host.hold('fetchMissingPackages')
  const loading = loadMissingPackages(tabId)
  await held.payload
  renameRoles('Duel')
  expect(await save()).toBe(true)
  held.release({
    lockEntries: [{ ...PIN_OF_SHOP, packageId: 'shop', tarballUrl: 'https://r/shop' }],
    errors: [notFetched('offline')],
  })
  await loading
  expect(host.requestsOf('loadProject').at(-1)).toMatchObject({ reread: { lockEntries: [{ packageId: 'shop' }] } })
  expect(tab().dependencyLoadFailures).toMatchObject([{ packageId: 'shop', message: 'offline' }])

  expect(condition().loadProblems).toBe(1)
  await addShop()
  expect(condition().loadProblems).toBe(0)
})

test('a package that was added stays beside what others change on disk, with its pin', async () => {
  await addShop()
  changedOutside(WITH_TYPE)
  await expect.poll(() => condition()).toMatchObject({ isChangedOnDisk: true, hasVersionConflict: false })
  await takeInChanges(tabId)
  expect([packageOf(roles)?.domainTypes.size, packageOf(PackageId.trusted('shop'))?.version]).toEqual([2, '1.0.0'])
  expect([tab().lockEntries, isUnsaved()]).toMatchObject([[{ packageId: 'shop' }], true])
})

test('an edit follows its package to the id that it got on disk', async () => {
  const event = PackageId.trusted('event')
  packageManagementOf(season).updatePackageMetadata({ version: '3.0.0' })
  const { season: renamed, ...others } = GAME
  for (const types of [GAME.season.types, { ...GAME.season.types, Added: {} }]) {
    onDisk({ ...others, event: { ...renamed, types } })
    await takeInChanges(tabId)
    expect([packageOf(season), packageOf(event)?.version, condition().hiddenChanges]).toEqual([undefined, '3.0.0', 0])
  }
  expect([packageOf(event)?.domainTypes.size, isUnsaved()]).toEqual([2, true])
  expect(tab().packageIdChanges).toEqual([{ oldId: 'season', newId: 'event' }])
})

test('what others write about rows of a package is there once the package has another id', async () => {
  const festivalAt = (price: number, version = '1.0.0') => ({
    ...GAME,
    guilds: { version, on: ['season'], changes: { 'season.Event': { festival: { price } } } },
  })
  await reopen(festivalAt(6))
  packageManagementOf().renameLocalPackage({ packageId: season, nextPackageId: 'event' })
  onDisk(festivalAt(7))
  await takeInChanges(tabId)
  const [change] = packageOf(guilds)?.overlayInstances ?? []
  expect([change?.type.packageId, ...(change?.overrides.values() ?? [])]).toEqual(['event', 7])

  const overlayInstances = OverlayInstanceCollection.empty()
  executePackageCommand(guilds, ({ pkg }) =>
    Result.success({ edit: pkg.withFields({ overlayInstances }), result: null }),
  )
  onDisk(festivalAt(7, '2.0.0'))
  await takeInChanges(tabId)
  expect(packageOf(guilds)).toMatchObject({ version: '2.0.0', overlayInstances: { size: 0 } })
  expect([isUnsaved(), condition().hiddenChanges]).toEqual([true, 0])
})

const events = new EditedRows('season.Event', 'season')
const inEvents = (payload: GridCommandPayload) =>
  executeRowCommand(
    { packageId: season, type: events.type },
    { payload, definitionDomainTypeId: events.type.domainTypeId },
  )
const setPrice = (id: string, price: number) =>
  inEvents({
    type: 'BATCH_UPDATE',
    changes: events.set(tab()._project ?? expect.unreachable(), id, { price }),
  })
const withEvents = (rows: Readonly<Record<string, object>>) => ({
  ...GAME,
  season: { ...GAME.season, rows: { Event: { festival: { price: 5 }, ...rows } } },
})

test('a difference that has gone is asked about no more', async () => {
  setPrice('festival', 9)
  onDisk({ ...GAME, season: { ...GAME.season, rows: { Event: { festival: { price: 7 } } } } })
  await takeInChanges(tabId)
  renameRoles('Mine')
  expect(condition().hiddenChanges).toBe(1)
  restoreLastRows({ packageId: season, type: events.type }, 'undo')
  expect([condition().hiddenChanges, isUnsaved()]).toEqual([0, true])
  await saveTab(tabId)
  expect([useNoticeDialog.getState().dialog, isUnsaved()]).toEqual([null, false])
})

test('taking back an edit of a row gives what others have written there since', async () => {
  const price = () => storedRows(tab()._project ?? expect.unreachable(), 'season').festival
  const undo = () => restoreLastRows({ packageId: season, type: events.type }, 'undo')
  const withPrice = (value: number) => withEvents({ festival: { price: value } })

  setPrice('festival', 6)
  await save()
  undo()
  onDisk(withPrice(6))
  await takeInChanges(tabId)
  expect([price(), isUnsaved()]).toEqual([{ price: 5 }, true])
  await save()

  setPrice('festival', 6)
  undo()
  onDisk(withPrice(7))
  await takeInChanges(tabId)
  expect([price(), isUnsaved()]).toEqual([{ price: 7 }, false])

  setPrice('festival', 8)
  onDisk(withPrice(9))
  await takeInChanges(tabId)
  expect(price()).toEqual({ price: 8 })
  undo()
  expect(price()).toEqual({ price: 9 })
  restoreLastRows({ packageId: season, type: events.type }, 'redo')
  expect(price()).toEqual({ price: 8 })
})

const ROWS = ['a', 'b', 'c']
const cells = fc.dictionary(fc.constantFrom(...ROWS), fc.integer({ min: 0, max: 3 }), {
  minKeys: 1,
  noNullPrototype: true,
})

test('whatever is edited, taken back and changed by others, a cell holds what was last written there and stands', async () => {
  type Prices = Readonly<Record<string, number>>
  const step = fc.oneof(
    cells.map((prices) => ({ kind: 'edit', prices }) as const),
    cells.map((prices) => ({ kind: 'others', prices }) as const),
    fc.constantFrom({ kind: 'undo' } as const, { kind: 'redo' } as const, { kind: 'save' } as const),
  )
  const events = new EditedRows('season.Event', 'season')
  const edited = { packageId: season, type: events.type }
  const rowsWith = (prices: Prices) =>
    Object.fromEntries(Object.entries(prices).map(([id, price]) => [id, { price }] as const))
  const projectWith = (prices: Prices): ShortProject => ({
    ...GAME,
    season: { ...GAME.season, rows: { Event: rowsWith(prices) } },
  })
  const steps = fc.array(step, { minLength: 2, maxLength: 12 })
  await fc.assert(
    fc.asyncProperty(steps, async (made) => {
      let disk: Prices = { a: 0, b: 0, c: 0 }
      let standing: readonly Prices[] = []
      let undone: readonly Prices[] = []
      const expected = () => Object.assign({}, disk, ...standing)
      await reopen(projectWith(disk))
      for (const one of made) {
        if (one.kind === 'edit') {
          const changed = Object.entries(one.prices).filter(([id, price]) => expected()[id] !== price)
          if (changed.length === 0) continue
          const project = tab()._project ?? expect.unreachable()
          const changes = changed.flatMap(([id, price]) => events.set(project, id, { price }))
          const payload = { type: 'BATCH_UPDATE', changes } as const
          executeRowCommand(edited, { payload, definitionDomainTypeId: events.type.domainTypeId })
          standing = [...standing, Object.fromEntries(changed)]
          undone = []
        } else if (one.kind === 'others') {
          disk = { ...disk, ...one.prices }
          onDisk(projectWith(disk))
          await takeInChanges(tabId)
          // What was taken back is not made again over the value of somebody else.
          undone = []
        } else if (one.kind === 'save') {
          keepHiddenChanges(tabId)
          await save()
          disk = expected()
          onDisk(projectWith(disk))
          standing = []
          undone = []
        } else {
          const last = (one.kind === 'undo' ? standing : undone).at(-1)
          if (last === undefined) continue
          restoreLastRows(edited, one.kind)
          standing = one.kind === 'undo' ? standing.slice(0, -1) : [...standing, last]
          undone = one.kind === 'undo' ? [...undone, last] : undone.slice(0, -1)
        }
        expect(storedRows(tab()._project ?? expect.unreachable(), 'season')).toEqual(rowsWith(expected()))
      }
    }),
    { numRuns: 100 },
  )
})

test('rows that no longer fit are named, though the rest of their paste does', async () => {
  const rows = [events.newRow('gala', { price: 1 }), events.newRow('fair', { price: 2 })] as const
  inEvents({ type: 'ADD_ROWS', destination: { type: events.type }, rows })
  onDisk(withEvents({ gala: { price: 9 } }))
  expect(await reloadProject(tabId, { isAskedFor: true })).toBe('undecided')
  expect(tab().folder.versionConflict?.unfitting).toMatchObject([{ row: { rowId: 'gala' } }])
  expect(await reloadProject(tabId, { isAskedFor: true, acceptedLosses: 1 })).toBe('updated')
  expect(storedRows(tab()._project ?? expect.unreachable(), 'season')).toMatchObject({
    gala: { price: 9 },
    fair: { price: 2 },
  })
})

test.each<[string, () => unknown, string]>([
  [
    'a new row that holds nothing yet',
    () => inEvents({ type: 'ADD_ROWS', destination: { type: events.type }, rows: [events.newRow('gala')] }),
    'gala',
  ],
  ['a new id', () => inEvents({ type: 'RENAME_INSTANCE', ...events.rename('festival', 'gala') }), 'gala'],
  [
    'what was taken back after a save, though other edits followed',
    async () => {
      setPrice('festival', 6)
      await save()
      restoreLastRows({ packageId: season, type: events.type }, 'undo')
      inEvents({ type: 'ADD_ROWS', destination: { type: events.type }, rows: [events.newRow('fair')] })
    },
    'festival',
  ],
])('nobody loses %s without being asked', async (_, edit, rowId) => {
  await edit()
  onDisk(withEvents({ festival: { price: 7 }, gala: { price: 9 } }))
  expect(await reloadProject(tabId, { isAskedFor: true })).toBe('undecided')
  expect(tab().folder.versionConflict?.unfitting).toMatchObject([{ row: { rowId } }])
})

const withShop = (item: Readonly<Record<string, string>>, below: Readonly<Record<string, ShortMasterData>> = {}) => ({
  ...GAME,
  roles: {
    ...GAME.roles,
    masterData: {
      Shop: { model: 'shop/Namespace' },
      Item: { model: 'shop/ItemModel', parent: 'Shop', bindings: { name: 'static sword', ...item } },
      ...below,
    },
  },
})

/** Gives a field of the item a value, as its page does. */
function editItem(name: string, value: string): void {
  const id = MasterDataResourceId.trusted('md_Item')
  const base = packageOf(roles)?.masterDataResources.get(id) ?? expect.unreachable('the package has the item')
  const others = base.declaredBindings.toArray().filter(({ parameterName }) => parameterName !== name)
  const binding = { kind: 'static', parameterName: BindingParameterPath.trusted(name), value } as const
  const edited = { ...base, declaredBindings: ValueBindingCollection.of([...others, binding]) }
  executePackageCommand(roles, applyResourceEdit({ base, edited }), { resourceEdit: (result) => result })
}

const metadataOfItem = () => {
  const item = packageOf(roles)?.masterDataResources.get(MasterDataResourceId.trusted('md_Item'))
  const binding = item?.declaredBindings.getPreferredByParameterName('metadata')
  return binding?.kind === 'static' ? binding.value : undefined
}

test('a value of a resource that was changed and taken back leaves what others have put there', async () => {
  changedOutside(withShop({ metadata: 'static old' }))
  await expect.poll(() => metadataOfItem()).toBe('old')
  editItem('metadata', 'mine')
  editItem('metadata', 'old')
  expect(tab().editJournal).toHaveLength(1)
  onDisk(withShop({ metadata: 'static theirs' }))
  expect(await reloadProject(tabId, { acceptedLosses: 0 })).toBe('updated')
  expect(metadataOfItem()).toBe('theirs')
})

test('a value of an action transform that was changed and taken back leaves what others have put there', async () => {
  const withGift = (name: string) => ({
    ...GAME,
    roles: { ...GAME.roles, transforms: { gift: { outputs: [{ action: 'KvxShop:Give', request: { name } }] } } },
  })
  const giftIn = (pkg = packageOf(roles)) => pkg?.actionTransforms.toArray()[0] ?? expect.unreachable('there is a gift')
  const giftOf = (name: string) => giftIn(buildProject(withGift(name)).getPackage(roles))
  changedOutside(withGift('static old'))
  await expect.poll(() => packageOf(roles)?.actionTransforms.size).toBe(1)
  for (const name of ['static mine', 'static old']) {
    const base = giftIn()
    const command = editActionTransform({ base, edited: { ...base, outputs: giftOf(name).outputs } })
    executePackageCommand(roles, command, { transformEdit: (result) => result })
  }
  expect(tab().editJournal).toHaveLength(1)
  onDisk(withGift('static theirs'))
  expect(await reloadProject(tabId, { acceptedLosses: 0 })).toBe('updated')
  expect(giftIn()).toEqual(giftOf('static theirs'))
  expect(condition().hiddenChanges).toBe(0)
})

test('edits of one resource stay apart while a save writes the first of them', async () => {
  changedOutside(withShop({}))
  await expect.poll(() => packageOf(roles)?.masterDataResources.size).toBe(2)
  editItem('metadata', 'first')
  const held = host.hold('saveProject')
  const saving = save()
  await held.payload
  editItem('metadata', 'second')
  held.release(SAVED)
  await saving
  expect(tab().editJournal.map(({ dirtyVersion }) => dirtyVersion)).toEqual([2])
  expect([isUnsaved(), metadataOfItem()]).toEqual([true, 'second'])
})

test('what is typed into a resource while changes of others are taken in stays', async () => {
  changedOutside(withShop({}))
  await expect.poll(() => packageOf(roles)?.masterDataResources.size).toBe(2)
  // Each step of the reload takes long enough for a task of its own.
  let now = 0
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 100))
  onDisk(withShop({ name: 'static axe' }))
  let isTakenIn = false
  const reloading = reloadProject(tabId).finally(() => {
    isTakenIn = true
  })
  let typed = 0
  while (!isTakenIn) {
    if (typed < 30) {
      typed += 1
      editItem('metadata', `${typed}`)
    }
    await nextTask()
  }
  clock.mockRestore()
  expect(await reloading).toBe('updated')
  expect([metadataOfItem(), condition().hiddenChanges]).toEqual([`${typed}`, 0])
})

test('who has changed what a child of others fills now is asked before the change is lost', async () => {
  changedOutside(withShop({}))
  await expect.poll(() => packageOf(roles)?.masterDataResources.size).toBe(2)
  editItem('offers[0].name', 'daily')
  changedOutside(withShop({}, { Offer: { model: 'shop/OfferModel', parent: 'Item.offers.0' } }))
  expect(await reloadProject(tabId, { acceptedLosses: 0 })).toBe('undecided')
  expect(tab().folder.versionConflict?.unfitting).toMatchObject([{ package: { packageId: 'roles' } }])
})

test('an edit of a package that is gone on disk is lost only when its author has read so', async () => {
  packageManagementOf(season).updatePackageMetadata({ version: '3.0.0' })
  renameRoles('Duel')
  const { season: _, ...others } = WITH_TYPE
  onDisk(others)
  await takeInChanges(tabId)
  expect(useNoticeDialog.getState().dialog).toEqual({ tabId, kind: 'versionConflict' })
  expect(tab().folder.versionConflict?.unfitting).toEqual([
    { package: { packageId: 'season', packageName: 'season' }, missingPackage: 'deleted' },
  ])
  expect([packageOf(season)?.version, packageOf(roles)?.domainTypes.size]).toEqual(['3.0.0', 1])
  expect(tab().folder.versionConflict?.comingBack).toEqual([
    { package: { packageId: 'season', packageName: 'season' } },
  ])

  expect(await reloadProject(tabId, { acceptedLosses: 1 })).toBe('updated')
  expect(packageOf(season)).toBeUndefined()
  expect(packageOf(roles)).toMatchObject({ name: 'Duel', domainTypes: { size: 2 } })
  expect([condition().isChangedOnDisk, isUnsaved()]).toEqual([false, true])
})

test('a draft is lost with its package only when its author has read so, and never when that gets another id', async () => {
  onTestFinished(
    registerUnsavedSource({ sourceId: 'festival', label: 'Festival', packageId: season, discard() {}, apply: vi.fn() }),
  )
  const { season: festival, ...others } = GAME
  onDisk({ ...others, event: festival })
  expect(await reloadProject(tabId)).toBe('updated')
  onDisk(GAME)
  expect(await reloadProject(tabId)).toBe('updated')
  changedOutside(others)
  await expect.poll(() => condition().hasVersionConflict).toBe(true)
  expect(packageOf(season)).toBeDefined()
  expect(tab().folder.versionConflict?.unfitting).toMatchObject([{ package: { packageId: 'season' } }])
  expect(await reloadProject(tabId, { isAskedFor: true, acceptedLosses: 1 })).toBe('updated')
  expect(packageOf(season)).toBeUndefined()
})

test('a version without edits that was kept for a draft goes with the next save, also without the draft', async () => {
  const endDraft = registerUnsavedSource({ sourceId: 'festival', label: 'Festival', packageId: season, discard() {} })
  onTestFinished(endDraft)
  const { season: _, ...others } = GAME
  changedOutside(others)
  await expect.poll(() => condition().hasVersionConflict).toBe(true)
  await keepOwnVersion(tabId)
  endDraft()
  expect([packageOf(season) !== undefined, isUnsaved()]).toEqual([true, true])
  await save()
  expect(host.requestsOf('saveProject').at(-1)).toMatchObject({ projectDto: { packages: [{}, {}, { id: season }] } })
  expect(isUnsaved()).toBe(false)
})

test('packages that edits need are fetched before anybody is told that the edits do not fit', async () => {
  const shop = PackageId.trusted('shop')
  const withShop = { ...GAME, guilds: { on: ['roles', 'shop'] }, shop: { from: 'npm' } } satisfies ShortProject
  onDisk(withShop)
  await reloadProject(tabId)
  const edited = executePackageCommand(guilds, ({ project, pkg }) =>
    project.packages.has(shop)
      ? Result.success({ edit: pkg.withFields({ name: PackageName.trusted('Clans') }), result: null })
      : Result.failure({ kind: 'shopIsMissing' }),
  )
  expect(edited.kind).toBe('success')
  const { shop: _, ...withoutShop } = withShop
  onDisk({ ...withoutShop, roles: WITH_TYPE.roles })
  host.answer({
    fetchMissingPackages() {
      onDisk({ ...withShop, roles: WITH_TYPE.roles })
      return { lockEntries: [], errors: [] }
    },
  })
  await takeInChanges(tabId)
  expect([packageOf(guilds)?.name, packageOf(roles)?.domainTypes.size]).toEqual(['Clans', 2])
  expect([useNoticeDialog.getState().dialog, condition().isChangedOnDisk]).toEqual([null, false])
})

test('where an edit cannot be made again, the user chooses a version before anything is replaced', async () => {
  const held = host.hold('loadProject')
  const reloading = reloadProject(tabId)
  await held.payload
  await addFetched()
  const theirs = { ...WITH_TYPE, event: {} }
  onDisk(theirs)
  held.release(loaded(buildProject(theirs)))
  expect(await reloading).toBe('undecided')

  // The host has read the changes by now and would no longer refuse to write over them.
  const saves = countOf('saveProject')
  expect(await save()).toBe(false)
  expect([countOf('saveProject'), notices.showError.mock.lastCall?.[0]]).toMatchObject([
    saves,
    { code: 'projectSave.changedOnDisk' },
  ])
  await takeInChanges(tabId)
  expect(useNoticeDialog.getState().dialog).toEqual({ tabId, kind: 'versionConflict' })
  expect(tab().folder.versionConflict).toMatchObject({
    unfitting: null,
    overwritten: [{ package: { packageId: 'roles' } }, { package: { packageId: 'event' }, missingPackage: 'new' }],
  })

  await keepOwnVersion(tabId)
  expect([condition().isChangedOnDisk, packageOf(PackageId.trusted('shop')) !== undefined]).toEqual([false, true])
  expect(await save()).toBe(true)
})

test('nobody is asked about a project that they have left meanwhile', async () => {
  await addFetched()
  const held = host.hold('loadProject')
  const taking = takeInChanges(tabId)
  await held.payload
  useWorkspaceStore.setState({ activeTabId: null })
  held.release(loaded(buildProject(WITH_TYPE)))
  await taking
  expect(useNoticeDialog.getState().dialog).toBeNull()
  useWorkspaceStore.setState({ activeTabId: tabId })
  expect(condition().isChangedOnDisk).toBe(true)
})

test('the version on disk takes the place of all unsaved edits', async () => {
  await addFetched()
  onDisk(WITH_TYPE)
  expect(await reloadProject(tabId, { dropsEdits: true })).toBe('updated')
  expect([tab()._project?.packages.size, packageOf(roles)?.domainTypes.size, isUnsaved()]).toEqual([3, 2, false])
})

test('a save that the host refuses over changes of others offers to take them in', async () => {
  renameRoles('Duel')
  const reason = { code: 'changedOnDisk', params: {} } as const
  host.answer({ saveProject: { kind: 'failure', error: { kind: 'reason', message: '', reason }, diagnostics: [] } })
  expect(await save()).toBe(false)
  expect([condition().isChangedOnDisk, isUnsaved()]).toEqual([true, true])
})

test('an open project gets its tab back, and a closed one is no longer watched', async () => {
  const loads = countOf('loadProject')
  expect(await open()).toEqual({ kind: 'opened', tabId })
  expect([countOf('loadProject'), useWorkspaceStore.getState().tabs.size]).toEqual([loads, 1])
  const unwatched = countOf('unwatchProjectChanges')
  handleCloseTab(tabId, navigate)
  expect(countOf('unwatchProjectChanges')).toBe(unwatched + 1)
  const [first, second] = await Promise.all([open(), open()])
  expect(second).toEqual(first)
  expect(useWorkspaceStore.getState().tabs.size).toBe(1)
  if (first.kind === 'opened') tabId = first.tabId
})

test('a double click asks for one folder', async () => {
  const held = host.hold('openProject')
  const asked = countOf('openProject')
  const choosing = chooseProjectFolder()
  expect(await chooseProjectFolder()).toBeNull()
  await held.payload
  held.release({ kind: 'open', project: folder })
  expect([await choosing, countOf('openProject')]).toEqual([{ kind: 'open', project: folder }, asked + 1])
})

test('a tab whose folder was replaced keeps its edits when the folder is opened again', async () => {
  renameRoles('Mine')
  const restored = { ...folder, capabilityId: 'c-restored' }
  host.answer({
    watchProjectChanges({ projectCapabilityId }) {
      if (projectCapabilityId !== restored.capabilityId) throw { message: 'The folder was replaced' }
      return true
    },
  })
  onDisk(WITH_TYPE)
  expect(await openSelection(async () => ({ kind: 'open', project: restored }), { navigate })).toMatchObject({ tabId })
  expect([tab().projectId, isUnsaved(), tab().folder.foreignChanges]).toEqual(['c-restored', true, 'unguarded'])
  await takeInChanges(tabId)
  expect([await save(), packageOf(roles)?.name]).toEqual([true, 'Mine'])
  expect(host.requestsOf('saveProject').at(-1)).toMatchObject({ projectCapabilityId: 'c-restored' })
})

test('who has gone to another tab meanwhile stays there', async () => {
  const held = host.hold('loadProject')
  const other = { capabilityId: 'c-other', path: '/games/other', name: 'other' }
  const opening = openSelection(async () => ({ kind: 'open', project: other }), { navigate })
  await held.payload
  useWorkspaceStore.setState({ activeTabId: null })
  held.release(loaded(buildProject({ game: {} })))
  const opened = await opening
  expect(useWorkspaceStore.getState().activeTabId).toBeNull()
  if (opened.kind === 'opened') handleCloseTab(opened.tabId, navigate)
})

test('a folder that is gone is told apart from others that do not open', async () => {
  const messageKey = 'validation:adapters.project.open.directoryMissing'
  const failure = { kind: 'failure', message: 'gone', localization: { messageKey, params: { path: '/x' } } } as const
  expect(await openSelection(async () => failure, { navigate })).toMatchObject({
    kind: 'failed',
    isFolderMissing: true,
  })
  const obstacle = { kind: 'noDialogProgram' }
  const rejected = await openSelection(() => Promise.reject({ code: 'x', message: 'y', obstacle }), { navigate })
  expect(rejected).toMatchObject({ kind: 'failed', error: { code: 'NO_DIALOG_PROGRAM' } })
})

test('a new project keeps its place through refused names and failed saves', async () => {
  const parent = { capabilityId: 'c-games', path: '/games', name: 'games' }
  const created = { capabilityId: 'c-new', path: '/games/new', name: 'new' }
  const taken = { code: 'DIRECTORY_ALREADY_EXISTS', message: 'taken', existingProject: true } as const
  host.answer({ selectDirectory: parent, createProjectDirectory: { kind: 'failure', error: taken } })
  const refused = await createProjectFolder({ name: 'duel' })
  expect(refused).toMatchObject({
    error: { error: { code: 'DIRECTORY_HOLDS_PROJECT', params: { name: 'duel', parent: '/games' } } },
  })

  host.answer({
    createProjectDirectory: { kind: 'success', project: created, path: created.path },
    saveProject: { kind: 'failure', error: { kind: 'message', message: 'full' }, diagnostics: [] },
  })
  const inParent = refused?.kind === 'failure' ? refused.error.folder : undefined
  const unsaved = await createProjectFolder({ name: 'new', folder: inParent })
  expect(unsaved).toMatchObject({ error: { error: { kind: 'storageError' }, folder: { kind: 'created' } } })

  host.answer({ saveProject: SAVED })
  const inFolder = unsaved?.kind === 'failure' ? unsaved.error.folder : undefined
  expect(await createProjectFolder({ name: 'new', folder: inFolder })).toEqual(Result.success(created))
  expect([countOf('selectDirectory'), countOf('createProjectDirectory')]).toEqual([1, 2])
  expect(host.requestsOf('saveProject').at(-1)).toMatchObject({
    projectCapabilityId: 'c-new',
    projectDto: { packages: [{ id: 'game', name: 'new' }] },
  })
})

test('an answer that is not as agreed is told as such', async () => {
  renameRoles('Duel')
  host.answer({ saveProject: JSON.parse('{"kind":"maybe","diagnostics":[]}') })
  expect(await save()).toBe(false)
  expect(notices.showError).toHaveBeenLastCalledWith(
    expect.objectContaining({
      code: ADAPTER_ERROR_CODES.hostContractBroken,
      message: expect.stringContaining('saveProject.kind'),
    }),
  )
})
