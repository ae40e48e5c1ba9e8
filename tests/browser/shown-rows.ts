import type { Page } from 'playwright-core'

export const cell = (page: Page, text: string) => page.locator('.grid-row').getByText(text, { exact: true }).first()

/** Without the row numbers. */
export const tableOf = async (page: Page): Promise<readonly string[]> =>
  (await page.locator('.grid-row').allInnerTexts()).map((row) => row.split('\n').slice(1).join(' '))

export async function press(page: Page, ...keys: readonly string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key)
}

export const copyText = (page: Page, text: string): Promise<void> =>
  page.evaluate((copied) => navigator.clipboard.writeText(copied), text)
