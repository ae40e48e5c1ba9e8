import { create } from 'zustand'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { commitOpenEditor } from './frame-commands.ts'

/** What would be lost although it is no edit of a project: an editor's entry, or work that runs behind the pages. */
export type UnsavedSource = {
  /** Unique within the window. */
  readonly sourceId: string
  /** Names the entry in the dialog, in the user's language. */
  readonly label: string
  /** Drops the entry, or ends the work. */
  readonly discard: () => void
  /**
   * Puts a draft into the project. Gives the reasons when that is refused, and then leaves everything as it is. Entries
   * without it are unfinished, and hold back the draft that they belong to.
   */
  readonly apply?: () => readonly LateText[] | undefined
  /** The reasons for which `apply` would refuse now. */
  readonly refusal?: () => readonly LateText[] | undefined
  /** Leads to what keeps a draft from being applied, or to the entry itself. */
  readonly show?: () => void
  /** Of a draft: without this package it has no page. */
  readonly packageId?: PackageId
  /** Of work that goes on while other pages are shown; it ends when this tab or the window closes. */
  readonly tabId?: string
}

/** A tab whose project has unsaved edits. */
export type UnsavedProject = { readonly tabId: string; readonly name: string }

/** What the dialog lists. */
export type SourceSummary =
  | ({ readonly kind: 'project' } & UnsavedProject)
  | { readonly kind: 'draft' | 'entry' | 'work'; readonly sourceId: string; readonly label: string }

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
  return () => unregister(source)
}

const unregister = (source: UnsavedSource): void =>
  setState(({ registeredSources }) => ({
    registeredSources: registeredSources.filter((registered) => registered !== source),
  }))

/** Only what an open editor cannot commit remains. */
export function flushDirtyRegisteredSources(): readonly UnsavedSource[] {
  commitOpenEditor()
  return getState().registeredSources
}

/** What would be lost with the page that is shown. */
export const flushEntriesOfPage = (): readonly UnsavedSource[] =>
  flushDirtyRegisteredSources().filter(({ tabId }) => tabId === undefined)

/** Can be applied, and so be saved with the project. */
export const isDraft = ({ apply }: UnsavedSource): boolean => apply !== undefined

/** The packages to which the drafts of the shown page belong. */
export const packagesWithDrafts = (): readonly PackageId[] =>
  getState().registeredSources.flatMap(({ packageId }) => packageId ?? [])

/** Of the page that is shown: they hold back its draft. */
export const unfinishedEntries = (sources: readonly UnsavedSource[]): readonly UnsavedSource[] =>
  sources.filter((source) => source.tabId === undefined && !isDraft(source))

export const projectSummary = (project: UnsavedProject): SourceSummary => ({ kind: 'project', ...project })
export const toSummary = ({ sourceId, label, apply, tabId }: UnsavedSource): SourceSummary => ({
  kind: tabId !== undefined ? 'work' : apply !== undefined ? 'draft' : 'entry',
  sourceId,
  label,
})

/** An entry that stays out of the project, with the reasons; an unfinished one needs none. */
export type HeldEntry = Pick<UnsavedSource, 'label' | 'show'> & { readonly reasons: readonly LateText[] }

const nameOf =
  ({ label }: UnsavedSource): LateText =>
  () =>
    label

/** Puts drafts into the project, and gives the entries that cannot get there. */
export function applyEntries(entries: readonly UnsavedSource[]): readonly HeldEntry[] {
  const unfinished = entries.filter(({ apply }) => apply === undefined).map(nameOf)
  const held: HeldEntry[] = []
  for (const source of entries) {
    const reasons = source.apply === undefined ? [] : unfinished.length > 0 ? unfinished : source.apply()
    if (reasons === undefined) unregister(source)
    else held.push({ label: source.label, reasons, ...(source.show && { show: source.show }) })
  }
  return held
}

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
  const sources = flushEntriesOfPage().map(toSummary)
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
    ...entries.filter(({ tabId }) => (tabId === undefined ? tab.isActive : tabId === tab.tabId)).map(toSummary),
  ]
  if (sources.length === 0) tab.close()
  else setState({ pendingTransition: { kind: 'tabClose', tabId: tab.tabId, proceed: tab.close, sources } })
}
