/*
 * Times how long a real window takes to show the packages of a project, opened from the recent
 * ones or reached by its tab. The window opens once, with a large project and a small sample saved
 * on disk, and all rounds share it. `openTabs` brings both into tabs and leaves the sample in
 * front; `showTab` then switches between them. Clicks and waiting run as script text inside the
 * page, which gives back the milliseconds.
 */
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { Catalog } from '#core/catalog/catalog.ts'
import { emptyUiComponentItem } from '#core/model/ui-components/component-item.ts'
import { Result } from '#core/values/result.ts'
import { largeProject } from '#fixtures/large-project.ts'
import { buildPackages } from '#fixtures/project-builder.ts'
import { savedProjectFolder } from '#fixtures/project-folders.ts'
import { copySampleProject } from '#fixtures/sample-project.ts'
import { loadCatalogFromDirectory } from '#host/catalog-files/load-catalog.ts'
import { loadProjectFolder } from '#host/project-store/load/load-project-folder.ts'
import { root } from '../build/setup.mjs'
import type { Bench } from './ratio.ts'
import { openRealWindow } from './real-window.ts'

/**
 * Runs in the page. `showsPackages(40)` gives a function that is true only when exactly 40 such
 * elements are there, which serves as the sign that a project is shown.
 */
const SHOWS_PACKAGES = `
  globalThis.showsPackages = (count) => () => document.querySelectorAll('[data-testid^=package-actions-]').length === count`

export const PACKAGES = 40
const SAMPLE_PACKAGES = 4

type OpenedWindow = { readonly page: Page; readonly large: string; readonly sample: string; readonly catalog: Catalog }

/**
 * The promise is kept, so calls made during the opening share one window.
 */
let opened: Promise<OpenedWindow> | undefined
let close: (() => Promise<void>) | undefined

export const closeProjectsWindow = async (): Promise<void> => close?.()

/** One window for all rounds; it closes with the bench. */
function openWindow(): Promise<OpenedWindow> {
  opened ??= openNewWindow()
  return opened
}

async function openNewWindow(): Promise<OpenedWindow> {
  // 39 generated packages and the one built by hand below make up the 40 of `PACKAGES`.
  const others = largeProject({ packages: PACKAGES - 1, types: 400, rows: 30_000 })
  // The constants used here are declared further down. That works because this function runs only
  // after the module has been loaded.
  const [typed] = buildPackages({
    typed: {
      types: { ...BENCHED_TYPES, Held: { properties: HELD } },
      masterData: BENCHED_RESOURCES,
      userData: BENCHED_PLAYER_DATA,
      components: BENCHED_COMPONENTS,
    },
  })
  const large = await savedProjectFolder(typed === undefined ? others : Result.unwrap(others.withAddedPackage(typed)))
  const sample = copySampleProject()
  const { page, close: closeWindow } = await openRealWindow([large, sample])
  close = closeWindow
  // Has to come before the first `openRecent` or `showTab`, as both name `showsPackages` in their
  // scripts.
  await page.evaluate(SHOWS_PACKAGES)
  // The catalog is read once here, so the floor that loads the folder does not pay for it.
  return { page, large, sample, catalog: loadCatalogFromDirectory(join(root, 'catalog')).catalog }
}

/**
 * Looks for the button by the full path of the project. `JSON.stringify` turns the path into a
 * valid string literal of the script, even with quotes or backslashes in it. `packages` must be
 * the real count, or the wait does not end as it should.
 */
const openRecent = async (page: Page, path: string, packages: number): Promise<number> => {
  const button = `find(${JSON.stringify(path)}, '[data-testid=recent-projects]')`
  return page.evaluate(`timeOf(() => ${button}.click(), showsPackages(${packages}))`)
}

/**
 * Gives the last part of a path: `/tmp/a/sample` becomes `sample`. Without a slash the whole text
 * comes back, since -1 + 1 is 0.
 */
const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1)

/**
 * A tab is found by the name of its folder, not by the whole path as among the recent projects.
 */
export const showTab = (page: Page, path: string, packages: number): Promise<number> =>
  page.evaluate(
    `timeOf(() => find(${JSON.stringify(nameOf(path))}, '[data-testid=tab-bar]').click(), showsPackages(${packages}))`,
  )

/** For what is measured on the page of a type. */
const BENCHED_TYPES = Object.fromEntries(
  Object.entries({ First: 10, Second: 10, Long: 100 }).map(([name, count]) => [
    name,
    {
      properties: Object.fromEntries(
        Array.from({ length: count }, (_, index) => [
          `property${index}`,
          ['string', 'int32', 'ref First'][index % 3] ?? '',
        ]),
      ),
    },
  ]),
)

/** Each property of two of these types has an item. */
const BENCHED_COMPONENTS = Object.fromEntries(
  Object.entries({ First: 10, Long: 100 }).map(([name, count]) => [
    name,
    Array.from({ length: count }, (_, index) => ({
      ...emptyUiComponentItem('label'),
      name: `property${index}`,
      componentClassName: `Property${index}Text`,
      source: { kind: 'property', propertyId: `prop_property${index}` },
    })),
  ]),
)

/**
 * Spread into the three action requests of a resource. Together with what each adds, that makes
 * the 20 fields: 4 bindings, 4 + 2 to verify, 4 + 1 to consume and 4 + 1 to acquire.
 */
const request = {
  namespaceName: 'static bags',
  inventoryName: 'static bag',
  userId: 'static me',
  itemName: 'static gold',
}

/** For what is measured on the page of a resource: each with 20 fields, most of them in its actions. */
const BENCHED_RESOURCES = {
  rates: { model: 'exchange/Namespace', bindings: { name: 'static rates' } },
  ...Object.fromEntries(
    ['first', 'second'].map((name) => [
      name,
      {
        model: 'exchange/RateModel',
        parent: 'rates',
        bindings: { name: `static ${name}`, metadata: 'static none', timingType: 'static await', lockTime: 'static 5' },
        groups: {
          verifyActions: {
            action: 'KvxInventory:VerifySimpleItemByUserId',
            request: { ...request, verifyType: 'static less', count: 'static 5' },
          },
          consumeActions: {
            action: 'KvxInventory:ConsumeItemSetByUserId',
            request: { ...request, consumeCount: 'static 5' },
          },
          acquireActions: {
            action: 'KvxInventory:AcquireItemSetByUserId',
            request: { ...request, acquireCount: 'static 5' },
          },
        },
      },
    ]),
  ),
}

const ofPlayers = (type: string) => ({ type, bindingHint: 'userData' })
/**
 * Used twice: as the properties of the type `Held`, and by its keys for the bindings below, where
 * `count` becomes `Held.count`. A key added here appears in both. It has to stand above
 * `BENCHED_PLAYER_DATA`, which reads it while the module loads.
 */
const HELD = {
  count: ofPlayers('int32'),
  skipSeconds: ofPlayers('int32'),
  acquirableAt: ofPlayers('timestamp'),
  exchangedAt: ofPlayers('timestamp'),
  createdAt: ofPlayers('timestamp'),
  revision: ofPlayers('int64'),
}

/** What players have goes into rows, field by field. */
const BENCHED_PLAYER_DATA = Object.fromEntries(
  ['first', 'second'].map((name) => [
    name,
    {
      model: 'exchange/Await',
      master: name,
      mount: 'Held',
      bindings: Object.fromEntries(Object.keys(HELD).map((field) => [field, `Held.${field}`])),
    },
  ]),
)

/**
 * Becomes true only when both projects are shown, so a failed attempt is not taken for open tabs.
 */
let areTabsOpen = false

export async function openTabs(): Promise<OpenedWindow> {
  const window = await openWindow()
  if (areTabsOpen) return window
  const { page, large, sample } = window
  // The large project comes first and the sample last, so that the first measured switch really
  // leads to another tab.
  await openRecent(page, large, PACKAGES)
  await page.getByTestId('go-home').click()
  // The next click looks for its button in this list, which has to be there first.
  await page.getByTestId('recent-projects').waitFor()
  await openRecent(page, sample, SAMPLE_PACKAGES)
  areTabsOpen = true
  return window
}

export const openProjects: readonly Bench[] = [
  {
    name: 'from the click on a recent project to its 40 packages',
    floorName: 'the host loading the same folder',
    bar: 3,
    rounds: 7,
    // Loads the folder in this process, without the window.
    async floor() {
      const { large, catalog } = await openWindow()
      const begin = performance.now()
      const loaded = await loadProjectFolder(large, catalog)
      if (loaded.kind === 'failure') throw new Error(loaded.error.error.errors[0]?.message)
      return performance.now() - begin
    },
    async measured() {
      const { page, large } = await openWindow()
      const time = await openRecent(page, large, PACKAGES)
      // Closes the tab again and waits for the list of recent projects, from which the next round
      // starts. The closing is not timed. This bench needs that list in front, and `openTabs`
      // leaves the sample there instead, so it stands before the bench that uses tabs.
      await page.keyboard.press('Control+w')
      await page.getByTestId('recent-projects').waitFor()
      return time
    },
  },
  {
    name: 'from the click on another tab to its 40 packages',
    floorName: 'one changed word on the same page',
    bar: 2.5,
    rounds: 15,
    async floor() {
      const { page } = await openTabs()
      // Adds one more full stop to the heading in each round, so the text always changes. The
      // heading must begin with a text node.
      return page.evaluate<number>(`timeOf(() => { document.querySelector('h1').firstChild.data += '.' })`)
    },
    async measured() {
      const { page, large, sample } = await openTabs()
      const time = await showTab(page, large, PACKAGES)
      // Goes back to the sample outside the measured time; otherwise the next round would click on
      // the tab that is already shown.
      await showTab(page, sample, SAMPLE_PACKAGES)
      return time
    },
  },
]
