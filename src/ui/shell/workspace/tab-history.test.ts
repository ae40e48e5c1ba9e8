/*
 * Runs a memory router whose `navigate` has been replaced by `noteTabsInHistory`, and checks where
 * navigations end. The active tab and the route transition come from the workspace store, which
 * the tests set directly to play a switch of tabs or a page still loading. The wrapper writes the
 * active tab into the state of each new entry, and `leadsToOtherTab` later compares that note with
 * the active tab when the user goes back.
 */
import { createMemoryRouter, createPath, type To } from 'react-router'
import { toast } from 'sonner'
import { expect, test, vi } from 'vitest'
import { openTabs } from '#fixtures/open-tabs.ts'
import { routeArrived } from './last-route.ts'
import { ACROSS_MODES, leadsToOtherTab, noteTabsInHistory } from './tab-history.ts'
import { useWorkspaceStore } from './workspace-store.ts'

test('"Back" stays in the project that is shown', async () => {
  openTabs({ duel: {}, ranking: {} })
  const router = noteTabsInHistory(createMemoryRouter([{ path: '*' }])).initialize()
  router.getBlocker('tabs', leadsToOtherTab)
  const back = async () => {
    await router.navigate(-1)
    return router.state.location.pathname
  }
  await router.navigate('/packages/sword', { replace: true })
  await router.navigate('/packages/shield', { state: { opened: 'row' } })
  expect(router.state.location.state).toEqual({ opened: 'row', tabId: 'duel' })
  // The next navigation replaces the shield entry, so the history reads sword for duel, then
  // points and places for ranking. The first "Back" reaches points; the second would reach an
  // entry of duel and is blocked.
  useWorkspaceStore.setState({ activeTabId: 'ranking' })
  await router.navigate('/packages/points', { replace: true })
  await router.navigate('/packages/places')
  expect([await back(), await back()]).toEqual(['/packages/points', '/packages/points'])
  router.getBlocker('tabs', leadsToOtherTab).reset?.()

  useWorkspaceStore.setState({ activeTabId: 'duel' })
  await router.navigate('/packages/shield', { replace: true })
  // Sword belongs to the active tab now, yet "Back" is blocked as long as a transition is pending.
  useWorkspaceStore.setState({ routeTransition: { kind: 'pending', target: '/packages/shield' } })
  expect(await back()).toBe('/packages/shield')
  router.getBlocker('tabs', leadsToOtherTab).reset?.()
  useWorkspaceStore.setState({ routeTransition: { kind: 'settled' } })
  expect(await back()).toBe('/packages/sword')
})

test('who chooses a page while the one of a tab is still loaded ends up there', async () => {
  openTabs({ duel: {} })
  const router = noteTabsInHistory(createMemoryRouter([{ path: '*' }])).initialize()
  useWorkspaceStore.setState({ routeTransition: { kind: 'pending', target: '/packages' } })
  // Not awaited, so that the second navigation overtakes it. That one must also change the pending
  // target, or the arrival at the other page would not settle the transition.
  router.navigate('/packages')
  await router.navigate('/master-data')
  routeArrived(router.state.location.pathname)
  expect(useWorkspaceStore.getState().routeTransition).toEqual({ kind: 'settled' })
})

test('links of a simple page lead to simple pages, wherever they come from', async () => {
  vi.stubGlobal('requestAnimationFrame', () => 0)
  openTabs({ duel: {}, ranking: {} })
  const router = noteTabsInHistory(createMemoryRouter([{ path: '*' }])).initialize()
  const follow = async (to: To, options?: object) => {
    await router.navigate(to, options)
    return createPath(router.state.location)
  }
  const toSimple = { state: ACROSS_MODES }
  expect(await follow('/packages/game')).toBe('/packages/game')
  expect(await follow('/simple/tables', toSimple)).toBe('/simple/tables')
  expect(await follow('/master-data/game/dt_Item?row=a&property=p')).toBe(
    '/simple/tables/game/dt_Item?row=a&property=p',
  )
  // Without a pathname the target belongs to the shown page and is not translated. `createPath`
  // alone would not reveal this, as it puts "/" where the pathname is missing.
  expect(await follow({ search: '?property=q' })).toContain('?property=q')
  expect(await follow({ pathname: '/deploy/game' }, { replace: true })).toBe('/simple/publish')

  // What only programmers can mend leaves the page as it is, also after an edit that meant to lead on.
  useWorkspaceStore.setState({ routeTransition: { kind: 'pending', target: '/packages/game/master/md_1' } })
  expect(await follow('/packages/game/master/md_1')).toBe('/simple/publish')
  expect(useWorkspaceStore.getState().routeTransition).toEqual({ kind: 'settled' })
  const notice = toast.getHistory().at(-1)
  expect(notice).toMatchObject({ testId: 'needs-programmer' })

  // The shown entry still carries the tab id of duel, so this counts as a switch of tabs and not
  // as a link, and the path stays untranslated.
  useWorkspaceStore.setState({ activeTabId: 'ranking' })
  expect(await follow('/master-data', { replace: true })).toBe('/master-data')
})
