import { create } from 'zustand'
import { commitOpenEditor } from './frame-commands.ts'

/** An editor's entry that is not in the project yet, and cannot get there while it is unfinished. */
export type UnsavedSource = {
  /** Unique within the window. */
  readonly sourceId: string
  /** Names the entry in the dialog, in the user's language. */
  readonly label: string
  /** Drops the entry. */
  readonly discard: () => void
}

/** A tab whose project has unsaved edits. */
export type UnsavedProject = { readonly tabId: string; readonly name: string }

/** What the dialog lists. */
export type SourceSummary =
  | ({ readonly kind: 'project' } & UnsavedProject)
  | { readonly kind: 'entry'; readonly sourceId: string; readonly label: string }

type Navigation = {
  /** "router" for the router's own navigations. */
  readonly origin: string
  readonly proceed: () => void
  readonly reset: () => void
}

/** What waits for the user's decision. */
export type PendingTransition = { readonly sources: readonly SourceSummary[] } & (
  | ({ readonly kind: 'navigation' } & Navigation)
  | { readonly kind: 'tabClose'; readonly tabId: string; readonly proceed: () => void }
  | { readonly kind: 'appClose'; readonly requestId: string }
)

type UnsavedChanges = {
  /** Waits for the dialog's answer; a further question waits for this one or is dropped. */
  readonly pendingTransition: PendingTransition | null
  /** In the order in which they were registered. */
  readonly registeredSources: readonly UnsavedSource[]
  /** While it is set the page lets its window go, although something is unsaved. */
  readonly appCloseUnloadPermit: symbol | null
}

export const useUnsavedChangesStore = create<UnsavedChanges>()(() => ({
  pendingTransition: null,
  registeredSources: [],
  appCloseUnloadPermit: null,
}))

const { getState, setState } = useUnsavedChangesStore

/** An editor registers its entry while that is not in the project. Gives back what ends the registration. */
export function registerUnsavedSource(source: UnsavedSource): () => void {
  setState(({ registeredSources }) => ({ registeredSources: [...registeredSources, source] }))
  return () =>
    setState(({ registeredSources }) => ({
      registeredSources: registeredSources.filter((registered) => registered !== source),
    }))
}

/** Only what an open editor cannot commit remains. */
export function flushDirtyRegisteredSources(): readonly UnsavedSource[] {
  commitOpenEditor()
  return getState().registeredSources
}

export const projectSummary = (project: UnsavedProject): SourceSummary => ({ kind: 'project', ...project })
export const toSummary = ({ sourceId, label }: UnsavedSource): SourceSummary => ({ kind: 'entry', sourceId, label })

/** Goes on at once unless an editor holds entries that would be lost. */
export function requestNavigation(origin: string, proceed: () => void, reset: () => void): void {
  const { pendingTransition: pending } = getState()
  if (pending?.kind === 'navigation' && pending.origin === 'router' && origin === 'router') {
    setState({ pendingTransition: { ...pending, proceed, reset } })
    return
  }
  if (pending !== null) {
    reset()
    return
  }
  const sources = flushDirtyRegisteredSources().map(toSummary)
  if (sources.length === 0) proceed()
  else setState({ pendingTransition: { kind: 'navigation', origin, proceed, reset, sources } })
}

/**
 * Closes a tab at once unless something in it is unsaved. Entries belong to the page that is shown, so that they only
 * count for the active tab. While another question is open nothing happens.
 */
export function requestTabClose(tab: {
  readonly tabId: string
  readonly isActive: boolean
  /** Asked after the open editor has committed. */
  readonly unsavedProject: () => UnsavedProject | null
  readonly close: () => void
}): void {
  if (getState().pendingTransition !== null) return
  const entries = flushDirtyRegisteredSources()
  const project = tab.unsavedProject()
  const sources: readonly SourceSummary[] = [
    ...(project === null ? [] : [projectSummary(project)]),
    ...(tab.isActive ? entries.map(toSummary) : []),
  ]
  if (sources.length === 0) tab.close()
  else setState({ pendingTransition: { kind: 'tabClose', tabId: tab.tabId, proceed: tab.close, sources } })
}
