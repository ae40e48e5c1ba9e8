import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { collectUnsentRowIssues, disputedCells } from './unsent-rows.ts'

test('each package that gives a row another value finds the cell marked, with what the others write there', () => {
  const changing = (price: number) => ({ on: ['shop'], changes: { 'shop.Item': { sword: { price } } } })
  const project = buildProject({
    shop: { types: { Item: { properties: { price: 'int32' } } }, rows: { Item: { sword: { price: 5 } } } },
    summer: changing(4),
    winter: changing(3),
  })
  const type: PackageTypeKey = { packageId: PackageId.trusted('shop'), domainTypeId: DomainTypeId.trusted('dt_Item') }
  const cellsIn = (id: string) => disputedCells(requirePackage(project, PackageId.trusted(id)), type)
  const values = [
    { packageId: 'summer', value: 4 },
    { packageId: 'winter', value: 3 },
  ]
  expect(cellsIn('winter')).toMatchObject([{ instanceId: 'sword', propertyName: 'price', cause: { values } }])
  expect(cellsIn('summer')).toEqual(cellsIn('winter'))
  expect(cellsIn('shop')).toEqual([])
})

test('rows of a dependency that the project lacks have nothing wrong besides', () => {
  const rowsOfShop = (on: readonly string[]) => {
    const project = buildProject({
      event: { on, rows: { 'shop.Item': { axe: {} } }, changes: { 'shop.Item': { sword: { price: 4 } } } },
    })
    return collectUnsentRowIssues(requirePackage(project, PackageId.trusted('event'))).unhostedRows
  }
  expect(rowsOfShop(['shop'])).toEqual([])
  expect(rowsOfShop([])).not.toEqual([])
})
