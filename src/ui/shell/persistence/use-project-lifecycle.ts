import { useMemo } from 'react'
import { useNavigate } from 'react-router'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { dismissToast, showLastingError, showSuccess, showWarning } from '#ui/kit/notices/toasts.tsx'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { focusPage } from '#ui/shell/navigation/focus-page.ts'
import { commitOpenEditor } from '#ui/shell/navigation/frame-commands.ts'
import { applyEntries, flushEntriesOfPage, type HeldEntry } from '#ui/shell/navigation/unsaved-changes-store.ts'
import { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import { readOperationTabState, useWorkspaceStore, type Workspace } from '#ui/shell/workspace/workspace-store.ts'
import { type ChosenFolder, createProjectFolder, FIRST_PACKAGE_ID, type NewProject } from './create-project.ts'
import { hidesChanges, mayWriteOverHiddenChanges, takeInChanges } from './disk-changes-notice.ts'
import { type OpeningOutcome, openProjectFolder, openSelection, type ProjectSelection } from './open-project.ts'
import { isChangedOnDisk, type SaveNotices, saveOperationTab } from './save-operation-tab.ts'

export type CreationOutcome =
  | Exclude<OpeningOutcome, { readonly kind: 'failed' }>
  /** `folder` goes into the next try. */
  | { readonly kind: 'refused'; readonly error: DisplayError; readonly folder?: ChosenFolder | undefined }

export type ProjectLifecycle = {
  createProject(input: NewProject): Promise<CreationOutcome>
  /** Saves the active project and tells the user how it went. */
  saveToFilesystem(): Promise<void>
  loadProjectFromSelection(selection: ProjectSelection, targetRoute?: string): Promise<OpeningOutcome>
}

export function useProjectLifecycle(): ProjectLifecycle {
  const navigate = useNavigate()
  return useMemo(
    () => ({
      async createProject(input) {
        const created = await createProjectFolder(input)
        if (created === null) return { kind: 'nothingChosen' }
        if (created.kind === 'failure') return { kind: 'refused', ...created.error }
        // Only what was loaded counts among the recent projects.
        const opened = goOnInPage(
          await openProjectFolder(created.value, { navigate, targetRoute: AppRoutes.packageUrl(FIRST_PACKAGE_ID) }),
        )
        if (opened.kind !== 'failed') return opened
        return { kind: 'refused', error: opened.error, folder: { kind: 'created', directory: created.value } }
      },
      async saveToFilesystem() {
        await saveActiveTab()
      },
      loadProjectFromSelection: async (selection, targetRoute) =>
        goOnInPage(await openSelection(selection, { navigate, targetRoute })),
    }),
    [navigate],
  )
}

function goOnInPage(outcome: OpeningOutcome): OpeningOutcome {
  if (outcome.kind === 'opened' && outcome.tabId === useWorkspaceStore.getState().activeTabId) focusPage()
  return outcome
}

type SaveOptions = {
  /** For a save that the user has not asked for. */
  readonly showSaved?: SaveNotices['showSuccess']
}

/** True when all is on disk that the user has entered; else it is told why not. */
export async function saveActiveTab(options: SaveOptions = {}): Promise<boolean> {
  commitOpenEditor()
  const { activeTabId: tabId } = useWorkspaceStore.getState()
  if (tabId === null) return false
  const held = applyEntries(flushEntriesOfPage())
  const error = await saveTab(tabId, options)
  if (error !== null) {
    showSaveFailure(tabId, error)
    return false
  }
  const tab = readOperationTabState(tabId)
  if (tab === null || TabSnapshot.needsSave(tab)) return false
  const show = held.find((entry) => entry.show !== undefined)?.show
  const action = show && { label: (t: Translate) => t('common:save.showReasons'), onClick: show }
  if (held.length > 0) showWarning(textOfHeldEntries(held), action && { action })
  return held.length === 0
}

/** The rest is on disk; these stay on their page. */
const textOfHeldEntries =
  (held: readonly HeldEntry[]): LateText =>
  (t, words) => {
    const drafts = held.filter(({ reasons }) => reasons.length > 0)
    const unfinished = held.filter((entry) => !drafts.includes(entry)).map(({ label }) => label)
    const lines = drafts.map(({ label, reasons }) => {
      const { size: count } = new Set(reasons.map((reason) => reason(t, words)))
      return t('common:save.without', { name: label, count })
    })
    if (unfinished.length > 0) lines.push(t('common:save.withoutUnfinished', { names: NameList.format(t, unfinished) }))
    return lines.join('\n')
  }

/** Gives the error to who shows it; null when the project is on disk, or the user would rather not save now. */
export async function saveTab(
  tabId: string,
  { showSaved = showSuccess }: SaveOptions = {},
): Promise<DisplayError | null> {
  let refusal: DisplayError | null = null
  const showError = (error: DisplayError) => {
    refusal = error
  }
  do {
    if (!(await mayWriteOverHiddenChanges(tabId))) return null
    if (await saveOperationTab(tabId, { showError, showWarning, showSuccess: showSaved }))
      dismissToast(saveToast(tabId))
  } while (refusal === null && hidesChanges(tabId))
  return refusal
}

/**
 * Stands there until the next save succeeds. That others have changed the folder is over once they have taken it back;
 * of all other reasons nothing but a save tells.
 */
function showSaveFailure(tabId: string, error: DisplayError): void {
  const isAboutOthers = isChangedOnDisk(error)
  const obstacleOf = ({ tabs }: Workspace) => {
    const folder = tabs.get(tabId)?.folder
    return folder && (folder.failedRead?.file ?? folder.foreignChanges !== 'none')
  }
  const obstacle = obstacleOf(useWorkspaceStore.getState())
  const canTakeIn = obstacle === true && isAboutOthers
  const takeIn = {
    label: (t: Translate) => t('common:projectLine.action.changedOnDisk'),
    onClick: () => void takeInChanges(tabId),
  }
  showLastingError(saveToast(tabId), error, canTakeIn ? takeIn : undefined)
  const end = useWorkspaceStore.subscribe((workspace) => {
    const present = obstacleOf(workspace)
    if (present === obstacle || (present !== undefined && (obstacle === false || !isAboutOthers))) return
    end()
    dismissToast(saveToast(tabId))
  })
}

const saveToast = (tabId: string): string => `save-${tabId}`
