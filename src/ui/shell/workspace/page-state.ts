import { type RefCallback, useCallback } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { useWorkspaceStore } from './workspace-store.ts'

type PageState<Value> = StoreApi<{ readonly value: Value }>

type SetPageState<Value> = (next: Value | ((present: Value) => Value)) => void

/** By tab; those of the start page stand under null. */
const statesOfTabs = new Map<string | null, Map<string, PageState<unknown>>>()

useWorkspaceStore.subscribe(({ tabs }, { tabs: before }) => {
  if (tabs === before) return
  for (const tabId of statesOfTabs.keys()) if (tabId !== null && !tabs.has(tabId)) statesOfTabs.delete(tabId)
})

/** Begins with `initial` when nothing was kept yet. */
export function pageStateOf<Value>(tabId: string | null, key: string, initial: Value): PageState<Value> {
  const states = entryOf(statesOfTabs, tabId, () => new Map())
  // One key stands for values of one type.
  return entryOf(states, key, () => createStore(() => ({ value: initial }))) as PageState<Value>
}

/**
 * A state that a page finds again when the user comes back to it, as long as the project's tab is open: selections,
 * open sections, zoom. The key names the page and what is kept. Only what reads the same key is drawn after a change.
 */
export function usePageState<Value>(key: string, initial: Value): readonly [Value, SetPageState<Value>] {
  const state = pageStateOf(useWorkspaceStore(activeTabId), key, initial)
  const set = useCallback<SetPageState<Value>>(
    (next) => state.setState(({ value }) => ({ value: next instanceof Function ? next(value) : next })),
    [state],
  )
  return [useStore(state, ({ value }) => value), set]
}

const activeTabId = (workspace: { readonly activeTabId: string | null }) => workspace.activeTabId

type Place = { readonly left: number; readonly top: number }

const usePlace = (key: string): PageState<Place> =>
  pageStateOf(useWorkspaceStore(activeTabId), key, { left: 0, top: 0 })

/** Where `usePageScroll` has left an element, for who draws only what is in sight. It causes no drawing. */
export const useScrolledPlace = (key: string): Place => usePlace(key).getState().value

/** For the `ref` of an element that scrolls: it stands where the user has left it, as long as the tab is open. */
export function usePageScroll(key: string): RefCallback<HTMLElement> {
  const place = usePlace(key)
  return useCallback(
    (element) => {
      if (element === null) return
      const { left, top } = place.getState().value
      // Even to scroll nowhere, the browser would lay out the new page at once.
      if (left !== 0 || top !== 0) element.scrollTo({ left, top, behavior: 'instant' })
      const remember = () => place.setState({ value: { left: element.scrollLeft, top: element.scrollTop } })
      // Before others draw what came into sight: to read the place after that would lay out the page once more.
      element.addEventListener('scroll', remember, { passive: true, capture: true })
      return () => element.removeEventListener('scroll', remember, { capture: true })
    },
    [place],
  )
}
