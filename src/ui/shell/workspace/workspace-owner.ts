import { useWorkspaceStore } from './workspace-store.ts'

/** The active tab at one moment. Ids are never used again, so that a project opened anew is another owner. */
export type WorkspaceOwner = { readonly tabId: string | null }

const { getState, subscribe } = useWorkspaceStore

export const captureActiveWorkspaceOwner = (): WorkspaceOwner => ({ tabId: getState().activeTabId })

export const isActiveWorkspaceOwnerCurrent = ({ tabId }: WorkspaceOwner): boolean => getState().activeTabId === tabId

/** Calls back once, as soon as another tab or none is active. Gives back what ends the watch. */
export function whenActiveWorkspaceOwnerLeaves(owner: WorkspaceOwner, onLeave: () => void): () => void {
  const end = subscribe(() => {
    if (isActiveWorkspaceOwnerCurrent(owner)) return
    end()
    onLeave()
  })
  return end
}
