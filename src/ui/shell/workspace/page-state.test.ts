import { expect, test } from 'vitest'
import { openTabs } from '#fixtures/open-tabs.ts'
import { pageStateOf } from './page-state.ts'

test('each tab keeps the states of its pages until it is closed', () => {
  openTabs({ duel: {}, ranking: {} })
  const zoom = (tabId: string) => pageStateOf(tabId, 'tree.zoom', 1)
  zoom('duel').setState({ value: 2 })
  expect([zoom('duel'), zoom('ranking')].map((state) => state.getState().value)).toEqual([2, 1])

  openTabs({ ranking: {} })
  openTabs({ duel: {}, ranking: {} })
  expect(zoom('duel').getState().value).toBe(1)
})
