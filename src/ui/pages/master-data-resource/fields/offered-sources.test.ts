/*
 * Checks which sources are offered for a field and in what order, for the model itself and for a
 * request. The offers are computed while the table is built; the test body compares their source
 * names.
 */
import { expect, test } from 'vitest'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { filledField } from './field-changes.ts'
import { offeredSources, sourcesOfWhole } from './offered-sources.ts'

/**
 * With no choices a property is still offered but marked as unavailable, which the comparison of
 * names does not show.
 */
const rows = { hasRows: true, choicesFor: () => [] }
const NO_ROWS = { ...rows, hasRows: false }
const path = BindingParameterPath.trusted('count')

/** A number of the model itself, or of the request of an action. */
const numberIn = (scope?: string) => filledField(scope, path, { kind: 'primitive', primitiveType: 'int32' })

// A field of the model gets a placeholder in the fourth case just because it has one already; the
// current source is appended last.
test.each([
  ['the model', offeredSources(numberIn(), 'static', rows), ['static', 'domainProperty', 'expression']],
  [
    'a request',
    offeredSources(numberIn('rootProgram'), 'static', rows),
    ['static', 'domainProperty', 'expression', 'placeholder'],
  ],
  ['a request without rows', offeredSources(numberIn('rootProgram'), 'static', NO_ROWS), ['static', 'placeholder']],
  ['the model that has a placeholder', offeredSources(numberIn(), 'placeholder', NO_ROWS), ['static', 'placeholder']],
  [
    'a list of the model',
    sourcesOfWhole('elements', 'elements', { ...numberIn(), hasProperty: true }),
    ['elements', 'domainProperty'],
  ],
  ['an object of a request', sourcesOfWhole('fields', 'fields', numberIn('rootProgram')), ['fields', 'placeholder']],
])('what can fill a field of %s', (_, offered, sources) => {
  expect(offered.map(({ source }) => source)).toEqual(sources)
})
