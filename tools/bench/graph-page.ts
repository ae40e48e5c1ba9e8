import type { Page } from 'playwright-core'
import type { Bench } from './ratio.ts'

/** Keeps what the layout was asked last, so that it can be asked again alone. */
export const GRAPH_PAGE = `
  globalThis.post ??= Worker.prototype.postMessage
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

type Picture = {
  /** Such as "the relations of a package with 200 things". */
  readonly name: string
  /** The page with another picture. */
  readonly openOther: () => Promise<Page>
  /** Both arguments of `timeOf`: what asks for the picture, and whether it is there. */
  readonly show: string
}

/** How long people wait for a picture, and whether the window answers meanwhile. */
export const pictureBenches = ({ name, openOther, show }: Picture): readonly Bench[] => [
  {
    name: `from the click to ${name}`,
    floorName: 'their layout in a warm worker',
    bar: 2,
    rounds: 9,
    async floor() {
      const page = await openOther()
      await page.evaluate<number>(`timeOf(${show})`)
      return page.evaluate<number>('layoutAgain()')
    },
    measured: async () => (await openOther()).evaluate<number>(`timeOf(${show})`),
  },
  {
    name: `the longest freeze while placing and drawing ${name}`,
    floorName: 'the next frame',
    bar: 6,
    rounds: 9,
    floor: async () => (await openOther()).evaluate<number>('timeOf(() => {})'),
    measured: async () => (await openOther()).evaluate<number>(`longestFreeze(${show})`),
  },
]
