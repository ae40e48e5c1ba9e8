/*
 * Decides whether the window may close at the host's request. A request first waits for running
 * saves, then what is still unsaved is gathered into one pending transition in the unsaved-changes
 * store; with nothing to list, the host is told "discard" at once. Otherwise the transition stays
 * in the store, and the answer goes out through `respondToAppClose`, which turns refusals and
 * failures into notices.
 */
import type { ChannelPayload } from '#core/contract/channels.ts'
import { ADAPTER_ERROR_CODES, type AdapterError, DisplayError } from '#core/values/errors/display-error.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { isIpcRejection } from '#core/values/errors/ipc-rejection.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import { useWorkspaceStore, type Workspace } from '#ui/shell/workspace/workspace-store.ts'
import { dirtyProjectTabSources } from './dirty-project-tabs.ts'
import {
  flushDirtyRegisteredSources,
  projectSummary,
  toSummary,
  useUnsavedChangesStore,
} from './unsaved-changes-store.ts'

/** "discard" closes the window with all that is unsaved in it. */
type AppCloseDecision = ChannelPayload<'respondToAppClose'>['decision']

const { getState, setState } = useUnsavedChangesStore

/** True when the close has to wait for the user. */
export function requestGuardedAppClose(requestId: string): boolean {
  const { pendingTransition: pending } = getState()
  // A repeated request takes over the open question: its sources stay as first gathered, and only
  // the id changes, so that the answer names the latest request.
  if (pending?.kind === 'appClose') {
    setState({ pendingTransition: { ...pending, requestId } })
    return true
  }
  // Only one transition can be pending, so a held navigation is given up before the close takes
  // its place.
  if (pending?.kind === 'navigation') pending.reset()
  const entries = flushDirtyRegisteredSources().map(toSummary)
  const projects = dirtyProjectTabSources().map(projectSummary)
  const sources = [...projects, ...entries]
  setState({ pendingTransition: sources.length === 0 ? null : { kind: 'appClose', requestId, sources } })
  return sources.length > 0
}

let newestRequest = ''

/** What is being saved needs no question. */
export async function answerCloseRequest(requestId: string): Promise<void> {
  // Of requests that wait together only the last goes on: if A and B both wait for a save, A then
  // finds B here and ends without an answer.
  newestRequest = requestId
  if (getState().pendingTransition?.kind !== 'appClose') await runningSavesSettled()
  if (newestRequest === requestId && !requestGuardedAppClose(requestId)) respondToAppClose(requestId, 'discard')
}

async function runningSavesSettled(): Promise<void> {
  const isSaving = ({ tabs }: Workspace) => [...tabs.values()].some(TabSnapshot.isBusy)
  // The subscription below hears only later changes, so without this check an idle workspace could
  // leave the promise open.
  if (!isSaving(useWorkspaceStore.getState())) return
  await new Promise<void>((resolve) => {
    const end = useWorkspaceStore.subscribe((workspace) => {
      if (isSaving(workspace)) return
      end()
      resolve()
    })
  })
}

export async function respondToAppClose(
  requestId: string,
  decision: AppCloseDecision,
): Promise<'accepted' | 'refused' | 'failed'> {
  // Each call has its own symbol, so that the `finally` below takes back only its own permit and
  // not that of a later call.
  const permit = Symbol('the window may go')
  if (decision === 'discard') setState({ appCloseUnloadPermit: permit })
  try {
    if (await requireHostBridge().respondToAppClose({ requestId, decision })) return 'accepted'
    // A request that has ended needs no withdrawal.
    if (decision !== 'cancel') showError(appCloseResponseError('The close request is no longer pending'))
    return 'refused'
  } catch (thrown) {
    showError(decision === 'cancel' ? appCloseCancelError(thrown) : appCloseResponseError(errorText(thrown), thrown))
    return 'failed'
  } finally {
    if (getState().appCloseUnloadPermit === permit) setState({ appCloseUnloadPermit: null })
  }
}

const appCloseResponseError = (message: string, thrown?: unknown): AdapterError =>
  DisplayError.adapter(
    ADAPTER_ERROR_CODES[thrown === undefined ? 'appCloseEnded' : 'appCloseUnanswered'],
    message,
    noteNumber(thrown),
  )

const appCloseCancelError = (thrown: unknown): AdapterError =>
  DisplayError.adapter(ADAPTER_ERROR_CODES.appCloseUncancelled, errorText(thrown), noteNumber(thrown))

/** Under which the host has noted what went wrong. */
const noteNumber = (thrown: unknown) => (isIpcRejection(thrown) ? { details: { requestId: thrown.requestId } } : {})
