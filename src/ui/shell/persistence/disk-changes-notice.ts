import { create } from 'zustand'
import { ProjectEditJournal } from '#core/editing/journal/project-edit-journal.ts'
import { commitOpenEditor, runFrameCommand } from '#ui/shell/navigation/frame-commands.ts'
import { type ProjectCondition, type ProjectNotice, projectNotice } from '#ui/shell/navigation/project-line.tsx'
import type { ClosableNotice } from '#ui/shell/workspace/folder-condition.ts'
import type { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import { readOperationTabState, updateTab, useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { reloadProject } from './reload-project.ts'
import { tellOfReload } from './watch-projects.tsx'

/** What the project's line opens: a choice between two versions, or a list. */
export type NoticeDialog = {
  readonly tabId: string
  readonly kind: 'versionChoice' | 'hiddenChanges' | 'loadProblems'
}

export const useNoticeDialog = create<{ readonly dialog: NoticeDialog | null }>()(() => ({ dialog: null }))

const openDialog = (tabId: string, kind: NoticeDialog['kind']): void =>
  useNoticeDialog.setState({ dialog: { tabId, kind } })

export const closeNoticeDialog = (): void => useNoticeDialog.setState({ dialog: null })

/** What the project's line says of the active project, and what its buttons do. */
export function useProjectNotice(): {
  readonly notice: ProjectNotice | null
  readonly onNoticeAction: () => void
  readonly onNoticeClose: () => void
} {
  const tabId = useWorkspaceStore(({ activeTabId }) => activeTabId)
  const tab = useWorkspaceStore(({ tabs }) => (tabId === null ? undefined : tabs.get(tabId)))
  const notice = tab === undefined ? null : projectNotice(projectConditionOf(tab))
  return {
    notice,
    onNoticeAction: () => void (tabId !== null && notice !== null && actOn(tabId, notice.kind)),
    onNoticeClose: () => void (tabId !== null && notice !== null && closeNotice(tabId, notice.kind)),
  }
}

export function projectConditionOf({ folder, hasUnsavedLockEntries }: TabSnapshot): ProjectCondition {
  const isOpen = (notice: ClosableNotice) => !folder.closedNotices.includes(notice)
  return {
    unreadableFile: folder.failedRead?.file ?? null,
    isChangedOnDisk: folder.foreignChanges !== 'none',
    hiddenChanges: folder.hiddenChanges.length,
    loadProblems: isOpen('loadProblems') ? folder.loadProblems.length : 0,
    hasUnrecordedVersions: hasUnsavedLockEntries && isOpen('unrecordedVersions'),
  }
}

function actOn(tabId: string, kind: ProjectNotice['kind']): void {
  switch (kind) {
    case 'unreadable':
    case 'changedOnDisk':
      takeInChanges(tabId)
      return
    case 'hiddenChanges':
    case 'loadProblems':
      openDialog(tabId, kind)
      return
    case 'unrecordedVersions':
      runFrameCommand('saveProject')
  }
}

/** The folder's state with the user's edits on top; where that cannot be had, the user chooses one of the two. */
export async function takeInChanges(tabId: string): Promise<void> {
  commitOpenEditor()
  const tab = readOperationTabState(tabId)
  if (tab === null) return
  const canReplay = ProjectEditJournal.canReplay(tab.editJournal)
  const outcome = canReplay ? await reloadProject(tabId, { isAskedFor: true }) : 'undecided'
  if (outcome === 'undecided') openDialog(tabId, 'versionChoice')
  else tellOfReload(tabId, outcome)
}

function closeNotice(tabId: string, kind: ProjectNotice['kind']): void {
  if (kind !== 'loadProblems' && kind !== 'unrecordedVersions') return
  updateTab(tabId, ({ folder }) => ({ folder: { ...folder, closedNotices: [...folder.closedNotices, kind] } }))
}
