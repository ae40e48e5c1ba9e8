/*
 * Checks when an ID can fill a field of whole numbers. Each case builds a small project with its
 * own row IDs, mounts a resource on Offer and turns the options for maxCapacity into texts such as
 * "id on", so that the expectations stay readable.
 */
import { expect, test } from 'vitest'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { rowPropertiesOf } from './binding-editing.ts'
import { propertyOptions } from './property-options.ts'

/** What a field can take from offers, and whether it is on. */
function offeredIn(items: readonly string[], offers: readonly string[], primitiveType: PrimitiveType) {
  // An offer refers to an item, so a resource mounted on Offer reaches two IDs: id of the offer
  // and item.id of the item.
  const project = buildProject({
    game: {
      types: {
        Item: { properties: { weight: 'int32' } },
        Offer: { properties: { item: 'ref Item', count: 'int32', title: 'string' } },
      },
      rows: {
        Item: Object.fromEntries(items.map((id) => [id, {}])),
        Offer: Object.fromEntries(offers.map((id) => [id, {}])),
      },
      masterData: {
        Main: { model: 'inventory/Namespace', bindings: { name: 'static main' } },
        Items: { model: 'inventory/InventoryModel', parent: 'Main', mount: 'Offer', bindings: { name: 'Offer.id' } },
      },
    },
  })
  const bound = requirePackage(project, PackageId.trusted('game'))
  // expect.fail throws, which leaves resource defined for the lines below.
  const resource = bound.pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Items')) ?? expect.fail()
  const t = translateFindings
  const path = BindingParameterPath.trusted('maxCapacity')
  const field = { path, type: { kind: 'primitive', primitiveType }, fillsModelRow: true } as const
  return propertyOptions(field, rowPropertiesOf({ resource, bound }, { catalog, t }), { project, t }).map(
    ({ label, isDisabled = false }) => `${label} ${isDisabled ? 'off' : 'on'}`,
  )
}

// One ID that does not fit turns the whole property off: gold switches off item.id while the offer
// 10 keeps id on. The ID 02 is refused for its leading zero, and 99999999999 is above the int32
// limit of 2147483647 but fits into int64.
test.each<[string, readonly string[], readonly string[], PrimitiveType, readonly string[]]>([
  ['all rows have numbers', ['1', '2'], ['10'], 'int32', ['id on', 'item.id on']],
  ['one row has none', ['1', 'gold'], ['10'], 'int32', ['id on', 'item.id off']],
  ['one is no number as it is written', ['1'], ['1', '02'], 'int32', ['id off', 'item.id on']],
  ['one is too large', ['1'], ['99999999999'], 'int32', ['id off', 'item.id on']],
  ['the field takes one as large', ['1'], ['99999999999'], 'int64', ['id on', 'item.id on']],
])('a field of whole numbers can take an ID where %s', (_, items, offers, type, expected) => {
  // Matches both "id on" and "item.id off", as the dot is a word boundary too, and drops options
  // such as count or title.
  const ids = offeredIn(items, offers, type).filter((option) => /\bid /.test(option))
  expect(ids).toEqual(expected)
})
