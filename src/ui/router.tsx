import { createBrowserRouter, Outlet, type RouteObject } from 'react-router'
import { APP_ROUTES, type AppRoute } from '#core/contract/app-routes.ts'
import { PackagesPage } from '#ui/pages/packages/packages-page.tsx'
import { ProjectEntrance } from '#ui/pages/welcome/project-entrance.tsx'
import { WelcomePage } from '#ui/pages/welcome/welcome-page.tsx'
import { NotFoundPage } from '#ui/shell/frame/not-found-page.tsx'
import { RouteErrorPage } from '#ui/shell/frame/route-error-page.tsx'
import { useWorkspaceGuard } from '#ui/shell/navigation/use-workspace-guard.ts'
import { WindowFrame } from '#ui/shell/navigation/window-frame.tsx'
import { noteTabsInHistory } from '#ui/shell/workspace/tab-history.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'

/** Beside the pages: projects can be opened and created from each of them. */
function Window() {
  return (
    <>
      <WindowFrame />
      <ProjectEntrance />
    </>
  )
}

/** Pages that show the active project: all but the start page. */
const PROJECT_PAGES: Readonly<Record<Exclude<AppRoute, 'welcome'>, RouteObject>> = {
  packages: { path: APP_ROUTES.packages, element: <PackagesPage /> },
}

/** A page begins anew with each tab: what it holds is about one project. */
function ProjectPages() {
  const tabId = useWorkspaceStore(({ activeTabId }) => activeTabId)
  return useWorkspaceGuard() ? null : <Outlet key={tabId} />
}

const NOT_FOUND_ROUTE_PATH = '*'

export const createAppRouter = () =>
  noteTabsInHistory(
    createBrowserRouter([
      {
        element: <Window />,
        errorElement: <RouteErrorPage />,
        children: [
          {
            // The frame with its unsaved work outlives a page that fails.
            errorElement: <RouteErrorPage />,
            children: [
              { path: APP_ROUTES.welcome, element: <WelcomePage /> },
              { element: <ProjectPages />, children: Object.values(PROJECT_PAGES) },
              { path: NOT_FOUND_ROUTE_PATH, element: <NotFoundPage /> },
            ],
          },
        ],
      },
    ]),
  )
