import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { surfacesOf } from './package-surface.ts'

const label = (className: string) => ({
  kind: 'label',
  id: `ui_${className}`,
  name: className.toLowerCase(),
  componentClassName: className,
  source: { kind: 'unset' },
})

const reward = { elements: { item: 'string', count: 'int32' }, key: ['item'] }

const project = buildProject({
  base: {
    types: {
      Quest: {
        sort: { key: null, direction: 'desc' },
        properties: { title: { type: 'string', requirement: { kind: 'always' } }, rewards: reward },
      },
      Config: { singleEntry: true },
    },
    rows: { Quest: { wolves: {}, bears: {} } },
    components: { Quest: [label('Title'), label('Number')], 'Quest/rewards': [label('Count')] },
    masterData: {
      Root: { model: 'mission/Namespace', bindings: { name: 'static "quests"' } },
      Other: { model: 'mission/Namespace', bindings: { name: 'static "quests"' } },
      Group: { model: 'mission/MissionGroupModel', parent: 'Root', mount: 'Quest' },
    },
  },
  event: {
    on: ['base'],
    overlays: { EventQuest: { of: 'base.Quest', properties: { bonus: 'ref EventQuest' } } },
    components: { EventQuest: [label('Title')] },
  },
})
const surfaces = surfacesOf(project, realCatalog)
const surfaceOf = (id: string) => surfaces.get(PackageId.trusted(id))

test('a type is told with all that scripts can name in it', () => {
  expect(surfaceOf('base')?.types.Quest).toEqual({
    id: 'dt_Quest',
    singleEntry: false,
    shippedRowIds: ['bears', 'wolves'],
    canonicalPackageId: 'base',
    canonicalTypeId: 'dt_Quest',
    inlineSchemas: {
      rewards: {
        properties: { count: 'prop_count', id: 'id', item: 'prop_item' },
        elementKey: ['item'],
        uiComponents: { Count: { kind: 'label', name: 'count', packageId: 'base' } },
      },
    },
    sort: { key: null, direction: 'desc' },
    generatedHandlers: ['EventQuestHandler'],
    mountedBy: ['mission/quests/MissionGroupModel'],
    uiComponents: {
      Number: { kind: 'label', name: 'number', packageId: 'base' },
      Title: { kind: 'label', name: 'title', packageId: 'base' },
    },
    properties: { rewards: 'prop_rewards', title: 'prop_title' },
    propertyDetails: {
      rewards: { type: 'list<inlineElement>', required: false, bindingHint: 'none' },
      title: { type: 'string', required: true, bindingHint: 'none' },
    },
  })
  expect(surfaceOf('base')?.types.Config).toMatchObject({ singleEntry: true, singleEntryRowId: 'Config' })
})

test('an overlay publishes what it inherits, and its items take the place of others with their class name', () => {
  expect(surfaceOf('event')?.types.EventQuest).toMatchObject({
    canonicalPackageId: 'base',
    canonicalTypeId: 'dt_Quest',
    properties: { bonus: 'prop_bonus', rewards: 'prop_rewards', title: 'prop_title' },
    uiComponents: { Number: { packageId: 'base' }, Title: { packageId: 'event' } },
    mountedBy: ['base:mission/quests/MissionGroupModel'],
  })
})

test('resources are called by their way from the root, and equal ones are numbered', () => {
  expect(surfaceOf('base')?.masterDataResources).toEqual({
    'mission/quests': { id: 'md_Root' },
    'mission/quests#1': { id: 'md_Other' },
    'mission/quests/MissionGroupModel': { id: 'md_Group' },
  })
})
