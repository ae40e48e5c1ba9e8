import { createBrowserRouter, Outlet, type RouteObject } from 'react-router'
import { APP_ROUTES, type AppRoute } from '#core/contract/app-routes.ts'
import { PackagesPage } from '#ui/pages/packages/packages-page.tsx'
import { ProjectEntrance } from '#ui/pages/welcome/project-entrance.tsx'
import { WelcomePage } from '#ui/pages/welcome/welcome-page.tsx'
import { NotFoundPage } from '#ui/shell/frame/not-found-page.tsx'
import { RouteErrorPage } from '#ui/shell/frame/route-error-page.tsx'
import { useRouteArrival } from '#ui/shell/workspace/use-route-arrival.ts'

const PAGE_ROUTES: Readonly<Record<AppRoute, RouteObject>> = {
  welcome: { path: APP_ROUTES.welcome, element: <WelcomePage /> },
  packages: { path: APP_ROUTES.packages, element: <PackagesPage /> },
}

/** Around every page. */
function Window() {
  useRouteArrival()
  return (
    <>
      <Outlet />
      <ProjectEntrance />
    </>
  )
}

const NOT_FOUND_ROUTE_PATH = '*'

export const createAppRouter = () =>
  createBrowserRouter([
    {
      element: <Window />,
      errorElement: <RouteErrorPage />,
      children: [...Object.values(PAGE_ROUTES), { path: NOT_FOUND_ROUTE_PATH, element: <NotFoundPage /> }],
    },
  ])
