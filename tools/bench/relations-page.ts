import type { Page } from 'playwright-core'
import type { Project } from '#core/model/project/project.ts'
import { Result } from '#core/values/result.ts'
import { largeProject } from '#fixtures/large-project.ts'
import { buildPackages } from '#fixtures/project-builder.ts'
import { savedProjectFolder } from '#fixtures/project-folders.ts'
import type { Bench } from './ratio.ts'
import { openRealWindow, type RealWindow } from './real-window.ts'

/** Half of them types, the others resources that read these. */
const THINGS = 200

/** Keeps what the layout was asked last, so that it can be asked again alone. */
const PAGE = `
  const post = Worker.prototype.postMessage
  Worker.prototype.postMessage = function (message, ...others) {
    if (message.cmd === 'layout') globalThis.lastLayout = { worker: this, message }
    return post.call(this, message, ...others)
  }
  globalThis.layoutAgain = async () => {
    const { worker, message } = lastLayout
    await painted()
    const start = performance.now()
    const answered = new Promise((resolve) => worker.addEventListener('message', resolve, { once: true }))
    post.call(worker, message)
    await answered
    return performance.now() - start
  }
  globalThis.level = (value) => document.querySelector('[data-testid=level-switch] input[value=' + value + ']')
  globalThis.shows = (card) => () => document.querySelector('[data-card="' + card + '"]') !== null
  globalThis.longestFreeze = async (act, isThere) => {
    await painted()
    let longest = 0
    let last = performance.now()
    act()
    for (let framesAfter = 0; framesAfter < 5; framesAfter += isThere() ? 1 : 0) {
      const now = await painted()
      longest = Math.max(longest, now - last)
      last = now
    }
    return longest
  }`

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
  const resources = numbers.slice(1).map((number) => {
    const resource = { model: 'exchange/RateModel', parent: 'Market', mount: `Offer${number}` }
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
  const project = largeProject({ packages: 39, types: 400, rows: 30_000 })
  return Result.unwrap(project.withAddedPackage(shop))
}

async function openNewWindow(): Promise<Page> {
  window = await openRealWindow([await savedProjectFolder(wideProject())])
  const { page } = window
  await page.evaluate(PAGE)
  await page.getByTestId('recent-projects').getByRole('button').first().click()
  await page.getByTestId('nav-relations').click()
  await page.getByTestId('level-switch').getByRole('radio').first().check({ force: true })
  await page.locator('[data-card="package/shop"]').click()
  await page.getByTestId('show-package-relations').click()
  await page.locator('[data-card="masterDataResource/shop/md_Market"]').waitFor()
  return page
}

const SHOWS_PACKAGE = `() => level('package').click(), shows('masterDataResource/shop/md_Market')`

export const relationsPage: readonly Bench[] = [
  {
    name: 'from the click to the relations of a package with 200 things',
    floorName: 'their layout in a warm worker',
    bar: 2,
    rounds: 9,
    async floor() {
      const page = await openRelations()
      await page.evaluate<number>(`timeOf(${SHOWS_PACKAGE})`)
      return page.evaluate<number>('layoutAgain()')
    },
    measured: async () => (await openRelations()).evaluate<number>(`timeOf(${SHOWS_PACKAGE})`),
  },
  {
    name: 'the longest freeze while they are placed and drawn',
    floorName: 'the next frame',
    bar: 6,
    rounds: 9,
    floor: async () => (await openRelations()).evaluate<number>('timeOf(() => {})'),
    measured: async () => (await openRelations()).evaluate<number>(`longestFreeze(${SHOWS_PACKAGE})`),
  },
]
