import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { savedProjectFolder } from '#fixtures/project-folders.ts'
import type { Bench } from './ratio.ts'
import { openRealWindow, type RealWindow } from './real-window.ts'

const GIFTS_PER_ROW = 7

/** Each row takes 18 lines of the template. */
const shopOf = (rows: number): ShortPackage => ({
  types: { Offer: { properties: { price: 'int32' } } },
  rows: { Offer: Object.fromEntries(Array.from({ length: rows }, (_, index) => [`offer_${index}`, {}])) },
  transforms: {
    giveAll: {
      outputs: Array.from({ length: GIFTS_PER_ROW }, (_, index) => ({
        action: 'KvxInventory:AcquireItemSetByUserId',
        request: {
          namespaceName: 'static items',
          inventoryName: 'static bag',
          itemName: `static gift_${index}`,
          acquireCount: 'static 1',
          userId: { kind: 'placeholder', value: '{userId}' },
        },
      })),
    },
  },
  masterData: {
    Shop: { model: 'exchange/Namespace', bindings: { name: `static shop_${rows}` } },
    Offers: {
      model: 'exchange/RateModel',
      parent: 'Shop',
      mount: 'Offer',
      bindings: { name: 'Offer.id' },
      groups: { acquireActions: { transform: 'giveAll' } },
    },
  },
})

const PACKAGES = { long: shopOf(10_000), short: shopOf(10), other: shopOf(1) }

let window: Promise<RealWindow> | undefined

export const closeTemplateWindow = async (): Promise<void> => (await window)?.close()

async function openWindow(): Promise<RealWindow> {
  const opened = await openRealWindow([await savedProjectFolder(buildProject(PACKAGES))])
  const { page } = opened
  await page.getByTestId('recent-projects').getByRole('button').first().click()
  await page.getByTestId('nav-deploy').click()
  await page.getByTestId('deploy-packages').waitFor()
  await page.evaluate(
    `painted(() => !document.querySelector('[data-testid=deploy-packages]').textContent.includes('Preparing'))`,
  )
  // The texts are written after the templates.
  await page.waitForTimeout(2000)
  return opened
}

async function showTemplate(id: keyof typeof PACKAGES): Promise<number> {
  window ??= openWindow()
  const { page } = await window
  return page.evaluate(`timeOf(
    () => document.querySelector('[data-testid=deploy-package-${id}] a').click(),
    () =>
      document.querySelector('h1').textContent === '${id}' &&
      document.querySelector('[data-testid=template-text]') !== null,
  )`)
}

async function showAfterOther(id: 'long' | 'short'): Promise<number> {
  await showTemplate('other')
  return showTemplate(id)
}

export const templateText: Bench = {
  name: 'first paint of a template with 180,000 lines',
  floorName: 'one with 200 lines',
  bar: 3,
  rounds: 9,
  floor: () => showAfterOther('short'),
  measured: () => showAfterOther('long'),
}
