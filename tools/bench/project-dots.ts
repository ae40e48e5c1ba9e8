/*
 * Times how long the window needs from a mistaken edit to the error dot in its sidebar, against
 * the quiet period plus the same judgement made directly in Node.js. The two sides work on
 * projects of their own: the page is edited through its rows, while the floor carries a project in
 * memory from run to run.
 */
import type { Page } from 'playwright-core'
import { forecastOf } from '#core/project-report/forecast.ts'
import { projectReport } from '#core/project-report/project-report.ts'
import { largeProject, largeProjectType, withLostReference } from '#fixtures/large-project.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { Bench } from './ratio.ts'
import { entry } from './rows-page.ts'
import { openRows } from './rows-window.ts'

/** From an edit that makes a mistake until this holds in the page. */
export async function timeToAnswer(page: Page, act: () => Promise<void>, isThere: string): Promise<number> {
  await entry('next', (edit) => `unknown-${edit}`, '.isConnected')()
  // The clock starts once the edit is in, so making it does not count.
  const start = performance.now()
  await act()
  await page.evaluate(`painted(() => ${isThere})`)
  return performance.now() - start
}

/** Until the sidebar tells what a deployment would say. */
export const judged = (page: Page): Promise<number> =>
  timeToAnswer(page, async () => {}, `document.querySelector('[data-testid=nav-deploy-error]:not(.opacity-40)')`)

/** As long as the window waits whether somebody types on. */
const QUIET_PERIOD_MS = 300

let project = largeProject({ packages: 40, types: 400, rows: 30_000, resources: true })
let edits = 0

function judgedInNode(): Promise<number> {
  // A new missing name per run, so that the project differs from the one judged before.
  edits += 1
  project = withLostReference(project, largeProjectType(1, 1), `unknown-${edits}`)
  const start = performance.now()
  projectReport({ project, catalog, load: [] })
  forecastOf({ operation: 'deploy', project, catalog, load: [] })
  // With 40 ms of judgement this gives 340, of which the bar allows three times as much, 1020 ms.
  return Promise.resolve(QUIET_PERIOD_MS + performance.now() - start)
}

export const projectDots: Bench = {
  name: 'from an edit to its dot in the sidebar',
  floorName: 'the quiet period and the same judgement in Node.js',
  bar: 3,
  rounds: 9,
  floor: judgedInNode,
  measured: async () => judged((await openRows()).page),
}
