/*
 * Checks which name the lookup returns in each language and how it separates packages of one name.
 */
import { expect, test } from 'vitest'
import { LocalizedDisplay } from '#core/values/types/localized-display.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { buildPackageDisplayNameLookup } from './package-names.ts'

/**
 * The Korean label stands under "ko-KR" but must be found for "ko", and the blank English one must
 * count as missing, so that "shop" appears.
 */
const display = { ja: { label: 'ショップ' }, 'ko-KR': { label: '상점' }, en: { label: ' ' } }
const project = buildProject({ own: { display }, shop: { from: 'npm', display } })

// The package "own" keeps its name although it has a Korean label, because it is editable.
test.each([
  ['shop', 'ko', '상점'],
  ['shop', 'ja', 'ショップ'],
  ['shop', 'en', 'shop'],
  ['own', 'ko', 'own'],
  ['gone', 'ko', undefined],
])('%s is called in %s %s', (id, language, expected) => {
  expect(buildPackageDisplayNameLookup(project, language)(id)).toBe(expected)
})

test.each([
  ['en', ['Season (season)', 'Season (a-season)', 'Shop']],
  ['ja', ['Season（season）', 'Season（a-season）', 'Shop']],
])('packages of one name are told apart by their ids in %s', (language, expected) => {
  // "Season" and "season" differ in case, so the name does not equal the id and both packages get
  // their ids added.
  const names = { season: 'Season', 'a-season': 'Season', shop: 'Shop' }
  const packages = Object.entries(names).map(([id, name]) => ({
    id,
    name,
    isEditable: true,
    display: LocalizedDisplay.empty,
  }))
  const nameOf = buildPackageDisplayNameLookup(packages, language)
  expect(Object.keys(names).map(nameOf)).toEqual(expected)
})
