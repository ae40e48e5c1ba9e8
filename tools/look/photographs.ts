import type { Page } from 'playwright-core'

export type Photograph = {
  readonly name: string
  readonly sheet: string
  /** Brings the sheet into the state that is to be seen. */
  /** A page is also taken in a small window. */
  readonly isPage?: true
  readonly prepare?: (page: Page) => Promise<void>
}

const press =
  (...testIds: readonly string[]) =>
  async (page: Page) => {
    for (const testId of testIds) await page.getByTestId(testId).click()
  }

/** Each is taken in both schemes and in all languages. */
export const PHOTOGRAPHS: readonly Photograph[] = [
  { name: 'controls', sheet: 'controls' },
  { name: 'select', sheet: 'controls', prepare: press('select') },
  { name: 'searchable-select', sheet: 'controls', prepare: press('model-select') },
  { name: 'popover', sheet: 'controls', prepare: press('popover-trigger') },
  { name: 'statuses', sheet: 'statuses', prepare: (page) => page.getByTestId('badge-error').focus() },
  { name: 'states', sheet: 'states' },
  { name: 'tree', sheet: 'tree' },
  { name: 'calendars', sheet: 'calendars' },
  { name: 'form-dialog', sheet: 'dialogs', prepare: refusedForm },
  { name: 'form-dialog-model', sheet: 'dialogs', prepare: press('open-form', 'form-model') },
  { name: 'confirmation', sheet: 'dialogs', prepare: press('open-refused', 'delete-confirm') },
  { name: 'confirmation-checking', sheet: 'dialogs', prepare: press('open-checking') },
  { name: 'reading-dialog', sheet: 'dialogs', prepare: press('open-reading') },
  { name: 'toasts', sheet: 'toasts', prepare: press('raise') },
  { name: 'tabs-one', sheet: 'tabs-one', isPage: true },
  { name: 'tabs-three', sheet: 'tabs-three', isPage: true },
  { name: 'tabs-twelve', sheet: 'tabs-twelve', isPage: true },
  { name: 'tabs-home', sheet: 'tabs-home' },
  { name: 'line-unreadable', sheet: 'line-unreadable', isPage: true },
  { name: 'line-changed', sheet: 'line-changed' },
  { name: 'line-hidden', sheet: 'line-hidden' },
  { name: 'line-problems', sheet: 'line-problems', prepare: press('raise') },
  { name: 'line-versions', sheet: 'line-versions', isPage: true },
  { name: 'unsaved', sheet: 'unsaved', isPage: true, prepare: press('close-one') },
  { name: 'unsaved-saving', sheet: 'unsaved', prepare: press('close-slow', 'unsaved-save') },
  { name: 'unsaved-refused', sheet: 'unsaved', isPage: true, prepare: press('close-all', 'unsaved-save') },
  { name: 'unsaved-several', sheet: 'unsaved', prepare: press('close-all') },
  { name: 'unsaved-entries', sheet: 'unsaved', prepare: press('close-entries') },
  { name: 'unsaved-leaving', sheet: 'unsaved', prepare: press('navigate') },
  { name: 'menu', sheet: 'tabs-one', prepare: press('open-menu') },
  { name: 'start', sheet: 'start', isPage: true },
  {
    name: 'start-menu',
    sheet: 'start',
    isPage: true,
    prepare: (page) => page.getByRole('menubar').getByRole('menuitem').first().click(),
  },
]

async function refusedForm(page: Page): Promise<void> {
  await page.getByTestId('open-form').click()
  await page.getByTestId('form-id').fill('quest-rewards')
  await page.getByTestId('form-submit').click()
  await page.getByRole('alert').waitFor()
}
