/**
 * All pages are fetched while the start page is idle, and none of a project is shown before they are there. The next
 * one is drawn within the event that leads to it: keys and clicks that stand in the queue are meant for that page.
 */

import { type ComponentType, type ReactElement, useEffect } from 'react'
import { createBrowserRouter, Outlet, type RouteObject } from 'react-router'
import { APP_ROUTES, type AppRoute } from '#core/contract/app-routes.ts'
import { ProjectEntrance } from '#ui/pages/welcome/project-entrance.tsx'
import { WelcomePage } from '#ui/pages/welcome/welcome-page.tsx'
import { LatePage } from '#ui/shell/frame/late-page.tsx'
import { NotFoundPage } from '#ui/shell/frame/not-found-page.tsx'
import { RouteErrorPage } from '#ui/shell/frame/route-error-page.tsx'
import { useWorkspaceGuard } from '#ui/shell/navigation/use-workspace-guard.ts'
import { WindowFrame } from '#ui/shell/navigation/window-frame.tsx'
import { noteTabsInHistory } from '#ui/shell/workspace/tab-history.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { DeploymentEntrance, fetchDeployment } from '#ui/views/deploy/deployment-entrance.tsx'

/** Beside the pages: projects can be opened and created from each of them, and a deployment outlives its page. */
function Window({ frame }: { readonly frame: ReactElement }) {
  useEffect(fetchWhenIdle, [])
  return (
    <>
      {frame}
      <ProjectEntrance />
      <DeploymentEntrance />
    </>
  )
}

type LoadPage = () => Promise<{ readonly Component: ComponentType }>

const fetches: LoadPage[] = []

/** Fetched once: had each visit a promise of its own to wait for, an empty page would be painted first. */
function pageAt(path: string | undefined, load: LoadPage) {
  let page: ReturnType<LoadPage> | undefined
  function fetch() {
    page ??= load().catch((error: unknown) => {
      page = undefined
      throw error
    })
    return page
  }
  fetches.push(fetch)
  // The first page of a project waits for all: clicks and keys that come while one is fetched reach the one before.
  async function lazy() {
    await Promise.allSettled(fetches.map((fetchPage) => fetchPage()))
    // The router would remember a failure as long as the window is open.
    return fetch().catch(() => ({ element: <LatePage fetchPage={fetch} /> }))
  }
  return { path, lazy }
}

type PageRoute = ReturnType<typeof pageAt>

/** Stand in the layout of their package. */
const PACKAGE_PAGES = {
  packageOverview: pageAt(APP_ROUTES.packageOverview, async () => {
    const { PackageOverviewPage } = await import('#ui/pages/package/overview/overview-page.tsx')
    return { Component: PackageOverviewPage }
  }),
  domainType: pageAt(APP_ROUTES.domainType, async () => {
    const { DomainTypeEditorPage } = await import('#ui/pages/domain-type/domain-type-page.tsx')
    return { Component: DomainTypeEditorPage }
  }),
  masterResource: pageAt(APP_ROUTES.masterResource, async () => {
    const { MasterDataResourceEditorPage } = await import('#ui/pages/master-data-resource/page.tsx')
    return { Component: MasterDataResourceEditorPage }
  }),
  userResource: pageAt(APP_ROUTES.userResource, async () => {
    const { UserDataResourceEditorPage } = await import('#ui/pages/user-data-resource/page.tsx')
    return { Component: UserDataResourceEditorPage }
  }),
  actionTransform: pageAt(APP_ROUTES.actionTransform, async () => {
    const { ActionTransformEditorPage } = await import('#ui/pages/action-transform/page.tsx')
    return { Component: ActionTransformEditorPage }
  }),
  uiComponent: pageAt(APP_ROUTES.uiComponent, async () => {
    const { UiComponentPage } = await import('#ui/pages/ui-component/page.tsx')
    return { Component: UiComponentPage }
  }),
}

const packageLayout = pageAt(undefined, async () => {
  const { PackageLayout } = await import('#ui/pages/package/package-layout.tsx')
  return { Component: PackageLayout }
})

/** Pages that show the active project: all but the start page, which loads none of them. */
const PROJECT_PAGES: Readonly<Record<Exclude<AppRoute, 'welcome' | keyof typeof PACKAGE_PAGES>, PageRoute>> = {
  packages: pageAt(APP_ROUTES.packages, async () => {
    const { PackagesPage } = await import('#ui/pages/packages/packages-page.tsx')
    return { Component: PackagesPage }
  }),
  masterData: pageAt(APP_ROUTES.masterData, async () => {
    const { MasterDataIndexPage } = await import('#ui/pages/master-data-index/index-page.tsx')
    return { Component: MasterDataIndexPage }
  }),
  masterDataRows: pageAt(APP_ROUTES.masterDataRows, async () => {
    const { MasterDataPage } = await import('#ui/pages/master-data-grid/master-data-page.tsx')
    return { Component: MasterDataPage }
  }),
  deploy: pageAt(APP_ROUTES.deploy, loadDeployPage),
  deployPackage: pageAt(APP_ROUTES.deployPackage, loadDeployPage),
  codegen: pageAt(APP_ROUTES.codegen, loadCodegenPage),
  codegenPackage: pageAt(APP_ROUTES.codegenPackage, loadCodegenPage),
  codegenDomainType: pageAt(APP_ROUTES.codegenDomainType, loadCodegenPage),
  relations: pageAt(APP_ROUTES.relations, async () => {
    const { RelationsPage } = await import('#ui/views/relations/relations-page.tsx')
    return { Component: RelationsPage }
  }),
  economy: pageAt(APP_ROUTES.economy, async () => {
    const { EconomyPage } = await import('#ui/views/economy/economy-page.tsx')
    return { Component: EconomyPage }
  }),
  simpleHome: pageAt(APP_ROUTES.simpleHome, async () => {
    const { SimpleHomePage } = await import('#ui/pages/simple/home-page.tsx')
    return { Component: SimpleHomePage }
  }),
  simpleCatalog: pageAt(APP_ROUTES.simpleCatalog, async () => {
    const { SimpleFeaturesPage } = await import('#ui/pages/simple/features-page.tsx')
    return { Component: SimpleFeaturesPage }
  }),
  simpleTables: pageAt(APP_ROUTES.simpleTables, async () => {
    const { SimpleTablesPage } = await import('#ui/pages/simple/tables/tables-page.tsx')
    return { Component: SimpleTablesPage }
  }),
  simpleTable: pageAt(APP_ROUTES.simpleTable, loadSimpleTablePage),
  simpleTableStructure: pageAt(APP_ROUTES.simpleTableStructure, loadSimpleTablePage),
  simpleTableUsage: pageAt(APP_ROUTES.simpleTableUsage, loadSimpleTablePage),
  simplePublish: pageAt(APP_ROUTES.simplePublish, async () => {
    const { SimplePublishPage } = await import('#ui/pages/simple/publish/publish-page.tsx')
    return { Component: SimplePublishPage }
  }),
}

async function loadSimpleTablePage() {
  const { SimpleTablePage } = await import('#ui/pages/simple/tables/table-page.tsx')
  return { Component: SimpleTablePage }
}

async function loadCodegenPage() {
  const { CodegenPage } = await import('#ui/views/codegen/codegen-page.tsx')
  return { Component: CodegenPage }
}

async function loadDeployPage() {
  const { DeployPage } = await import('#ui/views/deploy/page/deploy-page.tsx')
  return { Component: DeployPage }
}

/** While the start page is shown, so that the first project waits for none of them. What fails is fetched again later. */
function fetchWhenIdle(): void {
  for (const fetch of [...fetches, fetchDeployment]) requestIdleCallback(() => Promise.allSettled([fetch()]))
}

/** A page begins anew with each tab: what it holds is about one project. */
function ProjectPages() {
  const tabId = useWorkspaceStore(({ activeTabId }) => activeTabId)
  return useWorkspaceGuard() ? null : <Outlet key={tabId} />
}

const NOT_FOUND_ROUTE_PATH = '*'

export const createAppRouter = () => noteTabsInHistory(createBrowserRouter(windowRoutes(<WindowFrame />)))

/** All pages. The frame stands around each of them, and has the outlet in which it is drawn. */
export const windowRoutes = (frame: ReactElement): RouteObject[] => [
  {
    element: <Window frame={frame} />,
    // Stands there until the page of a reloaded window is fetched.
    hydrateFallbackElement: <></>,
    errorElement: <RouteErrorPage />,
    children: [
      {
        // The frame with its unsaved work outlives a page that fails.
        errorElement: <RouteErrorPage />,
        children: [
          { path: APP_ROUTES.welcome, element: <WelcomePage /> },
          {
            element: <ProjectPages />,
            children: [...Object.values(PROJECT_PAGES), { ...packageLayout, children: Object.values(PACKAGE_PAGES) }],
          },
          { path: NOT_FOUND_ROUTE_PATH, element: <NotFoundPage /> },
        ],
      },
    ],
  },
]
