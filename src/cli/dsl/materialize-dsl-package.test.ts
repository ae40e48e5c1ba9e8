import { expect, test } from 'vitest'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import { Result } from '#core/values/result.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import type { IdLedger } from './ledger/id-ledger.ts'
import { materializeDslPackage } from './materialize-dsl-package.ts'
import { defineDomainType, row } from './module/definitions.ts'
import { Prop } from './module/property-spec.ts'
import { createDefinePackage } from './records/define-package.ts'

const definePackage = createDefinePackage(realCatalog)
const Item = defineDomainType('Item', { properties: { name: Prop.localizedString().required(), stack: Prop.int64() } })
const ledger: IdLedger = { retired: new Map(), random: new Map(), deterministicOverrides: new Map() }
const header = { id: 'goods', version: '1.0.0' }
const options = { ledger, scriptPath: 'dsl/index.ts' }

test('a type with a row becomes a package of the project', async () => {
  const gold = row(Item, 'gold', { name: { en: 'Gold' }, stack: 5 })
  const definition = definePackage({ ...header, domainTypes: [Item], instances: [gold] })
  const { package: made } = Result.unwrap(await materializeDslPackage(definition, options))
  const { domainTypes, authoredInstances } = packageToSnapshotDto(made)
  expect(domainTypes).toMatchObject([{ name: 'Item', declared: [{ name: 'name' }, { name: 'stack' }] }])
  expect(authoredInstances).toMatchObject([{ id: 'gold' }])
})
