import { beforeEach, expect, test, vi } from 'vitest'
import { openTabs } from '#fixtures/open-tabs.ts'
import { routeArrived, sanitizeSnapshotLastRoute } from './last-route.ts'
import { handleCloseTab, handleSwitchTab, handleSwitchToHome } from './tab-moves.ts'
import { updateTab, useWorkspaceStore } from './workspace-store.ts'

vi.stubGlobal('document', { activeElement: null })

const navigate = vi.fn()
const workspace = () => useWorkspaceStore.getState()
const lastRoutes = { a: '/packages/a', b: '/packages/b?view=list', c: '/packages' }

const openThree = (activeTabId: string) => {
  openTabs({ a: { a: {} }, b: { b: {} }, c: {} }, activeTabId)
  for (const [tabId, lastRoute] of Object.entries(lastRoutes)) updateTab(tabId, () => ({ lastRoute }))
}

beforeEach(() => void navigate.mockClear())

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
  expect(navigate.mock.calls).toEqual([[target, { replace: true }]])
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
  expect(navigate.mock.calls).toEqual([['/', { replace: true }]])
})

test('home leaves the tabs open, and coming back ends where the tab was left', () => {
  openThree('b')
  handleSwitchToHome(navigate)
  expect(workspace()).toMatchObject({ activeTabId: null, tabOrder: ['a', 'b', 'c'] })
  routeArrived('/')
  handleSwitchTab('b', navigate)
  routeArrived('/')
  expect(workspace().routeTransition).toEqual({ kind: 'pending', target: lastRoutes.b })
  routeArrived(lastRoutes.b)
  expect(workspace()).toMatchObject({ activeTabId: 'b', routeTransition: { kind: 'settled' } })
})

test('going home from home only navigates', () => {
  openTabs({})
  const before = workspace()
  handleSwitchToHome(navigate)
  expect(workspace()).toBe(before)
  expect(navigate.mock.calls).toEqual([['/', { replace: true }]])
})

test('a tab remembers its pages, and none is active once the router is home', () => {
  openThree('a')
  routeArrived('/packages/a/types')
  routeArrived('/')
  expect(workspace().activeTabId).toBeNull()
  expect(workspace().tabs.get('a')?.lastRoute).toBe('/packages/a/types')
})

test.each([
  ['/packages/gone?view=list#types', ['first', 'second'], '/packages/first'],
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
