import type { Page } from 'playwright-core'
import { buildProject } from '#fixtures/project-builder.ts'
import { savedProjectFolder } from '#fixtures/project-folders.ts'
import type { Bench } from './ratio.ts'
import { openRealWindow, type RealWindow } from './real-window.ts'

const COUNTS = { Many: 10_000, Few: 20 }
/** What screen readers hear of the button. */
const ERRORS = { Many: /^10,?000 errors/, Few: /^20 errors/ }

let window: Promise<RealWindow> | undefined

export const closeFindingsWindow = async (): Promise<void> => (await window)?.close()

/** Types whose rows all lack the same value. */
async function openNewWindow(): Promise<RealWindow> {
  const properties = { title: { type: 'string', requirement: { kind: 'always' } } }
  const typed = <Value>(of: (count: number, type: string) => Value) =>
    Object.fromEntries(Object.entries(COUNTS).map(([type, count]) => [type, of(count, type)]))
  // Both are sent as guilds, which need different names.
  const rowsOf = (count: number, type: string) =>
    Object.fromEntries(Array.from({ length: count }, (_, index) => [`${type}${index}`, {}]))
  const bindings = (type: string) => ({ name: `${type}.id`, metadata: `${type}.title` })
  const project = buildProject({
    core: {
      types: typed(() => ({ properties })),
      rows: typed(rowsOf),
      masterData: {
        Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
        Many: { model: 'guild/GuildModel', parent: 'Guilds', mount: 'Many', bindings: bindings('Many') },
        Few: { model: 'guild/GuildModel', parent: 'Guilds', mount: 'Few', bindings: bindings('Few') },
      },
    },
  })
  const opened = await openRealWindow([await savedProjectFolder(project)])
  const { page } = opened
  await page.getByTestId('recent-projects').getByRole('button').first().click()
  await page.getByTestId('package-core').click()
  return opened
}

async function openList(type: keyof typeof COUNTS): Promise<number> {
  window ??= openNewWindow()
  const { page } = await window
  await page.getByRole('treeitem', { name: type, exact: true }).first().click()
  await page.getByTestId('header-severity-blocked').getByText(ERRORS[type]).waitFor()
  return timeOfList(page)
}

async function timeOfList(page: Page): Promise<number> {
  const time: number = await page.evaluate(`timeOf(
    () => document.querySelector('[data-testid=header-severity-blocked]').click(),
    () => document.querySelectorAll('[role=dialog] li').length >= ${COUNTS.Few},
  )`)
  await page.keyboard.press('Escape')
  return time
}

export const findingsList: Bench = {
  name: `a list of ${COUNTS.Many} findings opened, until it is painted`,
  floorName: `the same with ${COUNTS.Few}`,
  bar: 1.5,
  rounds: 9,
  floor: () => openList('Few'),
  measured: () => openList('Many'),
}
