import type { Page } from 'playwright-core'

/** What every page with a header can be measured against: one word of it is another one in the next frame. */
export const changeWord = (page: Page): Promise<number> =>
  page.evaluate(`timeOf(() => { document.querySelector('[data-testid=page-back]').firstChild.data += '.' })`)

type Lines = {
  /** Selects the lines of the page. */
  readonly lines: string
  /** Selects the cells in a line. */
  readonly cells: string
  readonly columns: string
}

/** Draws all texts of the page anew, in elements that do nothing. */
export const drawPlainTexts = (page: Page, { lines, cells, columns }: Lines): Promise<number> =>
  page.evaluate(`(async () => {
    const rows = [...document.querySelectorAll('${lines}')].map((row) =>
      [...row.querySelectorAll('${cells}')].map((cell) => cell.querySelector('input, textarea')?.value ?? cell.textContent))
    const box = document.createElement('div')
    box.style.cssText = 'position: fixed; inset: 0; overflow: auto; background: white'
    const time = await timeOf(() => {
      for (const texts of rows) {
        const line = document.createElement('div')
        line.style.cssText = 'display: grid; grid-template-columns: ${columns}; height: 32px'
        for (const text of texts) line.append(Object.assign(document.createElement('span'), { textContent: text }))
        box.append(line)
      }
      document.body.append(box)
    })
    box.remove()
    return time
  })()`)
