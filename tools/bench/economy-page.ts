import { basename } from 'node:path'
import type { Page } from 'playwright-core'
import { masterDataRootBuild } from '#core/deploy/master-data/master-data-root-build.ts'
import { restoreProjectSnapshot, toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { largeProject } from '#fixtures/large-project.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { savedProjectFolder } from '#fixtures/project-folders.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { gives, shopResources, takes } from '#fixtures/shop-resources.ts'
import { GRAPH_PAGE, pictureBenches } from './graph-page.ts'
import type { Bench } from './ratio.ts'
import { openRealWindow, type RealWindow } from './real-window.ts'

const large = largeProject({ packages: 40, types: 400, rows: 30_000, resources: true })
/** It has a third of all rows. */
const LARGEST = PackageId.trusted('p1')

const numbersTo = (count: number): readonly number[] => Array.from({ length: count }, (_, index) => index + 1)
const OFFERS = numbersTo(80)
const GOODS = numbersTo(60)

/** Offers that cost gold: with gold and goods 141 cards, of which none is left out. */
const shop = () =>
  buildProject({
    shop: {
      types: { Item: { properties: {} }, Offer: { properties: { goods: 'ref Item', price: 'int32' } } },
      rows: {
        Item: { gold: {}, ...Object.fromEntries(GOODS.map((number) => [`goods${number}`, {}])) },
        Offer: Object.fromEntries(
          OFFERS.map((number) => [`offer${number}`, { goods: `goods${1 + (number % GOODS.length)}`, price: number }]),
        ),
      },
      masterData: shopResources({
        price: takes('static gold', 'Offer.price'),
        goods: gives('Offer.goods', 'static 1'),
      }),
    },
  })

type Opened = RealWindow & { readonly folders: { readonly large: string; readonly shop: string } }

let opened: Promise<Opened> | undefined

export const closeEconomyWindow = async (): Promise<void> => (await opened)?.close()

async function openNewWindow(): Promise<Opened> {
  const folders = { large: await savedProjectFolder(large), shop: await savedProjectFolder(shop()) }
  return { ...(await openRealWindow(Object.values(folders))), folders }
}

const openWindow = async (): Promise<Opened> => {
  opened ??= openNewWindow()
  return opened
}

const openProject = async (page: Page, folder: string): Promise<void> => {
  await page.getByTestId('recent-projects').getByText(basename(folder)).first().click()
  await page.getByTestId('packages-page').waitFor()
}

/** From the click on "Economy" until its first picture is there: the rows of all packages are looked through. */
async function longestFreeze(): Promise<number> {
  const { page, folders } = await openWindow()
  await page.evaluate(GRAPH_PAGE)
  await openProject(page, folders.large)
  const longest = await page.evaluate<number>(
    `longestFreeze(() => document.querySelector('[data-testid=nav-economy]').click(), () => document.querySelector('[data-card]') !== null)`,
  )
  await page.keyboard.press('Control+w')
  await page.getByTestId('recent-projects').waitFor()
  return longest
}

/** As it was just loaded: nothing of it is remembered. */
function buildLargest(): number {
  const project = Result.unwrap(restoreProjectSnapshot(toProjectSnapshotDto(large)))
  const pkg = project.getPackage(LARGEST)
  if (pkg === undefined) throw new Error('The project has the package')
  const start = performance.now()
  masterDataRootBuild({
    project,
    catalog: realCatalog,
    pkg,
    rootResourceId: MasterDataResourceId.trusted('md_Namespace'),
  })
  return performance.now() - start
}

let isShopOpen = false

/** The shop as one card. */
async function openShop(): Promise<Page> {
  const { page, folders } = await openWindow()
  if (!isShopOpen) {
    isShopOpen = true
    await openProject(page, folders.shop)
    await page.getByTestId('nav-economy').click()
    await page.locator('[data-card=gold]').waitFor()
  }
  await page.evaluate(`timeOf(() => level('package').click(), shows('shop'))`)
  return page
}

export const economyPage: readonly Bench[] = [
  {
    name: 'the longest freeze until the economy of 30,000 rows is drawn',
    floorName: 'the largest master data built alone',
    bar: 1.5,
    rounds: 3,
    floor: () => Promise.resolve(buildLargest()),
    measured: longestFreeze,
  },
  ...pictureBenches({
    name: 'the economy of 141 rows',
    openOther: openShop,
    show: `() => level('instance').click(), shows('gold')`,
  }),
]
