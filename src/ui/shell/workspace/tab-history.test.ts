import { createMemoryRouter } from 'react-router'
import { expect, test } from 'vitest'
import { openTabs } from '#fixtures/open-tabs.ts'
import { routeArrived } from './last-route.ts'
import { leadsToOtherTab, noteTabsInHistory } from './tab-history.ts'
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
  useWorkspaceStore.setState({ activeTabId: 'ranking' })
  await router.navigate('/packages/points', { replace: true })
  await router.navigate('/packages/places')
  expect([await back(), await back()]).toEqual(['/packages/points', '/packages/points'])
  router.getBlocker('tabs', leadsToOtherTab).reset?.()

  useWorkspaceStore.setState({ activeTabId: 'duel' })
  await router.navigate('/packages/shield', { replace: true })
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
  router.navigate('/packages')
  await router.navigate('/master-data')
  routeArrived(router.state.location.pathname)
  expect(useWorkspaceStore.getState().routeTransition).toEqual({ kind: 'settled' })
})
