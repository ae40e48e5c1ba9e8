/*
 * Checks, on the real workspace store, whether the active project has what a path names; the
 * fixture opens one project, 'duel', with the single package 'game'.
 */
import { beforeEach, expect, test } from 'vitest'
import { openTabs } from '#fixtures/open-tabs.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { selectActiveTabRouteCheck } from './use-workspace-guard.ts'

beforeEach(() => void openTabs({ duel: { game: {} } }))

// The last address ends in an incomplete percent escape, which decodeURIComponent would throw on;
// it has to count as a missing package instead.
test.each([
  ['a page of the whole project', '/packages', 'fits'],
  ['a package of the project', '/packages/game/types', 'fits'],
  ['a package that is gone', '/packages/guilds/types', 'packageMissing'],
  ['an address that is damaged', '/packages/%E0%A4%A', 'packageMissing'],
])('%s', (_, path, expected) => {
  expect(selectActiveTabRouteCheck(useWorkspaceStore.getState(), path)).toBe(expected)
})

test('without an open project no page of one can be shown', () => {
  useWorkspaceStore.setState({ activeTabId: null })
  expect(selectActiveTabRouteCheck(useWorkspaceStore.getState(), '/packages')).toBe('noOpenProject')
})
