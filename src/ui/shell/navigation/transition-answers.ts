import type { DisplayError } from '#core/values/errors/display-error.ts'
import { respondToAppClose } from './app-close.ts'
import { dirtyProjectTabSources } from './dirty-project-tabs.ts'
import {
  type PendingTransition,
  projectSummary,
  type UnsavedProject,
  useUnsavedChangesStore,
} from './unsaved-changes-store.ts'

/** Resolves with null when the project is on disk. */
export type SaveProject = (tabId: string) => Promise<DisplayError | null>

export type SaveRefusal = { readonly project: UnsavedProject; readonly error: DisplayError }

const { getState, setState } = useUnsavedChangesStore

/** Takes the question away and leaves everything as it is. */
export function cancelTransition(): void {
  const pending = settle()
  if (pending?.kind === 'navigation') pending.reset()
  if (pending?.kind === 'appClose') respondToAppClose(pending.requestId, 'cancel')
}

/** Goes on; what the question lists is lost, unless it has been saved meanwhile. */
export function goOn(): void {
  const pending = settle()
  if (pending === null) return
  if (pending.kind === 'appClose') {
    respondToAppClose(pending.requestId, 'discard')
    return
  }
  discardEntries(pending)
  pending.proceed()
}

/** Saves all listed projects, then goes on. While one of them is unsaved the question stays, and nothing closes. */
export async function saveAndGoOn(saveProject: SaveProject): Promise<readonly SaveRefusal[]> {
  const sources = getState().pendingTransition?.sources ?? []
  const refusals: SaveRefusal[] = []
  for (const source of sources) {
    if (source.kind !== 'project') continue
    const error = await saveProject(source.tabId)
    if (error !== null) refusals.push({ project: source, error })
  }
  const { pendingTransition: pending } = getState()
  // The window may want to close while a tab is being saved: that is a question about other projects.
  if (pending === null || pending.sources !== sources) return refusals
  const listed = new Set(sources.map((source) => (source.kind === 'project' ? source.tabId : null)))
  const unsaved = dirtyProjectTabSources().filter(({ tabId }) => pending.kind === 'appClose' || listed.has(tabId))
  if (unsaved.length === 0) goOn()
  else setState({ pendingTransition: { ...pending, sources: unsaved.map(projectSummary) } })
  return refusals
}

function settle(): PendingTransition | null {
  const { pendingTransition } = getState()
  setState({ pendingTransition: null })
  return pendingTransition
}

/** The editors unregister them only with the next drawing, and nobody should be asked about them again. */
function discardEntries({ sources }: PendingTransition): void {
  const listed = new Set(sources.map((source) => (source.kind === 'entry' ? source.sourceId : null)))
  const { registeredSources } = getState()
  setState({ registeredSources: registeredSources.filter(({ sourceId }) => !listed.has(sourceId)) })
  for (const { sourceId, discard } of registeredSources) if (listed.has(sourceId)) discard()
}
