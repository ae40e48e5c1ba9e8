import { createBrowserRouter, Navigate, type RouteObject } from 'react-router'
import { APP_ROUTES, type AppRoute, WELCOME_ROUTE } from '#core/contract/app-routes.ts'
import { WelcomePage } from '#ui/pages/welcome/welcome-page.tsx'
import { NotFoundPage } from '#ui/shell/frame/not-found-page.tsx'
import { RouteErrorPage } from '#ui/shell/frame/route-error-page.tsx'

const PAGE_ROUTES: Readonly<Record<AppRoute, RouteObject>> = {
  welcome: { path: APP_ROUTES.welcome, element: <WelcomePage /> },
  // Without an open project there are no packages to show.
  packages: { path: APP_ROUTES.packages, element: <Navigate to={WELCOME_ROUTE} replace /> },
}

const NOT_FOUND_ROUTE_PATH = '*'

export const createAppRouter = () =>
  createBrowserRouter([
    {
      errorElement: <RouteErrorPage />,
      children: [...Object.values(PAGE_ROUTES), { path: NOT_FOUND_ROUTE_PATH, element: <NotFoundPage /> }],
    },
  ])
