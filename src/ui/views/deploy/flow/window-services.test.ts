import { beforeEach, expect, test, vi } from 'vitest'
import type { LoadReply } from '#core/contract/project-channels.ts'
import { toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { openTabs } from '#fixtures/open-tabs.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { createScriptedWindowHost } from '#fixtures/scripted-window-host.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { packageManagementOf } from '#ui/shell/hooks/use-package-management.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { readProjectToDeploy } from './window-services.ts'

vi.mock('#ui/kit/notices/toasts.tsx', () => ({
  dismissToast: vi.fn(),
  showError: vi.fn(),
  showLastingError: vi.fn(),
  showSuccess: vi.fn(),
  showWarning: vi.fn(),
}))
vi.stubGlobal('document', { activeElement: null })
vi.stubGlobal('location', { pathname: '/deploy' })

const GAME: ShortProject = { game: { types: { Item: {} }, rows: { Item: { sword: {} } } } }
const WITH_AXE: ShortProject = { game: { types: { Item: {} }, rows: { Item: { sword: {}, axe: {} } } } }

const loaded = (project: ShortProject): LoadReply => ({
  kind: 'loaded',
  project: toProjectSnapshotDto(buildProject(project)),
  lockEntries: [],
  remoteCacheFetchedAtByPackageId: {},
  hasUnsavedLockEntries: false,
  errors: [],
  warnings: [],
})

const host = createScriptedWindowHost()
globalThis.varnHost = host.varnHost

let saves = 0

beforeEach(() => {
  initializeCatalogStore(smallCatalog)
  openTabs({ duel: GAME })
  host.answer({ saveProject: { kind: 'success', diagnostics: [] }, loadProject: loaded(GAME) })
  saves = host.requestsOf('saveProject').length
})

const rename = (name: string) => packageManagementOf(PackageId.trusted('game')).updatePackageMetadata({ name })

/** What would be deployed, with the number of saves before. */
async function read() {
  const project = (await readProjectToDeploy({ tabId: 'duel' }))?.project
  const rows = project?.getPackage(PackageId.trusted('game'))?.authoredInstances
  return { rows: rows && Array.from(rows, ({ id }) => id), saves: host.requestsOf('saveProject').length - saves }
}

test('what a colleague has put into the folder is deployed too', async () => {
  host.answer({ loadProject: loaded(WITH_AXE) })
  expect(await read()).toEqual({ rows: ['sword', 'axe'], saves: 0 })
})

test('unsaved edits are saved before, also those that are made meanwhile', async () => {
  rename('First')
  const held = host.hold('saveProject')
  const reading = read()
  await held.payload
  rename('Second')
  held.release({ kind: 'success', diagnostics: [] })
  expect(await reading).toEqual({ rows: ['sword'], saves: 2 })
})

test.each<[string, ShortProject, reads: number]>([
  ['a project that lies in its folder', GAME, 0],
  ['one with a package from elsewhere', { ...GAME, hats: { from: 'localFile' } }, 1],
])('after a save, nothing is read that it has compared: %s', async (_, project, reads) => {
  openTabs({ duel: project })
  host.answer({ loadProject: loaded(project) })
  const before = host.requestsOf('loadProject').length
  rename('First')
  expect((await read()).saves).toBe(1)
  expect(host.requestsOf('loadProject').length - before).toBe(reads)
})

test('nothing is deployed from a folder that cannot be read', async () => {
  host.answer({ loadProject: { kind: 'failed', errors: [], warnings: [] } })
  expect(await read()).toEqual({ rows: undefined, saves: 0 })
})

test('nothing is deployed that could not be saved', async () => {
  rename('First')
  const held = host.hold('saveProject')
  const reading = read()
  await held.payload
  held.reject()
  expect(await reading).toEqual({ rows: undefined, saves: 1 })
})
