import { expect, test } from 'vitest'
import { commandOf, shortcutText } from './shortcuts.ts'

const NO_MODIFIERS = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false }
const S = 83
const TAB = 9

test.each([
  ['Ctrl+S', { keyCode: S, ctrlKey: true }, false, 'saveProject'],
  ['Cmd+S on macOS', { keyCode: S, metaKey: true }, true, 'saveProject'],
  ['Ctrl+S on macOS, which moves the cursor', { keyCode: S, ctrlKey: true }, true, undefined],
  ['S alone', { keyCode: S }, false, undefined],
  ['Ctrl+Alt+S, which types a letter on some keyboards', { keyCode: S, ctrlKey: true, altKey: true }, false, undefined],
  ['Ctrl+Tab', { keyCode: TAB, ctrlKey: true }, true, 'nextProject'],
  ['Ctrl+Shift+Tab', { keyCode: TAB, ctrlKey: true, shiftKey: true }, false, 'previousProject'],
  ['Ctrl+PageUp', { keyCode: 33, ctrlKey: true }, false, 'previousProject'],
])('%s', (_, press, onMac, command) => {
  expect(commandOf({ ...NO_MODIFIERS, ...press }, onMac)).toBe(command)
})

test('keys are shown as they are labelled', () => {
  expect([shortcutText('saveProject', false), shortcutText('previousProject', false)]).toEqual([
    'Ctrl+S',
    'Ctrl+Shift+Tab',
  ])
  expect(shortcutText('closeProject', true)).toBe('⌘W')
})
