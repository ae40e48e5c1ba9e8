import { Route, Routes } from 'react-router'
import { APP_ROUTES } from '#core/contract/app-routes.ts'
import { PLAYER_DATA } from '#fixtures/player-data-project.ts'
import type { ShortProject } from '#fixtures/project-builder.ts'
import { MasterDataResourceEditorPage } from '#ui/pages/master-data-resource/page.tsx'
import { PackageLayout } from '#ui/pages/package/package-layout.tsx'
import { UserDataResourceEditorPage } from '#ui/pages/user-data-resource/page.tsx'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { ShownPackages } from './packages-page.tsx'
import { shownServices } from './shown-services.ts'
import { answerAsHost } from './start-page.tsx'

const itemsIn = (field: string, itemName: string, count: number) => ({
  namespaceName: 'static inventory',
  inventoryName: 'static things',
  userId: 'static #{userId}',
  [`${field}[0].itemName`]: `static ${itemName}`,
  [`${field}[0].count`]: `static ${count}`,
})

/** Player data of every kind, and an exchange with mistakes. */
const PROJECT: ShortProject = {
  game: {
    ...PLAYER_DATA.game,
    masterData: {
      ...PLAYER_DATA.game?.masterData,
      Shop: { model: 'exchange/Namespace', bindings: { name: 'static shop' } },
      Prices: {
        model: 'exchange/RateModel',
        parent: 'Shop',
        mount: 'Item',
        bindings: { name: 'Item.id', metadata: 'static 期間限定の交換', lockTime: 'static soon', gone: 'static 1' },
        groups: {
          consumeActions: {
            action: 'KvxInventory:ConsumeSimpleItemsByUserId',
            request: itemsIn('consumeCounts', 'gold', 100),
          },
          acquireActions: { action: 'KvxInventory:AcquireSimpleItemsByUserId', request: {} },
        },
      },
    },
  },
}

/** The page that the address names. */
function ResourcePages() {
  answerAsHost({})
  initializeCatalogStore(shownServices)
  return (
    <ShownPackages
      project={PROJECT}
      page={
        <Routes>
          <Route element={<PackageLayout />}>
            <Route path={APP_ROUTES.masterResource} element={<MasterDataResourceEditorPage />} />
            <Route path={APP_ROUTES.userResource} element={<UserDataResourceEditorPage />} />
          </Route>
        </Routes>
      }
    />
  )
}

export const RESOURCE_SHEETS = { resources: ResourcePages }
