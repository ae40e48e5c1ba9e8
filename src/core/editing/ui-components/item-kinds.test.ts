/*
 * Checks for each listed item kind that the menu name used by code generation equals the English
 * text of the window.
 */
import { expect, test } from 'vitest'
import { MENU_NAMES } from '#codegen/templates/components/ui-component.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { UI_ITEM_KINDS } from './item-kinds.ts'

test.each(UI_ITEM_KINDS)('the menu of Unity says what the window says: %s', (kind) => {
  expect(MENU_NAMES[kind]).toBe(translateEnglish(`pages:uiComponent.kind.${kind}`))
})
