import { expect, test } from 'vitest'
import { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import { DomainTypeInstanceId, PropertyId } from '#core/values/names/identifiers.ts'
import { DiagnosticIndex } from './diagnostic-index.ts'

const [a, name, price] = [DomainTypeInstanceId.trusted('a'), PropertyId.trusted('name'), PropertyId.trusted('price')]
const rowKey = AuthoredValueRowKey.trusted('row_a')
const stored = { instanceId: a, rowKey, propertyId: name }
const changed = { instanceId: a, propertyId: price }
const index = new DiagnosticIndex([stored, changed])

test('a row key finds only what is told of that very row, its ID all of it', () => {
  expect(index.row(a)).toEqual([stored, changed])
  expect(index.row(a, rowKey)).toEqual([stored])
  expect(index.cell(a, price)).toEqual([changed])
  expect(index.cell(a, price, rowKey)).toEqual([])
})

test('all lookups without a hit give the same list, so that nothing is drawn again for it', () => {
  expect(index.row(a, AuthoredValueRowKey.trusted('row_b'))).toBe(index.cell(a, PropertyId.trusted('other')))
})
