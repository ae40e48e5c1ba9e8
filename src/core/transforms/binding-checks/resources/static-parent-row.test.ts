/*
 * Checks how the fields of one resource are split into fixed values and unknown names.
 */
import { expect, test } from 'vitest'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { staticParentRow } from './static-parent-row.ts'

test('fields are the same in all entries where they are fixed or nothing fills them', () => {
  const project = buildProject({
    game: {
      masterData: {
        Items: {
          model: 'shop/ItemModel',
          bindings: {
            name: 'Item.code',
            kind: 'static single',
            bundleSize: { kind: 'skip' },
            'replacedItemId.{itemName}': 'static sword',
          },
        },
      },
    },
  })
  const [items] = [...project].flatMap((pkg) => pkg.masterDataResources.toArray())
  const model = items && smallCatalog.getModelFor(items.location)
  // `bundleSize` is in neither part, since a skipped binding surely leaves it unfilled;
  // `replacedItemId` is unknown because only a place inside it is bound, though by a static value.
  expect(items && model && staticParentRow(items, model)).toEqual({
    row: { kind: 'single' },
    unknownFields: new Set(['name', 'replacedItemId']),
  })
})
