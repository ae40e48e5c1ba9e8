import { expect, test } from 'vitest'
import { removeDependency } from '#core/model/project/edits/project-package-edits.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { namedResource } from '#fixtures/short-form/resources.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { newErrors } from './new-errors.ts'

test('only the errors that an edit brings are told', () => {
  const before = buildProject({
    base: { types: { Item: {} } },
    event: {
      on: ['base'],
      overlays: { Item: { of: 'base.Item' } },
      types: { Prize: { key: ['code'] } },
    },
  })
  const event = PackageId.trusted('event')
  const edit = { project: before, packageId: event, dependencyPackageId: PackageId.trusted('base') }
  const after = Result.unwrap(removeDependency(edit)).project
  const errors = newErrors({ before, after, catalog: smallCatalog }, event)
  expect(errors.map(({ subject }) => subject)).toEqual([
    { kind: 'domainType', packageId: 'event', domainTypeId: 'dt_Item' },
  ])
})

test('what another error has kept a deployment from finding is no error that its deletion brings', () => {
  const items = { model: 'inventory/SimpleItemModel', parent: 'Bag', mount: 'Item', bindings: { name: 'Item.id' } }
  const stored = {
    types: { Item: {} },
    rows: { Item: { sword: {} } },
    masterData: {
      Inventories: namedResource('inventory/Namespace', 'inventories'),
      WithoutCapacity: namedResource('inventory/InventoryModel', 'slots', 'Inventories'),
      Bag: namedResource('inventory/SimpleInventoryModel', 'bag', 'Inventories'),
      Items: items,
    },
  }
  const before = buildProject({ game: { ...stored, masterData: { ...stored.masterData, SameItems: items } } })
  const edit = { before, after: buildProject({ game: stored }), catalog: realCatalog }
  expect(newErrors(edit, PackageId.trusted('game'))).toEqual([])
})
