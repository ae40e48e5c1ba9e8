import { expect, test } from 'vitest'
import { buildProject } from '#fixtures/project-builder.ts'
import { buildPackageDisplayNameLookup } from './package-names.ts'

const display = { ja: { label: 'ショップ' }, 'ko-KR': { label: '상점' }, en: { label: ' ' } }
const project = buildProject({ own: { display }, shop: { from: 'npm', display } })

test.each([
  ['shop', 'ko', '상점'],
  ['shop', 'ja', 'ショップ'],
  ['shop', 'en', 'shop'],
  ['own', 'ko', 'own'],
  ['gone', 'ko', undefined],
])('%s is called in %s %s', (id, language, expected) => {
  expect(buildPackageDisplayNameLookup(project, language)(id)).toBe(expected)
})
