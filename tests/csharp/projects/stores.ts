/** Offers in the windows of stores: rows by several keys, whose records lie inside those of a place in the window. */
import { buildProject } from '#fixtures/project-builder.ts'
import { bindingFromAbove } from '#fixtures/short-form/references.ts'
import { namedResource } from '#fixtures/short-form/resources.ts'

const always = (type: string) => ({ type, requirement: { kind: 'always' } })

export const storesProject = buildProject(
  {
    game: {
      types: {
        Store: { properties: { title: 'string' } },
        Deal: { properties: { title: 'string' } },
        Post: { properties: { title: 'string' } },
        Offer: {
          properties: {
            store: always('ref Store'),
            slot: always('int32'),
            note: 'string',
            joined: { type: 'timestamp', bindingHint: 'userData' },
          },
          key: ['store', 'slot'],
        },
      },
      rows: {
        Store: { north: { title: 'North' }, south: { title: 'South' } },
        Deal: { sword: { title: 'Sword' }, shield: { title: 'Shield' } },
        Post: { guard: { title: 'Guard' } },
        Offer: {
          'north.1': { store: 'north', slot: 1 },
          'north.2': { store: 'north', slot: 2 },
          'south.1': { store: 'south', slot: 1 },
          // It has moved since references were written.
          'south.7': { store: 'south', slot: 3 },
        },
      },
      masterData: {
        Showcases: namedResource('showcase/Namespace', 'stores'),
        Windows: {
          model: 'showcase/Showcase',
          parent: 'Showcases',
          mount: 'Store',
          bindings: { name: 'Store.id', metadata: 'Store.title' },
        },
        Places: {
          model: 'showcase/DisplayItem',
          parent: 'Windows.displayItems.0',
          mount: 'Offer',
          bindings: { displayItemId: 'Offer.id', type: 'static "salesItem"' },
        },
        Corner: { model: 'showcase/Showcase', parent: 'Showcases', bindings: { name: 'static "corner"' } },
        Spots: {
          model: 'showcase/DisplayItem',
          parent: 'Corner.displayItems.0',
          mount: 'Deal',
          bindings: { displayItemId: 'Deal.id', type: 'static "salesItem"' },
        },
        Deals: {
          model: 'showcase/SalesItem',
          parent: 'Spots.salesItem.0',
          mount: 'Deal',
          bindings: { name: 'Deal.id', metadata: 'Deal.title' },
        },
        Clubs: namedResource('guild/Namespace', 'clubs'),
        BuyersClubs: {
          model: 'guild/GuildModel',
          parent: 'Clubs',
          mount: 'Offer',
          bindings: { name: 'Offer.id', defaultMaximumMemberCount: 'static 5', maximumMemberCount: 'static 5' },
        },
        // Each of them says something of the offer above it, of which the game therefore gives handles.
        Posts: {
          model: 'guild/RoleModel',
          parent: 'BuyersClubs',
          mount: 'Post',
          rowSelection: { kind: 'allRows' },
          bindings: {
            name: 'Post.id',
            metadata: 'Post.title',
            policyDocument: bindingFromAbove('BuyersClubs', 'Offer.note'),
          },
        },
        Sales: {
          model: 'showcase/SalesItem',
          parent: 'Places.salesItem.0',
          mount: 'Offer',
          bindings: { name: 'Offer.id' },
        },
      },
      userData: {
        Joined: {
          model: 'guild/JoinedGuild',
          master: 'BuyersClubs',
          mount: 'Offer',
          bindings: { createdAt: 'Offer.joined' },
        },
      },
    },
  },
  'Game',
)
