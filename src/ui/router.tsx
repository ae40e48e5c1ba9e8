import { createBrowserRouter, type RouteObject } from 'react-router'
import { APP_ROUTES, type AppRoute } from '#core/contract/app-routes.ts'
import { WelcomePage } from '#ui/pages/welcome/welcome-page.tsx'
import { NotFoundPage } from '#ui/shell/frame/not-found-page.tsx'
import { RouteErrorPage } from '#ui/shell/frame/route-error-page.tsx'

const PAGE_ROUTES: Readonly<Record<AppRoute, RouteObject>> = {
  welcome: { path: APP_ROUTES.welcome, element: <WelcomePage /> },
}

const NOT_FOUND_ROUTE_PATH = '*'

export const createAppRouter = () =>
  createBrowserRouter([
    {
      errorElement: <RouteErrorPage />,
      children: [...Object.values(PAGE_ROUTES), { path: NOT_FOUND_ROUTE_PATH, element: <NotFoundPage /> }],
    },
  ])
