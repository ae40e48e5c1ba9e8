import { create } from 'zustand'
import type { RecentProject } from '#core/contract/reply-schemas.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { requireHostBridge } from '#ui/shell/bridge.ts'

type RecentProjectList =
  | { readonly kind: 'reading' }
  | { readonly kind: 'failed'; readonly error: DisplayError }
  | { readonly kind: 'read'; readonly projects: readonly RecentProject[] }

/** Outlives the start page, so that the list stands there at once when the user comes back. */
export const useRecentProjectList = create<RecentProjectList>()(() => ({ kind: 'reading' }))

const { getState, setState } = useRecentProjectList

export async function readRecentProjects(): Promise<void> {
  try {
    setState({ kind: 'read', projects: await requireHostBridge().listRecentProjects() }, true)
  } catch (reason) {
    console.warn('The recent projects could not be read:', reason)
    setState({ kind: 'failed', error: DisplayError.fromUnknown(reason) }, true)
  }
}

/** Only from the list; the project stays where it is. False when it could not be done, of which the user is told. */
export async function removeRecentProject(recentProjectId: string): Promise<boolean> {
  try {
    await requireHostBridge().removeRecentProject({ recentProjectId })
  } catch (rejection) {
    showError(DisplayError.fromUnknown(rejection))
    return false
  }
  const list = getState()
  if (list.kind === 'read') setState({ projects: list.projects.filter(({ id }) => id !== recentProjectId) })
  return true
}
