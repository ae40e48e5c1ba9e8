import type { DisplayError } from '#core/values/errors/display-error.ts'
import { respondToAppClose } from './app-close.ts'
import { dirtyProjectTabSources } from './dirty-project-tabs.ts'
import {
  applyEntries,
  flushEntriesOfPage,
  type HeldEntry,
  isDraft,
  type PendingTransition,
  projectSummary,
  type UnsavedProject,
  type UnsavedSource,
  useUnsavedChangesStore,
} from './unsaved-changes-store.ts'

/** Resolves with null when the project is on disk. */
export type SaveProject = (tabId: string) => Promise<DisplayError | null>

/** Why the question stays. */
export type Refusal =
  | { readonly kind: 'save'; readonly project: UnsavedProject; readonly error: DisplayError }
  | ({ readonly kind: 'apply' } & HeldEntry)

const { getState, setState } = useUnsavedChangesStore

/** Why drafts of the question cannot be applied, so that nobody has to try it first. */
export const refusedDrafts = (asked: PendingTransition): readonly Refusal[] =>
  listedIn(asked, getState().registeredSources).flatMap(({ label, refusal }) => {
    const reasons = refusal?.()
    return reasons === undefined ? [] : [{ kind: 'apply', label, reasons }]
  })

/** Takes the question away and leaves everything as it is. Whoever stays goes on with what is unfinished. */
export function cancelTransition(): void {
  const pending = settle()
  const entries = pending === null ? [] : listedIn(pending, getState().registeredSources)
  entries.find((entry) => !isDraft(entry) && entry.show)?.show?.()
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

/**
 * Applies the drafts that the question lists, saves the projects unless only a page is left, then goes on. While
 * something is refused the question stays, and nothing closes.
 */
export async function saveAndGoOn(saveProject: SaveProject): Promise<readonly Refusal[]> {
  const asked = getState().pendingTransition
  if (asked === null) return []
  const held = applyEntries(listedIn(asked, flushEntriesOfPage()))
  if (held.length > 0) return held.map((entry) => ({ kind: 'apply', ...entry }))
  const refusals: Refusal[] = []
  for (const project of unsavedProjectsOf(asked)) {
    const error = await saveProject(project.tabId)
    if (error !== null) refusals.push({ kind: 'save', project, error })
  }
  const { pendingTransition: pending } = getState()
  // The window may want to close while a tab is being saved: that is a question about other projects.
  if (pending === null || pending.sources !== asked.sources) return refusals
  const unsaved = unsavedProjectsOf(pending)
  const work = pending.sources.filter(({ kind }) => kind === 'work')
  if (unsaved.length === 0) goOn()
  else setState({ pendingTransition: { ...pending, sources: [...unsaved.map(projectSummary), ...work] } })
  return refusals
}

/** An applied draft makes the project of a closing tab one of them. */
function unsavedProjectsOf(pending: PendingTransition): readonly UnsavedProject[] {
  const listed = listedIdsOf(pending)
  const closing = pending.kind === 'tabClose' ? pending.tabId : null
  return dirtyProjectTabSources().filter(
    ({ tabId }) => pending.kind === 'appClose' || tabId === closing || listed.has(tabId),
  )
}

function listedIn(asked: PendingTransition, entries: readonly UnsavedSource[]): readonly UnsavedSource[] {
  const listed = listedIdsOf(asked)
  return entries.filter(({ sourceId }) => listed.has(sourceId))
}

const listedIdsOf = ({ sources }: PendingTransition): ReadonlySet<string> =>
  new Set(sources.map((source) => (source.kind === 'project' ? source.tabId : source.sourceId)))

function settle(): PendingTransition | null {
  const { pendingTransition } = getState()
  setState({ pendingTransition: null })
  return pendingTransition
}

/** The editors unregister them only with the next drawing, and nobody should be asked about them again. */
function discardEntries(pending: PendingTransition): void {
  const listed = listedIdsOf(pending)
  const { registeredSources } = getState()
  setState({ registeredSources: registeredSources.filter(({ sourceId }) => !listed.has(sourceId)) })
  for (const { sourceId, discard } of registeredSources) if (listed.has(sourceId)) discard()
}
