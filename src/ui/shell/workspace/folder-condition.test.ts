import { expect, test } from 'vitest'
import { openTabs } from '#fixtures/open-tabs.ts'
import { updateTab, useWorkspaceStore } from './workspace-store.ts'

test('nobody goes on missing a package that was added after the project was opened', () => {
  openTabs({ duel: { game: {} } })
  const about = (packageId: string) =>
    ({ code: 'dependency_not_found', severity: 'error', message: 'missing', metadata: { packageId } }) as const
  const missing = (packageId: string) =>
    ({ packageId, code: 'dependency_not_found', severity: 'error', message: 'missing' }) as const
  const stray = { code: 'stray_entries', severity: 'warning', message: 'notes' } as const
  const problems = () => useWorkspaceStore.getState().tabs.get('duel')?.folder.loadProblems
  updateTab('duel', ({ folder }) => ({
    folder: { ...folder, loadProblems: [about('shop'), about('items'), stray] },
    dependencyLoadFailures: [missing('shop'), missing('items')],
  }))
  expect(problems()).toHaveLength(3)
  updateTab('duel', () => ({ dependencyLoadFailures: [missing('items')] }))
  expect(problems()).toEqual([about('items'), stray])
})
