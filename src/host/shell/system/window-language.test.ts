/*
 * Checks that a window starts with the preferred language, that setting its own leaves the other
 * window alone, and that forgetting it brings the preferred one back.
 */
import { expect, test } from 'vitest'
import { createScriptedShell } from '#fixtures/scripted-shell.ts'
import { createWindowLanguages } from './window-language.ts'

test('the dialogs of each window speak its language until it closes', async () => {
  const shell = createScriptedShell()
  const [first, second] = [await shell.openWindow(), await shell.openWindow()]
  const { setWindowLanguage, textFor, forgetWindow } = createWindowLanguages('ja-JP')
  // Asks for the translators anew each time, as each keeps its language.
  const cancel = () => [first, second].map((window) => textFor(window)('dialogs:native.cancel'))

  expect(cancel()).toEqual(['キャンセル', 'キャンセル'])
  setWindowLanguage(first, 'ko')
  expect(cancel()).toEqual(['취소', 'キャンセル'])
  forgetWindow(first)
  expect(cancel()).toEqual(['キャンセル', 'キャンセル'])
})
