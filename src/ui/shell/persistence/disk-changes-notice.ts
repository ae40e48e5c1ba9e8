import { useState } from 'react'
import { create } from 'zustand'
import type { ErrorWording } from '#core/messages/error-wording.ts'
import type { Translate } from '#core/messages/translator.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { useTranslate } from '#ui/shell/i18n/use-translate.ts'
import { commitOpenEditor, runFrameCommand } from '#ui/shell/navigation/frame-commands.ts'
import {
  type ProjectCondition,
  type ProjectLineProps,
  type ProjectNotice,
  projectNotice,
} from '#ui/shell/navigation/project-line.tsx'
import type { ClosableNotice, FailedRead } from '#ui/shell/workspace/folder-condition.ts'
import type { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import { updateTab, useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { damagedFiles } from './damaged-files.ts'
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
export function useProjectLine(): ProjectLineProps | null {
  const t = useTranslate()
  const wording = useErrorWording()
  const tabId = useWorkspaceStore(({ activeTabId }) => activeTabId)
  const tab = useWorkspaceStore(({ tabs }) => (tabId === null ? undefined : tabs.get(tabId)))
  const [workingTabId, setWorkingTabId] = useState<string | null>(null)
  const notice = tab === undefined ? null : projectNotice(projectConditionOf(tab))
  if (tabId === null || tab === undefined || notice === null) return null
  const { failedRead } = tab.folder
  return {
    notice,
    ...(failedRead && { problem: problemIn(failedRead, t, wording) }),
    isAtWork: workingTabId === tabId,
    async onAction() {
      setWorkingTabId(tabId)
      try {
        await actOn(tabId, notice.kind)
      } finally {
        setWorkingTabId(null)
      }
    },
    onClose: () => closeNotice(tabId, notice.kind),
  }
}

/** Without the name of the file, which the line says before. */
function problemIn({ error }: FailedRead, t: Translate, wording: ErrorWording): string {
  const [damaged] = damagedFiles(error, t, wording)
  return damaged === undefined ? wording.errorLine(error) : damaged.problems.join(' ')
}

export function projectConditionOf({ folder, hasUnsavedLockEntries }: TabSnapshot): ProjectCondition {
  const isOpen = (notice: ClosableNotice) => !folder.closedNotices.includes(notice)
  return {
    failedRead: folder.failedRead,
    isChangedOnDisk: folder.foreignChanges !== 'none',
    hiddenChanges: folder.hiddenChanges.length,
    loadProblems: isOpen('loadProblems') ? folder.loadProblems.length : 0,
    hasUnrecordedVersions: hasUnsavedLockEntries && isOpen('unrecordedVersions'),
  }
}

/** Damaged files are found so quickly that nobody would see that they were read once more. */
const READING_SHOWN_MS = 600

async function actOn(tabId: string, kind: ProjectNotice['kind']): Promise<void> {
  switch (kind) {
    case 'unreadable':
      await Promise.all([takeInChanges(tabId), new Promise((resolve) => setTimeout(resolve, READING_SHOWN_MS))])
      return
    case 'changedOnDisk':
      await takeInChanges(tabId)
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
  const outcome = await reloadProject(tabId, { isAskedFor: true })
  if (outcome !== 'undecided') return tellOfReload(tabId, outcome)
  // The question does not name the project. Who has left it finds the line as it was.
  if (useWorkspaceStore.getState().activeTabId === tabId) openDialog(tabId, 'versionChoice')
}

function closeNotice(tabId: string, kind: ProjectNotice['kind']): void {
  if (kind !== 'loadProblems' && kind !== 'unrecordedVersions') return
  updateTab(tabId, ({ folder }) => ({ folder: { ...folder, closedNotices: [...folder.closedNotices, kind] } }))
}
