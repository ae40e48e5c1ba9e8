/**
 * Below `ProjectPages` a page gets its project from `useProjectPage`, a page of a package from `usePackagePage`, and
 * begins anew with each tab. An edit that takes away what the shown page is about goes through `editAndMoveOn`, a
 * deletion through `deleteAndMoveOn`. Whoever makes a thing shows it by `useShowNew`. What may be asked of people only
 * once at a time runs through `oneByOne`.
 */

import type { Project } from '#core/model/project/project.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'

export type ProjectPage = { readonly tabId: string; readonly tab: TabSnapshot; readonly project: Project }

/** The project that a page shows. Pages of a project are only drawn while there is one, and anew for each tab. */
export function useProjectPage(): ProjectPage {
  const tabId = useWorkspaceStore(({ activeTabId }) => activeTabId)
  const tab = useWorkspaceStore(({ tabs }) => (tabId === null ? undefined : tabs.get(tabId)))
  if (tabId === null || tab === undefined || tab._project === null) {
    return invariantViolation('Invariant violation: a page of a project is drawn without an open project')
  }
  return { tabId, tab, project: tab._project }
}
