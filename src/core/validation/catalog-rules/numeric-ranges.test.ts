/*
 * Checks `numbersOutOfRange` alone, with a range made by hand instead of one from a catalog.
 */
import { expect, test } from 'vitest'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { numbersOutOfRange } from './numeric-ranges.ts'

// With bounds 1 and 100, 5 passes, 'x' is no number and is passed over, and 200 is told at index
// 2. The same 200 as a single value gives nothing.
test.each<[string, unknown, readonly object[]]>([
  ['of a list one by one', [5, 'x', 200], [{ index: 2, demand: { bound: 'maximum', limit: 100, value: 200 } }]],
  ['not of a single number', 200, []],
])('numbers are held against their bounds: %s', (_, steps, expected) => {
  const project = buildProject({
    game: { types: { Item: { properties: { steps: 'int32[]' } } }, rows: { Item: { sword: { steps } } } },
  })
  const [pkg] = project
  const type = pkg && project.typeIndex.resolvedTypeInPackage(pkg, DomainTypeId.trusted('dt_Item'))
  const [row] = pkg?.authoredInstances ?? []
  if (pkg === undefined || type === undefined || row === undefined) throw new Error('The game has an item')
  const bounded = { propertyId: PropertyId.trusted('prop_steps'), fieldName: KvxPropertyName.trusted('steps') }
  const sent = { getValue: (id: PropertyId) => row.values.get(id) }
  const range = { ...bounded, minimum: 1, maximum: 100 }
  const found = numbersOutOfRange([range], sent, type.resolved.effectiveProperties, pkg.id)
  // Only the listed keys are compared, but the number of findings has to match.
  expect(found).toMatchObject(expected)
})
