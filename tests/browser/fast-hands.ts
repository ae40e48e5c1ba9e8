import type { CDPSession, Locator, Page } from 'playwright-core'
import { devtoolsSession } from './shared-browser.ts'

type Point = { readonly x: number; readonly y: number }

const KEYS = {
  Enter: { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13, text: '\r' },
  Tab: { key: 'Tab', code: 'Tab', windowsVirtualKeyCode: 9 },
  ArrowDown: { key: 'ArrowDown', code: 'ArrowDown', windowsVirtualKeyCode: 40 },
  F2: { key: 'F2', code: 'F2', windowsVirtualKeyCode: 113 },
} as const

/** Clicks and keys that wait for nothing: on a slow machine they stand in the queue of the page, one behind the other. */
export class FastHands {
  readonly #devtools: CDPSession
  #sent: Promise<unknown>[] = []

  private constructor(devtools: CDPSession) {
    this.#devtools = devtools
  }

  /** The page takes several times as long for everything from then on. */
  static async onSlow(page: Page): Promise<FastHands> {
    const devtools = await devtoolsSession(page)
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: 6 })
    return new FastHands(devtools)
  }

  /** Where a click meets it, also when it is drawn only after the click. */
  static async placeOf(element: Locator): Promise<Point> {
    const box = await element.boundingBox()
    if (box === null) throw new Error(`${element} is not shown`)
    return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
  }

  click(point: Point): this {
    const press = { ...point, button: 'left', clickCount: 1 } as const
    this.#sent.push(
      this.#devtools.send('Input.dispatchMouseEvent', { ...point, type: 'mouseMoved' }),
      this.#devtools.send('Input.dispatchMouseEvent', { ...press, type: 'mousePressed' }),
      this.#devtools.send('Input.dispatchMouseEvent', { ...press, type: 'mouseReleased' }),
    )
    return this
  }

  type(text: string): this {
    for (const letter of text) this.#press({ key: letter, text: letter })
    return this
  }

  press(...keys: readonly (keyof typeof KEYS)[]): this {
    for (const key of keys) this.#press(KEYS[key])
    return this
  }

  selectAll(): this {
    return this.#press({ key: 'a', code: 'KeyA', modifiers: 2, commands: ['selectAll'] })
  }

  /** As an input method does: each text takes the place of the one before, and the last one stays. */
  compose(...texts: readonly string[]): this {
    for (const text of texts) {
      const caret = { selectionStart: text.length, selectionEnd: text.length }
      this.#sent.push(this.#devtools.send('Input.imeSetComposition', { text, ...caret }))
    }
    this.#sent.push(this.#devtools.send('Input.insertText', { text: texts.at(-1) ?? '' }))
    return this
  }

  /** Until the page has taken all of it. */
  async rest(): Promise<void> {
    await Promise.all(this.#sent.splice(0))
  }

  #press(key: object): this {
    this.#sent.push(
      this.#devtools.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key }),
      this.#devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key, text: '' }),
    )
    return this
  }
}
