import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { deployReads, masterDataId } from '#fixtures/deploy-reads.ts'
import { warningsByStoredRow } from './warnings-by-stored-row.ts'

test('a warning that names only an id belongs to no row when two packages use the id', () => {
  const reads = deployReads({
    core: {
      types: { Item: { properties: {} } },
      rows: { Item: { sword: {}, axe: {} } },
      masterData: { Items: { model: 'guild/GuildModel', mount: 'Item' } },
    },
  })
  const resourceId = masterDataId('Items')
  const [sword, axe] = reads.resource('Items').rows
  if (sword?.origin === undefined || axe === undefined) throw new Error('Both rows have an author')
  const elsewhere = { ...sword, origin: { ...sword.origin, authorPackageId: PackageId.trusted('season') } }
  const rows = [sword, elsewhere, axe].map((sourceRow) => ({
    resourceId,
    instanceId: sourceRow.instance.id,
    sourceRow,
  }))
  const warnings = ['sword', 'axe'].map((instanceId) => ({ kind: 'propertyNotFound', resourceId, instanceId }))
  expect([...warningsByStoredRow(rows, warnings).values()]).toEqual([[warnings[1]]])
})
