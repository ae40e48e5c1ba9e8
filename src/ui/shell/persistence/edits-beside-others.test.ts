import fc from 'fast-check'
import { expect, test, vi } from 'vitest'
import type { LoadReply, ProjectSnapshot, SaveReply } from '#core/contract/project-channels.ts'
import type { GridCommandPayload } from '#core/editing/grid/grid-payload.ts'
import { createTranslator } from '#core/messages/translator.ts'
import { type AuthoredDomainInstance, AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import { EditablePackage, type RestoredRows } from '#core/model/packages/editable-package.ts'
import { editProjectPackage } from '#core/model/project/edits/project-package-edits.ts'
import type { Project } from '#core/model/project/project.ts'
import { restoreProjectSnapshot, toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { EditedRows } from '#fixtures/grid-edits.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { createScriptedWindowHost } from '#fixtures/scripted-window-host.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { executeRowCommand, restoreLastRows } from '#ui/shell/workspace/row-commands.ts'
import { handleCloseTab } from '#ui/shell/workspace/tab-moves.ts'
import { activeTab, useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { openSelection } from './open-project.ts'
import { reloadProject } from './reload-project.ts'
import { saveOperationTab } from './save-operation-tab.ts'

vi.mock('#ui/kit/notices/toasts.tsx', () => ({ dismissToast: vi.fn(), showError: vi.fn() }))
vi.stubGlobal('document', { activeElement: null })

const host = createScriptedWindowHost({ watchProjectChanges: true, unwatchProjectChanges: true })
globalThis.varnHost = host.varnHost
initializeCatalogStore(smallCatalog)

const game = PackageId.trusted('game')
const items = new EditedRows('game.Item', 'game')
const table = { packageId: game, type: items.type }
const notices = { showError: vi.fn(), showWarning: vi.fn(), showSuccess: vi.fn(), t: createTranslator('en') }
const START = toProjectSnapshotDto(
  buildProject({
    game: {
      types: { Item: { properties: { price: 'int32', note: 'string' } } },
      rows: { Item: { a: { price: 1, note: 'n' }, b: { price: 2 }, c: {} } },
    },
  }),
)

/** The folder, which refuses a save over what the window has not read. */
let disk: ProjectSnapshot = START
let isRead = false
host.answer({
  loadProject(): LoadReply {
    isRead = true
    const problems = { hasUnsavedLockEntries: false, errors: [], warnings: [] }
    return { kind: 'loaded', project: disk, lockEntries: [], remoteCacheFetchedAtByPackageId: {}, ...problems }
  },
  saveProject({ projectDto }): SaveReply {
    const reason = { code: 'changedOnDisk', params: {} } as const
    if (!isRead) return { kind: 'failure', error: { kind: 'reason', message: '', reason }, diagnostics: [] }
    disk = projectDto
    return { kind: 'success', diagnostics: [] }
  },
})

const activeTabId = () => useWorkspaceStore.getState().activeTabId ?? ''
const projectOnDisk = () => Result.unwrap(restoreProjectSnapshot(JSON.parse(JSON.stringify(disk))))
const present = (): Project => activeTab()?._project ?? expect.unreachable('the tab is open')
const rowsIn = (project: Project) => project.getPackage(game)?.authoredInstances.toArray() ?? []

/** What the rows hold, cell by cell. */
const cellsOf = (project: Project): ReadonlyMap<string, unknown> =>
  new Map(
    rowsIn(project).flatMap(({ id, rowKey, values }): [string, unknown][] => [
      [rowKey, id],
      ...Array.from(values, ([propertyId, value]): [string, unknown] => [`${rowKey}/${propertyId}`, value]),
    ]),
  )

const IDS = ['a', 'b', 'c', 'd']
const steps = fc.record({
  kind: fc.constantFrom('price', 'add', 'delete', 'rename', 'undo', 'redo', 'save', 'theirs', 'theirs', 'takeIn'),
  row: fc.nat(3),
  value: fc.nat(3),
})

function edit(payload: GridCommandPayload): void {
  executeRowCommand(table, { payload, definitionDomainTypeId: items.type.domainTypeId })
}

/** Somebody else deletes a row, adds one, or changes a price. */
function editOnDisk({ id, rowKey, ...row }: AuthoredDomainInstance, value: number, step: number): void {
  const newRow = { ...row, id: DomainTypeInstanceId.trusted(IDS[value] ?? ''), rowKey: theirKey(step) }
  const values = new Map(row.values).set(PropertyId.trusted('prop_price'), value + 10)
  const changes: Partial<RestoredRows>[] = [
    { removed: [rowKey] },
    { rows: [newRow] },
    { rows: [{ ...row, id, rowKey, values }] },
  ]
  const edited = editProjectPackage(projectOnDisk(), game, (pkg) =>
    Result.success(
      EditablePackage.restoreInstanceRows(pkg, { rows: [], removed: [], overlays: [], ...changes[value % 3] }),
    ),
  )
  disk = toProjectSnapshotDto(Result.unwrap(edited))
  isRead = false
}

const theirKey = (step: number) => AuthoredValueRowKey.trusted(`row_theirs${step}`)

test('beside whatever others write, no edit is lost and none of theirs, unless the user is told', async () => {
  await fc.assert(
    fc
      .asyncProperty(fc.array(steps, { minLength: 4, maxLength: 20 }), async (made) => {
        disk = START
        const project = { capabilityId: 'c-duel', path: '/games/duel', name: 'duel' }
        const opened = await openSelection(async () => ({ kind: 'open', project }), { navigate: vi.fn() })
        const tabId = opened.kind === 'opened' ? opened.tabId : expect.unreachable('the project opens')
        let base = cellsOf(projectOnDisk())
        for (const [step, { kind, row: place, value }] of made.entries()) {
          const row = rowsIn(present())[place]
          const target = row && ({ kind: 'authored', ...row } as const)
          if (kind === 'undo' || kind === 'redo') restoreLastRows(table, kind)
          else if (kind === 'add') {
            const newRow = { ...items.newRow(IDS[value] ?? ''), rowKey: AuthoredValueRowKey.trusted(`row_mine${step}`) }
            edit({ type: 'ADD_ROWS', destination: { type: items.type }, rows: [newRow] })
          } else if (kind === 'price' && row) {
            edit({ type: 'BATCH_UPDATE', changes: items.set(present(), row.id, { price: value }) })
          } else if (kind === 'delete' && target) edit({ type: 'DELETE_ROWS', rows: [{ target }] })
          else if (kind === 'rename' && row && target) {
            edit({ type: 'RENAME_INSTANCE', ...items.rename(row.id, IDS[value] ?? ''), target })
          } else if (kind === 'save') {
            if ((await saveOperationTab(tabId, notices)) && isRead) base = cellsOf(projectOnDisk())
          } else if (kind === 'theirs') {
            const theirs = rowsIn(projectOnDisk())[place]
            if (theirs) editOnDisk(theirs, value, step)
          } else if (kind === 'takeIn') {
            const [mine, theirs] = [cellsOf(present()), cellsOf(projectOnDisk())]
            const outcome = await reloadProject(tabId, { isAskedFor: true })
            if (outcome === 'undecided') break
            const now = cellsOf(present())
            const isTold = (activeTab()?.folder.hiddenChanges.length ?? 0) > 0
            for (const cell of new Set([...mine.keys(), ...theirs.keys()])) {
              const [was, own, other, is] = [base, mine, theirs, now].map((cells) => cells.get(cell))
              if (own !== was && (other === was || !isTold)) expect([cell, is]).toEqual([cell, own])
              else if (other !== was && !isTold) expect([cell, is]).toEqual([cell, other])
            }
            if (isTold) break
            base = theirs
          }
        }
      })
      .afterEach(() => handleCloseTab(activeTabId(), vi.fn())),
    { numRuns: 150 },
  )
})
