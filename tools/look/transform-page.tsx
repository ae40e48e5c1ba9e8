import { Route, Routes } from 'react-router'
import { APP_ROUTES, AppRoutes } from '#core/contract/app-routes.ts'
import { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import type { ShortProject } from '#fixtures/project-builder.ts'
import { ActionTransformEditorPage } from '#ui/pages/action-transform/page.tsx'
import { PackageLayout } from '#ui/pages/package/package-layout.tsx'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { ShownPackages } from './packages-page.tsx'
import { shownServices as catalog } from './shown-services.ts'
import { answerAsHost } from './start-page.tsx'

const player = { kind: 'placeholder', value: '{userId}' }
const action = 'KvxInventory:AcquireSimpleItemsByUserId'

const PROJECT: ShortProject = {
  guilds: {
    on: ['season-pass'],
    transforms: {
      giveItem: {
        parameters: { item: { type: { kind: 'primitive', primitiveType: 'string' } }, count: 'int64' },
        outputs: [
          {
            action,
            request: {
              namespaceName: 'static bag',
              inventoryName: 'static things',
              userId: player,
              'acquireCounts[0].itemName': 'item',
              'acquireCounts[0].count': 'count',
            },
            conditions: [{ sourceParameter: 'count', operator: 'gt', value: 0 }],
          },
          { transform: 'season-pass.givePoints' },
          { action, request: { inventoryName: 'gone', userId: player, 'acquireCounts[0].count': 'item' } },
        ],
      },
    },
    masterData: {
      Bag: { model: 'inventory/Namespace', bindings: { name: 'static bag' } },
      Things: { model: 'inventory/SimpleInventoryModel', parent: 'Bag', bindings: { name: 'static things' } },
    },
  },
  'season-pass': { from: 'npm', transforms: { givePoints: { parameters: { points: 'int32' } } } },
}

const address = AppRoutes.transformUrl(PackageId.trusted('guilds'), ActionTransformId.trusted('at_giveItem'))

/** A call that is not finished, and fields with mistakes. */
function TransformPage() {
  answerAsHost({})
  initializeCatalogStore(catalog)
  const page = (
    <Routes location={address}>
      <Route element={<PackageLayout />}>
        <Route path={APP_ROUTES.actionTransform} element={<ActionTransformEditorPage />} />
      </Route>
    </Routes>
  )
  return <ShownPackages project={PROJECT} page={page} />
}

export const TRANSFORM_SHEETS = { transform: TransformPage }
