import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { varnRequirement, versionRangeAdmits } from './version-requirement.ts'

test.each(['2026.11.11', '>=2026.11', '>=2026.11.11-beta.1', '>= 2026.11.11', '>=v2026.11.11', '>='])(
  '%j is no requirement on the application',
  (text) => {
    expect(varnRequirement.parse(text)).toMatchObject({
      error: {
        message: `"${text}" is not a KVX Varn requirement; write >= and a release, as in >=2026.11.11`,
      },
    })
  },
)

test('a requirement is written as it was read', () => {
  const requirement = Result.unwrap(varnRequirement.parse('>=2026.11.11'))
  expect(requirement).toEqual({ minimum: '2026.11.11' })
  expect(varnRequirement.text(requirement)).toBe('>=2026.11.11')
})

test.each([
  ['>=2026.12.1', { minimum: '2026.12.1' }],
  ['>=2026.11.20', undefined],
  ['>=2026.9.30', undefined],
  ['newest', undefined],
  [{ minimum: '2030.1.1' }, undefined],
  [undefined, undefined],
])('with release 2026.11.20 running, %j leaves %j unmet', (value, unmet) => {
  expect(varnRequirement.unmetBy(value, '2026.11.20')).toEqual(unmet)
})

test('of two requirements the higher release counts, not the later text', () => {
  const [october, september] = [{ minimum: '2026.10.1' }, { minimum: '2026.9.1' }]
  expect(varnRequirement.stricter(september, october)).toBe(october)
  expect(varnRequirement.stricter(october, september)).toBe(october)
  expect(varnRequirement.stricter(undefined, september)).toBe(september)
  expect(varnRequirement.stricter(undefined, undefined)).toBeUndefined()
})

test.each([
  ['^1.2.0', '1.9.0', true],
  ['^1.2.0', '2.0.0', false],
  ['^1.2.0', '1.3.0-beta.1', false],
  ['*', '1.0.0', true],
  ['any', '1.0.0', false],
])('the range %s admits version %s: %s', (range, version, admits) => {
  expect(versionRangeAdmits(range, version)).toBe(admits)
})
