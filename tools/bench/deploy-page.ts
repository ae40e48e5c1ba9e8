import type { Page } from 'playwright-core'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import { restoreProjectSnapshot, toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { largeProject } from '#fixtures/large-project.ts'
import { savedProjectFolder } from '#fixtures/project-folders.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import type { Bench } from './ratio.ts'
import { openRealWindow, type RealWindow } from './real-window.ts'

const large = largeProject({ packages: 40, types: 400, rows: 30_000, resources: true })
/** Its template has 70,000 lines, those of the others some hundred or thousand. */
const LARGEST = 'p1'

const PAGE = `
  globalThis.showsTemplate = (name) => () =>
    document.querySelector('h1')?.textContent === name && document.querySelector('[data-testid=template-text]') !== null
  globalThis.arePrepared = () => {
    const lines = [...document.querySelectorAll('[data-testid=deploy-packages] [role=treeitem]')]
    return lines.length === ${large.packages.size} && !lines.some(({ textContent }) => textContent.includes('Preparing'))
  }`

let opened: Promise<Page> | undefined
let window: RealWindow | undefined

export const closeDeployWindow = async (): Promise<void> => window?.close()

const openProject = async (page: Page): Promise<void> => {
  await page.getByTestId('recent-projects').getByRole('button').first().click()
  await page.getByTestId('packages-page').waitFor()
}

async function openNewPage(): Promise<Page> {
  window = await openRealWindow([await savedProjectFolder(large)])
  const { page } = window
  await page.evaluate(PAGE)
  return page
}

function openPage(): Promise<Page> {
  opened ??= openNewPage()
  return opened
}

/** The longest time between two frames, from the click on "Deploy" until all templates are there. */
async function longestFreeze(): Promise<number> {
  const page = await openPage()
  await openProject(page)
  const longest = await page.evaluate<number>(`new Promise((resolve) => {
    let longest = 0
    let last = performance.now()
    const look = (now) => {
      longest = Math.max(longest, now - last)
      last = now
      if (arePrepared()) resolve(longest)
      else requestAnimationFrame(look)
    }
    requestAnimationFrame(look)
    document.querySelector('[data-testid=nav-deploy]').click()
  })`)
  await page.keyboard.press('Control+w')
  await page.getByTestId('recent-projects').waitFor()
  return longest
}

/** As it was just loaded: nothing of it is remembered. */
function prepareLargest(): number {
  const project = Result.unwrap(restoreProjectSnapshot(toProjectSnapshotDto(large)))
  const pkg = project.getPackage(PackageId.trusted(LARGEST))
  if (pkg === undefined) throw new Error('The project has the package')
  const start = performance.now()
  prepareDeployTemplatePreview({ project, catalog: realCatalog, pkg })
  return performance.now() - start
}

let isShown = false

async function openPrepared(): Promise<Page> {
  const page = await openPage()
  if (isShown) return page
  isShown = true
  await openProject(page)
  await page.getByTestId('nav-deploy').click()
  await page.evaluate('painted(arePrepared)')
  // The texts are written after the templates.
  await page.waitForTimeout(2000)
  return page
}

const showPackage = async (id: string): Promise<number> => {
  const page = await openPrepared()
  const name = large.getPackage(PackageId.trusted(id))?.name
  return page.evaluate(`timeOf(
    () => document.querySelector('[data-testid=deploy-package-${id}] a').click(),
    showsTemplate(${JSON.stringify(name)}),
  )`)
}

async function showAfterOther(id: string): Promise<number> {
  await showPackage('p9')
  return showPackage(id)
}

export const deployPage: readonly Bench[] = [
  {
    name: 'the longest freeze while the templates of 40 packages are prepared',
    floorName: 'the dearest of them prepared alone',
    bar: 1.5,
    rounds: 3,
    floor: () => Promise.resolve(prepareLargest()),
    measured: longestFreeze,
  },
  {
    name: 'from the click on another package to its template',
    floorName: 'the next frame',
    bar: 4,
    rounds: 15,
    floor: async () => (await openPrepared()).evaluate<number>('timeOf(() => {})'),
    measured: () => showAfterOther('p10'),
  },
]
