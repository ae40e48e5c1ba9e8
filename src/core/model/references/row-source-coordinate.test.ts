import { expect, test } from 'vitest'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { RowSourceCoordinate } from './row-source-coordinate.ts'

const type = (packageId: string) => ({
  packageId: PackageId.trusted(packageId),
  domainTypeId: DomainTypeId.trusted('dt_Shop'),
})
const [shelves, goods] = [PropertyId.trusted('prop_shelves'), PropertyId.trusted('prop_goods')]
const goodsOfShops: RowSourceCoordinate = {
  kind: 'inlineElement',
  hostType: type('base'),
  declaringHost: type('event'),
  propertyPath: [shelves, goods],
}

test('elements lie in the elements or rows one level up', () => {
  const shelvesOfShops = RowSourceCoordinate.parentOf(goodsOfShops)
  expect(shelvesOfShops).toEqual({ ...goodsOfShops, propertyPath: [shelves] })
  const shops = shelvesOfShops && RowSourceCoordinate.parentOf(shelvesOfShops)
  expect(shops).toEqual({ kind: 'ordinary', type: type('base') })
  expect(shops && RowSourceCoordinate.parentOf(shops)).toBeUndefined()
})

test('lists of one path that different types declare are different row sources', () => {
  const declaredByHost = { ...goodsOfShops, declaringHost: type('base') }
  expect(RowSourceCoordinate.equals(goodsOfShops, { ...goodsOfShops })).toBe(true)
  expect(RowSourceCoordinate.equals(goodsOfShops, declaredByHost)).toBe(false)
})
