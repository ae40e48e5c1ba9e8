import { expect, test } from 'vitest'
import { placeOf } from '#core/validation/packages/place-of.ts'
import { CELLS, cellFinding } from '#fixtures/findings/cell-samples.ts'
import { findingUrl } from './finding-fields.ts'
import { placeUrl } from './finding-places.ts'

test('a reference to a hidden row leads to where the row can be shown again', () => {
  const finding = cellFinding(CELLS.refTargetNotSent)
  const hidden = findingUrl(finding, { isAdded: () => false })
  expect(hidden).toBe('/master-data/season/dt_Quest?owner=quests&row=1-9')
  expect(findingUrl(finding, { isAdded: () => true })).toBe(placeUrl(placeOf(finding)))
})
