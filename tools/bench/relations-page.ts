/*
 * Times showing the relations of a package with 200 things in a real window. The project joins a
 * built shop package to 39 generated ones, and the window that opens it on the first run serves
 * the later runs too. Before a picture is shown, the page returns to the level of all packages, so
 * the runs start alike. closeRelationsWindow has to be called at the end.
 */
import type { Page } from 'playwright-core'
import type { Project } from '#core/model/project/project.ts'
import { Result } from '#core/values/result.ts'
import { largeProject } from '#fixtures/large-project.ts'
import { buildPackages } from '#fixtures/project-builder.ts'
import { savedProjectFolder } from '#fixtures/project-folders.ts'
import { GRAPH_PAGE, pictureBenches } from './graph-page.ts'
import type { Bench } from './ratio.ts'
import { openRealWindow, type RealWindow } from './real-window.ts'

/** Half of them types, the others resources that read these. */
const THINGS = 200

/**
 * The page is kept as a promise so that only one window opens; the window is kept beside it
 * because closing needs more than the page.
 */
let opened: Promise<Page> | undefined
let window: RealWindow | undefined

export const closeRelationsWindow = async (): Promise<void> => window?.close()

/** All packages are shown: nothing of the large one is drawn. */
async function openRelations(): Promise<Page> {
  opened ??= openNewWindow()
  const page = await opened
  await page.evaluate(`timeOf(() => level('full').click(), shows('package/p1'))`)
  return page
}

/** A shop whose offers are types of their own. */
function wideProject(): Project {
  const numbers = Array.from({ length: THINGS / 2 }, (_, index) => index + 1)
  // Leaves out the first number: 99 rates and the Market make 100 resources, which with the 100
  // types give the 200 things.
  const resources = numbers.slice(1).map((number) => {
    const resource = { model: 'exchange/RateModel', parent: 'Market', mount: `Offer${number}` }
    // Each rate reads its own offer and the first one: Rate7 binds Offer7.code and Offer1.code.
    // Offer1 is therefore tied to all 99 rates.
    return [`Rate${number}`, { ...resource, bindings: { name: `Offer${number}.code`, metadata: 'Offer1.code' } }]
  })
  const [shop] = buildPackages({
    shop: {
      types: Object.fromEntries(numbers.map((number) => [`Offer${number}`, { properties: { code: 'string' } }])),
      masterData: {
        Market: { model: 'exchange/Namespace', bindings: { name: 'static market' } },
        ...Object.fromEntries(resources),
      },
    },
  })
  if (shop === undefined) throw new Error('The package was not built')
  // One package fewer than 40, as the shop is added to them.
  const project = largeProject({ packages: 39, types: 400, rows: 30_000 })
  return Result.unwrap(project.withAddedPackage(shop))
}

async function openNewWindow(): Promise<Page> {
  window = await openRealWindow([await savedProjectFolder(wideProject())])
  const { page } = window
  await page.evaluate(GRAPH_PAGE)
  await page.getByTestId('recent-projects').getByRole('button').first().click()
  await page.getByTestId('nav-relations').click()
  await page.getByTestId('level-switch').getByRole('radio').first().check({ force: true })
  await page.locator('[data-card="package/shop"]').click()
  await page.getByTestId('show-package-relations').click()
  // The card of the Market stands for the finished picture, so the first run does not start while
  // it is still being built.
  await page.locator('[data-card="masterDataResource/shop/md_Market"]').waitFor()
  return page
}

export const relationsPage: readonly Bench[] = pictureBenches({
  name: 'the relations of a package with 200 things',
  openOther: openRelations,
  show: `() => level('package').click(), shows('masterDataResource/shop/md_Market')`,
})
