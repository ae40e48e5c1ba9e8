/*
 * Checks what becomes of the result of an asynchronous command. Two tabs are opened before each
 * test; most tests then start a command that they hold open, edit, switch tabs or cancel
 * meanwhile, and let it finish or fail. A success is committed to the tab and an aborted command
 * comes to null. An edit in between, a thrown error or the lack of an open project gives a
 * failure.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { openTabs } from '#fixtures/open-tabs.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { asyncCommandsSettled, executeAsyncProjectCommand } from './async-project-command.ts'
import { executePackageCommand } from './package-commands.ts'
import { activeTab, useWorkspaceStore } from './workspace-store.ts'

/**
 * What the held command brings back: here `game` depends on `shop`, which neither opened tab has.
 */
const editedProject = buildProject({ game: { on: ['shop'] }, shop: { from: 'npm' } })
const pin = {
  sourceKind: 'npm',
  packageId: PackageId.trusted('shop'),
  version: '1.0.0',
  integrity: 'sha512-x',
  packageName: 'shop',
  tarballUrl: '',
} as const
const change = { editedProject, lockEntries: [pin], warnings: ['old'] }

// The catalog store throws when read before it is filled. Opening the tabs anew keeps the edits of
// one test out of the next.
beforeEach(() => {
  initializeCatalogStore(smallCatalog)
  openTabs({ duel: { game: {} }, ranking: { game: {} } })
})

/** A command that waits for the test. */
function startCommand(options?: Parameters<typeof executeAsyncProjectCommand>[1]) {
  // Settled only by `finish` or `fail`, so the test decides what happens between start and result.
  const fetched = Promise.withResolvers<Result<typeof change, never>>()
  let given: AbortSignal | undefined
  const outcome = executeAsyncProjectCommand(({ signal }) => {
    given = signal
    return fetched.promise
  }, options)
  return {
    outcome,
    // Undefined until the command has been called with its signal.
    isAborted: () => given?.aborted,
    finish: () => fetched.resolve(Result.success(change)),
    fail: (reason: unknown) => fetched.reject(reason),
  }
}

const projectOf = (tabId: string): Project | null | undefined => useWorkspaceStore.getState().tabs.get(tabId)?._project

test('what was fetched is committed with its pins, which go along when the edit runs again', async () => {
  const command = startCommand()
  // Reads the project as soon as the wait is over, which shows that the commit does not come after
  // it.
  const settled = asyncCommandsSettled('duel').then(() => projectOf('duel'))
  command.finish()
  expect(await command.outcome).toEqual(Result.success(change))
  expect(activeTab()).toMatchObject({ lockEntries: [pin], dirtyVersion: 1, editJournal: [{ fetchedPins: [pin] }] })
  // Whoever waits for the command sees its result.
  expect(await settled).toBe(editedProject)
})

test('a change that changes nothing is no edit', async () => {
  const before = useWorkspaceStore.getState()
  const outcome = await executeAsyncProjectCommand(async ({ project, lockEntries }) =>
    Result.success({ editedProject: project, lockEntries }),
  )
  expect(outcome?.kind).toBe('success')
  // Identity of the whole state shows that nothing was written, not merely that the project is
  // equal.
  expect(useWorkspaceStore.getState()).toBe(before)
})

test('a result that comes after the user has left the tab is dropped', async () => {
  const command = startCommand()
  const before = projectOf('duel')
  // Leaving the tab aborts the signal at once. Coming back does not revive the command: its
  // success is still dropped.
  useWorkspaceStore.setState({ activeTabId: 'ranking' })
  expect(command.isAborted()).toBe(true)
  useWorkspaceStore.setState({ activeTabId: 'duel' })
  command.finish()
  expect(await command.outcome).toBeNull()
  expect(projectOf('duel')).toBe(before)
})

test('a cancelled command is dropped, also when it fails', async () => {
  const cancelling = new AbortController()
  const command = startCommand({ signal: cancelling.signal })
  // The abort comes before the rejection, so the outcome is null; the same rejection without an
  // abort is a failure, as a later test shows.
  cancelling.abort()
  command.fail(new Error('aborted'))
  expect(await command.outcome).toBeNull()
})

test('a result that an edit has overtaken is refused', async () => {
  const command = startCommand()
  // The fetched project does not have this new name, so committing it would lose the edit.
  executePackageCommand(PackageId.trusted('game'), ({ pkg }) =>
    Result.success({ edit: pkg.withFields({ name: PackageName.trusted('Duel') }), result: null }),
  )
  command.finish()
  const error = { code: 'PROJECT_OPERATION_STALE' }
  expect(await command.outcome).toMatchObject({ kind: 'failure', error })
  // The one change counted is the rename.
  expect(activeTab()?.dirtyVersion).toBe(1)
})

test('a command that throws is a failure', async () => {
  const command = startCommand()
  command.fail(new Error('offline'))
  expect(await command.outcome).toMatchObject({ kind: 'failure', error: { message: 'offline' } })
})

test('without an open project the command does not start', async () => {
  // Takes away the tabs opened before the test. The refusal has to come before `run` is called, so
  // no work is begun for nothing.
  openTabs({})
  const run = vi.fn()
  expect(await executeAsyncProjectCommand(run)).toMatchObject({ error: { code: 'PROJECT_NOT_LOADED' } })
  expect(run).not.toHaveBeenCalled()
})
