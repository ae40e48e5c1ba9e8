/*
 * Checks which repair is offered for the findings of a resource, from a whole project through
 * package validation to findingRepairOf. The projects are written in short form and built against
 * the real catalog. One test goes through the kinds of repair with and without the right to edit,
 * the other applies a repair and looks at the binding it leaves in the request.
 */
import { expect, test } from 'vitest'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { namedResource } from '#fixtures/short-form/resources.ts'
import { rowPropertiesOf } from './fields/binding-editing.ts'
import { findingRepairOf } from './finding-repair.ts'

/** Each row of a shop gives what the request says. */
const shopGiving = (item: string): ShortProject => ({
  game: {
    types: { Item: { properties: { label: 'string' } } },
    rows: { Item: { sword: { label: 'Sword' }, potion: { label: 'Potion' } } },
    masterData: {
      Inventory: namedResource('inventory/Namespace', 'inventory'),
      Bag: namedResource('inventory/SimpleInventoryModel', 'bag', 'Inventory'),
      Items: { model: 'inventory/SimpleItemModel', parent: 'Bag', mount: 'Item', bindings: { name: 'Item.id' } },
      Market: namedResource('exchange/Namespace', 'market'),
      Shown: {
        model: 'exchange/RateModel',
        parent: 'Market',
        mount: 'Item',
        bindings: { name: 'Item.id' },
        groups: {
          acquireActions: {
            action: 'KvxInventory:AcquireSimpleItemsByUserId',
            request: {
              namespaceName: 'static inventory',
              inventoryName: 'static bag',
              userId: 'static me',
              'acquireCounts[0].itemName': item,
              'acquireCounts[0].count': 'static 1',
            },
          },
        },
      },
    },
  },
})

/**
 * The type Item and its row belong to the package base, and game mounts them directly. That makes
 * the deployment refuse the mount path, which is the case for extending the type.
 */
const FOREIGN_ROWS: ShortProject = {
  base: { types: { Item: {} }, rows: { Item: { sword: {} } } },
  game: {
    on: ['base'],
    masterData: {
      Market: namedResource('exchange/Namespace', 'market'),
      Shown: { model: 'exchange/RateModel', parent: 'Market', mount: 'base.Item', bindings: { name: 'base.Item.id' } },
    },
  },
}

/**
 * Resources get their id from the short name, so Shown is found as md_Shown. Findings without a
 * repair drop out through the empty list, which leaves just the repairs in the order of their
 * findings.
 */
function repairsOf(short: ShortProject, isEditable = true) {
  const project = buildProject(short)
  const bound = requirePackage(project, PackageId.trusted('game'))
  const { pkg } = bound
  const resourceId = MasterDataResourceId.trusted('md_Shown')
  const resource = pkg.masterDataResources.get(resourceId) ?? expect.fail()
  const rows = rowPropertiesOf({ resource, bound }, { catalog, t: translateFindings })
  const details = collectPackageValidationDetails({ project, pkg, catalog })
  const findings = details.findingsOf({ kind: 'masterDataResource', packageId: pkg.id, resourceId })
  const place = { resource, rows, pkg, isEditable, catalog }
  return { resource, repairs: findings.flatMap((finding) => findingRepairOf(finding, place) ?? []) }
}

// The bag holds items named by Item.id, that is sword and potion. A request for "gold" matches
// neither, so an item of that name is to be added to the bag. Item.label gives "Sword" and
// "Potion", which do not exist as names, while the id of the same rows does, so the other property
// is offered instead of new items.
test.each<[string, ShortProject, object]>([
  [
    'an item that nothing is called',
    shopGiving('static gold'),
    {
      kind: 'add',
      request: { location: { parentResourceId: 'md_Bag' }, modelName: 'SimpleItemModel', wantedName: 'gold' },
    },
  ],
  [
    'names that players see',
    shopGiving('Item.label'),
    { kind: 'useProperty', source: { terminal: { propertyId: 'id' } } },
  ],
  ['rows of another package', FOREIGN_ROWS, { kind: 'extendType', rows: { kind: 'mountThroughNewOverlay' } }],
])('%s', (_, project, repair) => {
  // Matching against an array also compares its length, so exactly one repair must come out. The
  // same project without the right to edit must give none.
  expect(repairsOf(project).repairs).toMatchObject([repair])
  expect(repairsOf(project, false).repairs).toEqual([])
})

test('the other property is read in the request that had the names', () => {
  const { resource, repairs } = repairsOf(shopGiving('Item.label'))
  const [repair] = repairs
  // Points to the first program of acquireActions, the only one that shopGiving writes.
  const scope = {
    kind: 'actionProperty',
    propertyName: KvxPropertyName.trusted('acquireActions'),
    programIndex: 0,
  } as const
  // A repair of another kind leaves the resource as it is. The expectation below then fails, since
  // the request still reads the label.
  const changed = repair?.kind === 'useProperty' ? repair.change(resource) : resource
  const program = MasterDataResource.programAt(changed, scope)
  const path = BindingParameterPath.trusted('acquireCounts[0].itemName')
  expect(program?.kind === 'concrete' && program.requestBindings.getPreferredByParameterName(path)).toMatchObject({
    source: { terminal: { propertyId: 'id' } },
  })
})
