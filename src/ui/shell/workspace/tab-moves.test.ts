/*
 * Drives the moves between tabs and checks both what the store holds and what the mocked
 * `navigate` was asked to do. A move first sets a pending transition with its target, and
 * `routeArrived`, called by hand in place of a router, settles it once that target is reached. The
 * last group covers edits that remove the page they start from, including how they treat entries
 * not yet saved. All tests share one `navigate` mock, so its calls are cleared before each.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { openTabs } from '#fixtures/open-tabs.ts'
import { cancelTransition } from '#ui/shell/navigation/transition-answers.ts'
import { registerUnsavedSource } from '#ui/shell/navigation/unsaved-changes-store.ts'
import { routeArrived, sanitizeSnapshotLastRoute } from './last-route.ts'
import { deleteAndMoveOn, editAndMoveOn, handleCloseTab, handleSwitchTab, handleSwitchToHome } from './tab-moves.ts'
import { updateTab, useWorkspaceStore } from './workspace-store.ts'

vi.stubGlobal('document', { activeElement: null, getElementById: () => null })

const navigate = vi.fn()
/**
 * Moves between tabs replace the current history entry instead of adding one, and are drawn
 * synchronously.
 */
const AT_ONCE = { replace: true, flushSync: true }
const workspace = () => useWorkspaceStore.getState()
/**
 * The routes differ so that a move to the wrong tab shows in the target.
 */
const lastRoutes = { a: '/packages/a', b: '/packages/b?view=list', c: '/packages' }

const openThree = (activeTabId: string) => {
  openTabs({ a: { a: {} }, b: { b: {} }, c: {} }, activeTabId)
  for (const [tabId, lastRoute] of Object.entries(lastRoutes)) updateTab(tabId, () => ({ lastRoute }))
}

// `void` matters: `mockClear` returns the mock, and Vitest would call a function returned from
// `beforeEach` as a cleanup.
beforeEach(() => void navigate.mockClear())

// The tab to the right follows, or the one to the left when the last is closed. Both cases end at
// b, coming from opposite sides.
test.each([
  ['first', 'a', 'a', ['b', 'c'], 'b'],
  ['last', 'c', 'c', ['a', 'b'], 'b'],
])('when the active tab is closed as the %s, its neighbour follows', (_, active, closed, order, next) => {
  openThree(active)
  handleCloseTab(closed, navigate)
  const target = workspace().tabs.get(next)?.lastRoute
  expect(workspace()).toMatchObject({
    activeTabId: next,
    tabOrder: order,
    routeTransition: { kind: 'pending', target },
  })
  expect([...workspace().tabs.keys()]).toEqual(order)
  expect(navigate.mock.calls).toEqual([[target, AT_ONCE]])
})

test('closing another tab moves nothing', () => {
  openThree('a')
  handleCloseTab('b', navigate)
  expect(workspace()).toMatchObject({ activeTabId: 'a', tabOrder: ['a', 'c'], routeTransition: { kind: 'settled' } })
  expect(navigate).not.toHaveBeenCalled()
})

test('closing the only tab leads home', () => {
  openTabs({ a: {} })
  handleCloseTab('a', navigate)
  expect(workspace()).toEqual({
    tabs: new Map(),
    tabOrder: [],
    activeTabId: null,
    routeTransition: { kind: 'pending', target: '/' },
  })
  expect(navigate.mock.calls).toEqual([['/', AT_ONCE]])
})

test('home leaves the tabs open, and coming back ends where the tab was left', () => {
  openThree('b')
  handleSwitchToHome(navigate)
  expect(workspace()).toMatchObject({ activeTabId: null, tabOrder: ['a', 'b', 'c'] })
  routeArrived('/')
  handleSwitchTab('b', navigate)
  // Home is reported once more while the way to b is pending. This must not count as the arrival,
  // nor make the tab inactive again.
  routeArrived('/')
  expect(workspace().routeTransition).toEqual({ kind: 'pending', target: lastRoutes.b })
  routeArrived(lastRoutes.b)
  expect(workspace()).toMatchObject({ activeTabId: 'b', routeTransition: { kind: 'settled' } })
})

test('going home from home only navigates', () => {
  openTabs({})
  const before = workspace()
  handleSwitchToHome(navigate)
  // The same object and not merely an equal one: the store was not written to at all.
  expect(workspace()).toBe(before)
  expect(navigate.mock.calls).toEqual([['/', AT_ONCE]])
})

test('a tab remembers its pages, and none is active once the router is home', () => {
  openThree('a')
  routeArrived('/packages/a/types')
  // Home clears the active tab but is not remembered as its page, so a return leads to the types
  // again.
  routeArrived('/')
  expect(workspace().activeTabId).toBeNull()
  expect(workspace().tabs.get('a')?.lastRoute).toBe('/packages/a/types')
})

// Only a package named in the path is checked against the project. If it is gone, the query and
// hash go with it; a package named in the query alone changes nothing.
test.each([
  ['/packages/gone?view=list#types', ['first', 'second'], '/packages'],
  ['/packages/gone', [], '/packages'],
  ['/packages/second/types', ['first', 'second'], '/packages/second/types'],
  ['/packages?package=gone', [], '/packages?package=gone'],
  ['/economy', [], '/economy'],
])('the last route %s in a project of %j becomes %s', (lastRoute, packageIds, repaired) => {
  openTabs({ a: Object.fromEntries(packageIds.map((id) => [id, {}])) })
  updateTab('a', () => ({ lastRoute }))
  const tab = workspace().tabs.get('a')
  expect(tab && sanitizeSnapshotLastRoute(tab).lastRoute).toBe(repaired)
})

test('a page is found again under the id that its package has got since', () => {
  openTabs({ a: { game: {} } })
  const changeOf = (oldId: string, newId: string) => ({
    oldId: PackageId.trusted(oldId),
    newId: PackageId.trusted(newId),
  })
  // The changes form a chain that is followed in order: duel became arena and arena became game.
  // The rest of the path and the query are kept.
  const packageIdChanges = [changeOf('duel', 'arena'), changeOf('arena', 'game')]
  updateTab('a', () => ({ packageIdChanges, lastRoute: '/packages/duel/types?view=list' }))
  const tab = workspace().tabs.get('a')
  expect(tab && sanitizeSnapshotLastRoute(tab).lastRoute).toBe('/packages/game/types?view=list')
})

describe('an edit that takes away what the page is about', () => {
  const deletion = (outcome: Result<string, string>) => ({
    edit: vi.fn(() => outcome),
    to: () => '/packages',
    navigate,
  })
  const entry = { sourceId: 'name', label: 'Name', discard() {} }

  test('leads on in the same task, so that nobody is told that the page is gone', async () => {
    openThree('a')
    // Not awaited yet: the two checks below run before any promise callback could, so they hold
    // only if edit, transition and navigation happen synchronously.
    const edited = editAndMoveOn(deletion(Result.success('a')))
    expect(workspace().routeTransition).toEqual({ kind: 'pending', target: '/packages' })
    expect(navigate.mock.calls).toEqual([['/packages', AT_ONCE]])
    expect(await edited).toEqual(Result.success('a'))
  })

  test('stays when it is refused', async () => {
    openThree('a')
    expect(await editAndMoveOn(deletion(Result.failure('needed')))).toEqual(Result.failure('needed'))
    expect(workspace().routeTransition).toEqual({ kind: 'settled' })
    expect(navigate).not.toHaveBeenCalled()
  })

  test('asks about no entry when that is deleted with its page, and keeps it when the deletion is refused', () => {
    openThree('a')
    const discard = vi.fn()
    // The source is taken out again after the test, or later moves would be held up by its entry.
    onTestFinished(registerUnsavedSource({ ...entry, discard }))
    // The edit has to come before the discarding, because a refused deletion leaves the page open
    // with the entry still in it. Only the second, successful call discards and navigates, hence
    // one call of each.
    deleteAndMoveOn(deletion(Result.failure('needed')))
    expect(discard).not.toHaveBeenCalled()
    deleteAndMoveOn(deletion(Result.success('a')))
    expect([discard.mock.calls.length, navigate.mock.calls.length]).toEqual([1, 1])
  })

  test('waits for the answer about an unfinished entry, and is not made when the user turns back', async () => {
    openThree('a')
    onTestFinished(registerUnsavedSource(entry))
    const move = deletion(Result.success('a'))
    // Unlike `deleteAndMoveOn`, this asks about the entry first, so the edit has not run when the
    // call returns.
    const edited = editAndMoveOn(move)
    expect(move.edit).not.toHaveBeenCalled()
    cancelTransition()
    // Turning back gives `undefined` and no failure, which tells it apart from a refused edit.
    expect(await edited).toBeUndefined()
    expect(move.edit).not.toHaveBeenCalled()
  })
})
