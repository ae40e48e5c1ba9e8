import { create } from 'zustand'
import type { TabSnapshot } from './tab-snapshot.ts'

/** "pending" from the moment a tab move has decided where the window goes until the router is there. */
export type RouteTransition = { readonly kind: 'pending'; readonly target: string } | { readonly kind: 'settled' }

type Workspace = {
  readonly tabs: ReadonlyMap<string, TabSnapshot>
  /** Ids, as the tabs are shown. */
  readonly tabOrder: readonly string[]
  /** Null on the start page. */
  readonly activeTabId: string | null
  readonly routeTransition: RouteTransition
}

/** The open projects of this window. */
export const useWorkspaceStore = create<Workspace>()(() => ({
  tabs: new Map(),
  tabOrder: [],
  activeTabId: null,
  routeTransition: { kind: 'settled' },
}))
