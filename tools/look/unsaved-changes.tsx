/*
 * Brings about situations in which unsaved work is to be left, and renders the
 * UnsavedChangesDialog that answers them. All buttons but the draft one write a pendingTransition
 * straight into the unsaved-changes store; the draft button registers a source and requests
 * navigation. The dialog is given saveProject, the transitions carry callbacks, and the outcome
 * element shows which callback ran last. Tabs are filled in again before each tab close, since a
 * successful saveProject removes its tab.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { judgedSaveReasonError } from '#core/messages/errors/save-reason.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { Button } from '#ui/kit/button.tsx'
import { ErrorWordingProvider } from '#ui/kit/status/error-wording-context.tsx'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { UnsavedChangesDialog } from '#ui/shell/navigation/unsaved-changes-dialog.tsx'
import {
  registerUnsavedSource,
  requestNavigation,
  type SourceSummary,
  useUnsavedChangesStore,
} from '#ui/shell/navigation/unsaved-changes-store.ts'
import { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'

/**
 * The names double as tab ids, and saveProject chooses its ending by them, so renaming one means
 * changing its comparisons and the buttons too.
 */
const PROJECTS = ['quest-of-dawn', 'ranking', 'weekly-quest-rewards-for-returning-players']
const asSource = (name: string): SourceSummary => ({ kind: 'project', tabId: name, name })

/**
 * Restores all three tabs, including one that an earlier save removed. dirtyVersion stands after
 * the spread and so overrides the snapshot's own value.
 */
function openTabs(): void {
  const tabs = PROJECTS.map((projectName) => ({
    ...TabSnapshot.opened({ projectId: projectName, projectPath: '', projectName, _project: null }),
    dirtyVersion: 1,
  }))
  useWorkspaceStore.setState({ tabs: new Map(tabs.map((tab) => [tab.projectId, tab])), tabOrder: PROJECTS })
}

/** Saving succeeds for the first project, lasts for ever for the second and is refused for the third. */
export function UnsavedChanges() {
  const { t } = useTranslation('look')
  const [outcome, setOutcome] = useState('')
  const entry: SourceSummary = { kind: 'entry', sourceId: 'entry', label: t('name') }
  const proceed = () => setOutcome('gone')
  // Tabs go in before the transition, so the projects named in sources are in the store when it is
  // set. Button 3 passes the first and third projects and leaves out ranking, whose save would
  // never settle.
  const closeTab = (...sources: readonly SourceSummary[]) => {
    openTabs()
    useUnsavedChangesStore.setState({ pendingTransition: { kind: 'tabClose', tabId: 'tab', proceed, sources } })
  }
  // The source is registered first, so that it exists when navigation is requested. Its apply
  // returns a list holding one message, and its discard has nothing to undo.
  const leaveDraft = () => {
    registerUnsavedSource({ sourceId: 'draft', label: 'Item.id', discard() {}, apply: () => [() => t('detail')] })
    requestNavigation('tabs', proceed, () => setOutcome('stayed'))
  }
  const navigate = () =>
    useUnsavedChangesStore.setState({
      pendingTransition: {
        kind: 'navigation',
        origin: 'router',
        proceed,
        // Only the two navigation cases can report stayed; a tab close transition carries proceed
        // but no such callback.
        reset: () => setOutcome('stayed'),
        sources: [entry],
      },
    })
  return (
    <div className="flex gap-2 p-4">
      <Button testId="close-one" onClick={() => closeTab(asSource('quest-of-dawn'))}>
        1
      </Button>
      <Button testId="close-slow" onClick={() => closeTab(asSource('ranking'))}>
        2
      </Button>
      <Button
        testId="close-all"
        onClick={() => closeTab(...PROJECTS.filter((name) => name !== 'ranking').map(asSource))}
      >
        3
      </Button>
      <Button testId="close-entries" onClick={() => closeTab(asSource('quest-of-dawn'), entry)}>
        4
      </Button>
      <Button testId="navigate" onClick={navigate}>
        5
      </Button>
      <Button testId="leave-draft" onClick={leaveDraft}>
        6
      </Button>
      <Button testId="close-work" onClick={() => closeTab({ kind: 'work', sourceId: 'work', label: t('generating') })}>
        7
      </Button>
      <output data-testid="outcome">{outcome}</output>
      <ErrorWordingProvider words={useErrorWording()}>
        <UnsavedChangesDialog saveProject={saveProject} takeInChanges={() => setOutcome('taken in')} />
      </ErrorWordingProvider>
    </div>
  )
}

/**
 * Resolves to null for a finished save and to a DisplayError for a refused one.
 */
async function saveProject(tabId: string): Promise<DisplayError | null> {
  // The executor never calls resolve, so whoever awaits this save goes on waiting.
  if (tabId === 'ranking') return new Promise(() => {})
  if (tabId !== 'quest-of-dawn') {
    return judgedSaveReasonError({
      code: 'writeFailed',
      params: { file: `/home/aya/games/${tabId}/project.json`, cause: 'ENOSPC: no space left on device' },
      failureKind: 'diskFull',
      judgment: 'file',
    })
  }
  const { tabs } = useWorkspaceStore.getState()
  // Builds a new Map instead of deleting from the old one, so a subscriber that compares
  // references notices the change.
  useWorkspaceStore.setState({ tabs: new Map([...tabs].filter(([id]) => id !== tabId)) })
  return null
}
