/*
 * Builds small projects in which the text "gold" stands in several places and checks which of them
 * are reported once no row of `base.Kind` has that id. Most tests compare places as readable text
 * through `placesIn`; the last one compares page addresses, since only these show the way into
 * nested calls. What is missing from an expected list matters as much as what is in it.
 */
import { expect, test } from 'vitest'
import { placeText, placeUrl } from '#core/messages/findings/finding-places.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { emptyUiComponentItem } from '#core/model/ui-components/component-item.ts'
import { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import { EditedRows } from '#fixtures/grid-edits.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { marketResources, takes } from '#fixtures/shop-resources.ts'
import { directSourceOf, transformTargetOf } from '#fixtures/short-form/references.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { remainingIds } from './remaining-ids.ts'

const t = await strictTranslator('en')
const { type } = new EditedRows('base.Kind', 'base')

/**
 * The item model is mounted once for the rows of `Item`, and the extra bindings decide which
 * properties master data reads. With `metadata: 'Item.note'`, a text in `note` counts, while one
 * in a property that is not bound does not.
 */
const sent = (properties: Readonly<Record<string, string>>) => ({
  Items: { model: 'inventory/Namespace', bindings: { name: 'static items' } },
  List: { model: 'inventory/SimpleInventoryModel', parent: 'Items', bindings: { name: 'static list' } },
  Rows: {
    model: 'inventory/SimpleItemModel',
    parent: 'List',
    mount: 'Item',
    bindings: { name: 'Item.id', ...properties },
  },
})

/** Where "gold" stands after the row has another id. */
function placesIn(packages: ShortProject): readonly string[] {
  // `Kind` has no rows here, so "gold" is an id that nobody holds. A test that passes its own
  // `base` replaces this one whole and has to declare `Kind` again.
  const project = buildProject({ base: { types: { Kind: {} } }, ...packages })
  const names = findingNamesOf({ project, catalog, t, language: 'en', reader: 'window' })
  const moves = [{ type, oldId: DomainTypeInstanceId.trusted('gold') }]
  return remainingIds(moves, { project, catalog }).map(({ place }) => placeText(place, names, 'project'))
}

test('a former id is found wherever it is the whole of a text that the game gets', () => {
  const places = placesIn({
    game: {
      on: ['base'],
      // Packages from elsewhere count too: nobody can edit them.
      from: 'npm',
      types: {
        Item: {
          delegatedActions: [
            {
              methodName: 'Use',
              targetActionKey: 'KvxInventory:ItemSet:Consume',
              targetResource: { sourcePackageId: 'game', resourceKind: 'masterData', resourceId: 'md_Rows' },
              parameterOverrides: [{ parameterName: 'itemName', source: { kind: 'static', value: 'gold' } }],
            },
          ],
          properties: {
            note: 'string',
            unread: 'string',
            kind: 'ref Kind',
            offers: { elements: { note: 'string' } },
          },
        },
      },
      rows: { Item: { sword: { note: 'gold', unread: 'gold', kind: 'gold' }, axe: { note: 'gold coin' } } },
      transforms: {
        pay: { category: 'consume', parameters: { word: 'string' }, outputs: [takes('static gold', 'static 5')] },
        payMore: { category: 'consume', outputs: [{ transform: 'pay', arguments: { word: 'static gold' } }] },
      },
      components: {
        Item: [
          {
            ...emptyUiComponentItem('buttonAction'),
            name: 'Use gold',
            arguments: [{ parameterName: 'itemName', source: { kind: 'literal', value: 'gold' } }],
          },
          { ...emptyUiComponentItem('label'), name: 'Title', source: { kind: 'literal', value: 'gold' } },
        ],
      },
      masterData: {
        ...sent({ metadata: 'Item.note' }),
        Gold: { model: 'lottery/Namespace', bindings: { name: 'static gold' } },
      },
    },
  })
  // The order is that of the searches: typed values, resources, transforms, methods, components,
  // cells. Left out are "gold coin", which is more than the id, `unread`, which no resource takes,
  // the label, which only shows its text, and the cell `kind`, which is a reference and no text.
  expect(places).toEqual([
    'game › payMore › Output 1 › word',
    'game › gold › Namespace name',
    'game › pay › Output 1 › Item name',
    'game › Item',
    'game › Item › Use gold',
    'game › Item › sword › note',
  ])
})

// The id sits inside the request of an action here, so the search has to go down into the object
// to reach `itemName`.
test('a price in a cell names the goods that it takes', () => {
  const price = {
    action: 'KvxInventory:ConsumeItemSetByUserId',
    request: { namespaceName: 'items', inventoryName: 'bag', userId: '#{userId}', itemName: 'gold', consumeCount: 5 },
  }
  // Both properties hold the same price, but the resource takes only `Offer.price`, so `unread`
  // must not be reported. The row `second` has no values and must not disturb the search.
  const places = placesIn({
    game: {
      on: ['base'],
      types: { Offer: { properties: { price: 'consumeAction', unread: 'consumeAction' } } },
      rows: { Offer: { first: { price, unread: price }, second: {} } },
      masterData: marketResources({
        consumeActions: { kind: 'domainProperty', source: directSourceOf('Offer.price') },
      }),
    },
  })
  expect(places).toEqual(['game › Offer › first › price'])
})

// The two projects differ only in the row `gold` of `Kind`. Without it the note of the sword is
// reported; with it the id is still in use, the list of former ids is empty and nothing is
// searched for.
test('a text says nothing of a row while another one has its id', () => {
  const types = { Kind: {}, Item: { properties: { note: 'string' } } }
  const rows = { Item: { sword: { note: 'gold' } } }
  const masterData = sent({ metadata: 'Item.note' })
  expect(placesIn({ base: { types, rows, masterData } })).toHaveLength(1)
  expect(placesIn({ base: { types, rows: { ...rows, Kind: { gold: {} } }, masterData } })).toEqual([])
})

test('the way to a text in a call leads to its own argument', () => {
  const word = (value: string) => ({ parameterName: 'word', source: { kind: 'static', value } })
  const call = (transformId: string, argument: object) => ({
    target: transformTargetOf(transformId, 'base'),
    arguments: [argument],
  })
  // A call that is itself the argument of another call: "gold" is the word of the inner `pay`, not
  // of the outer one.
  const inner = { kind: 'actionTransformRef', invocation: call('pay', word('gold')) }
  const parameters = { word: 'string' }
  const project = buildProject({
    base: {
      types: { Kind: {} },
      transforms: {
        pay: { category: 'consume', parameters, outputs: [takes('word', 'static 5')] },
      },
      masterData: {
        Market: { model: 'exchange/Namespace', bindings: { name: 'static market' } },
        Rates: {
          model: 'exchange/RateModel',
          parent: 'Market',
          groups: {
            consumeActions: {
              kind: 'transformEntries',
              entries: [
                call('pay', word('iron')),
                call('pay', word('gold')),
                call('pay', { parameterName: 'word', source: inner }),
              ],
            },
          },
        },
      },
    },
  })
  const moves = [{ type, oldId: DomainTypeInstanceId.trusted('gold') }]
  const ways = remainingIds(moves, { project, catalog }).map(({ place, field }) => placeUrl(place, field))
  const page = '/packages/base/master/md_Rates'
  // Entries count from 0, so the second and third are meant, and "iron" in the first yields
  // nothing. The scope of the third goes on with `word`, the argument of the outer call that holds
  // the inner one; `path` then names the argument of the inner call. Without that extra step the
  // address would lead to the outer argument.
  expect(ways).toEqual([
    `${page}?scope=consumeActions%2F0%2F1&path=word`,
    `${page}?scope=consumeActions%2F0%2F2%2Fword&path=word`,
  ])
})
