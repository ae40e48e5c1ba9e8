/*
 * Times what a user does on the page of a resource: typing a letter, changing to another resource
 * or other player data, and applying a draft. The floors are one changed word on the same page and
 * the same texts drawn as plain elements. Every run starts in openResource, which prepares the tab
 * once and then goes back to the first resource. The times are taken inside the page, so this way
 * there does not count.
 */
import type { Page } from 'playwright-core'
import { openTabs, PACKAGES, showTab } from './open-projects.ts'
import { changeWord, drawPlainTexts } from './plain-page.ts'
import type { Bench } from './ratio.ts'

/**
 * Gives source text of a function that the page evaluates, as timeOf there wants a condition it
 * can ask in each frame.
 */
const showsResource = (name: string): string =>
  `(() => document.querySelector('[data-testid=resource-header] h1')?.textContent === '${name}')`

const clickResource = (page: Page, name: string): Promise<number> =>
  page.evaluate(`timeOf(() => document.querySelector('a[href$="/master/md_${name}"]').click(), ${showsResource(name)})`)

let isOpen = false

/** Opens the lines above it by keys. */
async function showLine(page: Page, address: string): Promise<void> {
  const link = page.locator(`a[href$="${address}"]`)
  await page.getByTestId('package-resource-tree').focus()
  const closed = page.locator('[role=treeitem][aria-expanded=false]:focus')
  // Lines below a closed one are not in the document until it is opened. Each turn opens the
  // focused line if it is closed and moves one down. The address has to lie below the starting
  // line, since nothing else ends the loop.
  while ((await link.count()) === 0) {
    if ((await closed.count()) > 0) await page.keyboard.press('ArrowRight')
    await page.keyboard.press('ArrowDown')
  }
}

/** The page of a resource with 20 fields in three actions, in a project of 40 packages. */
async function openResource(): Promise<Page> {
  const { page, large } = await openTabs()
  if (!isOpen) {
    await showTab(page, large, PACKAGES)
    await page.getByTestId('package-typed').click()
    await showLine(page, '/master/md_second')
    await showLine(page, '/user/ud_second')
    await clickResource(page, 'second')
    // Its findings come later than the page.
    await page.waitForTimeout(3000)
    // Set last, so that preparation which failed halfway is tried again.
    isOpen = true
  }
  // Leaves the first resource on show, so that a click on the second is a real change of page.
  await clickResource(page, 'first')
  return page
}

const changePlainWord = async () => changeWord(await openResource())

/**
 * Only direct children of a field count as cells, so nested elements do not add their text a
 * second time.
 */
const drawFields = async () =>
  drawPlainTexts(await openResource(), { lines: '[data-field]', cells: ':scope > *', columns: '5fr 6fr 28px' })

let letters = 0

/** Into the field of the metadata, as the browser does it. */
const typeLetter = (): string => {
  // The number changes the text each time: after "letter 1" comes "letter 2", never the value
  // already there.
  letters += 1
  // Uses the setter of the prototype because a library such as React may put its own on the
  // element and then miss the change. The event bubbles to reach listeners further up.
  return `(() => {
    const field = document.querySelector('[data-testid=field-metadata] textarea')
    field.focus()
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value').set.call(field, 'letter ${letters}')
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })()`
}

/** Of what players have. */
const clickPlayerData = (page: Page, name: string): Promise<number> =>
  page.evaluate(`timeOf(
    () => document.querySelector('a[href$="/user/ud_${name}"]').click(),
    () => document.querySelector('[data-testid=resource-header] h1')?.textContent.endsWith('(${name})'),
  )`)

async function changePlayerData(): Promise<number> {
  const page = await openResource()
  // Goes to the first player data untimed, so that the returned click leads from one to the other
  // rather than from a resource.
  await clickPlayerData(page, 'first')
  return clickPlayerData(page, 'second')
}

async function applyDraft(): Promise<number> {
  const page = await openResource()
  await page.evaluate(typeLetter())
  await page.getByTestId('apply-draft').waitFor()
  // Nobody applies before the draft is judged.
  await page.waitForTimeout(200)
  return page.evaluate(`timeOf(
    () => document.querySelector('[data-testid=apply-draft]').click(),
    () => document.querySelector('[data-testid=apply-draft]') === null,
  )`)
}

const nextFrame = { floorName: 'one changed word on the same page', floor: changePlainWord, rounds: 15 } as const

export const resourcePage: readonly Bench[] = [
  {
    ...nextFrame,
    name: 'from a letter in a resource with 20 fields until it is painted',
    bar: 2.5,
    async measured() {
      const page = await openResource()
      const time = await page.evaluate<number>(`timeOf(() => ${typeLetter()})`)
      // Applied after the time is taken, so that the next run does not start with an open draft.
      await page.getByTestId('apply-draft').click()
      return time
    },
  },
  {
    ...nextFrame,
    name: 'from the click on another resource with 20 fields to its page',
    bar: 4,
    measured: async () => clickResource(await openResource(), 'second'),
  },
  {
    ...nextFrame,
    name: 'from the click on other player data to its page',
    bar: 4,
    measured: changePlayerData,
  },
  { ...nextFrame, name: 'from "Apply" to page and tree', bar: 4, measured: applyDraft },
  {
    name: 'first paint of a resource with 20 fields and 3 actions',
    floorName: 'the same texts as plain elements',
    bar: 3,
    rounds: 9,
    floor: drawFields,
    measured: async () => clickResource(await openResource(), 'second'),
  },
]
