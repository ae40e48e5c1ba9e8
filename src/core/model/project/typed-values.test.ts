/*
 * Checks that the list of fixed values is remembered for a structure: an edit of a row hands back
 * the very same object, whereas renaming a property gives another, so identity and not equality is
 * compared.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { largeProject, largeProjectType, withPriceInFirstRow, withPriceRenamed } from '#fixtures/large-project.ts'
import { typedValuesOf } from './typed-values.ts'

test('fixed values are looked for anew after an edit of a type, but not of a row', () => {
  const packageId = PackageId.trusted('p2')
  const project = largeProject({ packages: 4, types: 12, rows: 24 })
  const values = typedValuesOf(packageId, project)
  const type = largeProjectType(2, 2)
  expect(typedValuesOf(packageId, withPriceInFirstRow(project, type, 7))).toBe(values)
  expect(typedValuesOf(packageId, withPriceRenamed(project, type, 'cost'))).not.toBe(values)
})
