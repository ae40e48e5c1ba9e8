/*
 * Builds two sheets that show graph pages over a made-up project of two packages, a shop whose
 * offers take a currency and quests that give gold. One builder serves both sheets and differs
 * only in how many offers it generates. Each render sets up the host and the catalog store, then
 * hands the project to ShownPackages, where the routes pick the relations or the economy page from
 * the address.
 */
import { Route, Routes } from 'react-router'
import { APP_ROUTES } from '#core/contract/app-routes.ts'
import type { ShortPackage, ShortProject } from '#fixtures/project-builder.ts'
import { gives, shopResources, takes } from '#fixtures/shop-resources.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { EconomyPage } from '#ui/views/economy/economy-page.tsx'
import { RelationsPage } from '#ui/views/relations/relations-page.tsx'
import { ShownPackages } from './packages-page.tsx'
import { shownServices } from './shown-services.ts'
import { answerAsHost } from './start-page.tsx'

/** Offers cost gold and crystals; one of them names no goods. */
const shopWith = (offers: number): ShortPackage => ({
  types: {
    Item: { properties: { name: 'localizedString' } },
    Offer: { properties: { goods: 'ref Item', currency: 'ref Item', price: 'int32' } },
  },
  rows: {
    Item: { gold: {}, crystal: {}, horn: {}, potion: {}, sword: {} },
    Offer: {
      buy_nothing: { currency: 'gold', price: 5 },
      ...Object.fromEntries(
        Array.from({ length: offers }, (_, index) => [
          `offer_${index + 1}`,
          {
            goods: ['horn', 'potion', 'sword'][index % 3],
            currency: index % 3 === 2 ? 'crystal' : 'gold',
            price: 50 * (index + 1),
          },
        ]),
      ),
    },
  },
  masterData: shopResources({
    price: takes('Offer.currency', 'Offer.price'),
    goods: gives('Offer.goods', 'static 1'),
  }),
})

/**
 * The list under "on" names game, the key under which graphPages places the shop, so the two have
 * to change together.
 */
const QUESTS: ShortPackage = {
  on: ['game'],
  types: { Quest: { properties: { gold: 'int32' } } },
  rows: { Quest: { '1-1_first_day': { gold: 100 }, '1-2_the_woods': { gold: 150 } } },
  masterData: {
    Quests: { model: 'quest/Namespace', bindings: { name: 'static quests' } },
    Chapter: { model: 'quest/QuestGroupModel', parent: 'Quests', bindings: { name: 'static chapter' } },
    Quest: {
      model: 'quest/QuestModel',
      parent: 'Chapter',
      mount: 'Quest',
      bindings: { name: 'Quest.id' },
      groups: { firstCompleteAcquireActions: gives('static gold', 'Quest.gold') },
    },
  },
}

/** The page that the address names. */
const graphPages = (offers: number) => () => {
  // This call and the next run in the component's body, so they are made before React renders
  // ShownPackages and the page inside it.
  answerAsHost({})
  initializeCatalogStore(shownServices)
  const project: ShortProject = { game: shopWith(offers), guilds: QUESTS }
  return (
    <ShownPackages
      project={project}
      page={
        <Routes>
          <Route path={APP_ROUTES.relations} element={<RelationsPage />} />
          <Route path={APP_ROUTES.economy} element={<EconomyPage />} />
        </Routes>
      }
    />
  )
}

/**
 * With 3 offers the shop sells a horn for 50 gold, a potion for 100 gold and a sword for 150
 * crystals, besides buy_nothing; with 300, offer_300 is a sword for 15000 crystals.
 */
export const GRAPH_SHEETS = { graphs: graphPages(3), 'graphs-many': graphPages(300) }
