import { expect, test } from 'vitest'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'
import { resourceModelBindingFacts, resourceWriteConflicts } from './resource-binding-facts.ts'

type Resources = Readonly<Record<string, ShortMasterData>>

/** The fields of "Checked" that lack a value. */
function missingFieldsOf(masterData: Resources, types = {}, others: ShortProject = {}) {
  const project = buildProject({ game: { types, masterData }, ...others })
  return [...project].flatMap((pkg) =>
    pkg.masterDataResources.toArray().flatMap((resource) => {
      if (resource.id !== 'md_Checked') return []
      const { result } = resourceModelBindingFacts({ resource, pkg, project, catalog: realCatalog })
      const warnings = result.kind === 'completed' ? result.bindingResult.warnings : []
      return warnings.flatMap((warning) => (warning.kind === 'requiredPropertyMissing' ? [warning.parameterName] : []))
    }),
  )
}

const message = { model: 'inbox/GlobalMessage', mount: 'Mail', bindings: { name: 'Mail.code' } }
const mail = (key: readonly string[]) => ({ Mail: { key, properties: { code: 'string' } } })
const table = { model: 'lottery/PrizeTable', bindings: { name: 'static main' } }
const prize = { model: 'lottery/Prize', parent: 'Checked.prizes.0', bindings: { prizeId: 'static a' } }

const SCRIPT = 'overflowTriggerScript'
const PERIOD = 'challengePeriodEventId'
const names = ['namespaceName', 'eventName']
const mount = { parameterName: PERIOD, keyMappings: names.map((name) => ({ zuqKeyName: name, sourceKeyName: name })) }
const season = (mountedResourceId?: string) => ({
  model: 'matchmaking/SeasonModel',
  resourceLinks: { zuqMounts: [{ ...mount, ...(mountedResourceId === undefined ? {} : { mountedResourceId }) }] },
})
const schedule = { model: 'schedule/Namespace', bindings: { name: 'static main' } }
const event = { model: 'schedule/Event', bindings: { name: 'static summer' } }

test.each<[string, ShortMasterData['model'], ShortMasterData['bindings'], string[]]>([
  [
    'a key of a resource name',
    'stamina/Namespace',
    { name: 'static a', [`${SCRIPT}.{namespaceName}`]: 'static b' },
    [`${SCRIPT}.{scriptName}`],
  ],
  [
    'members of an object',
    'version/VersionModel',
    {
      name: 'static a',
      scope: 'static active',
      type: 'static simple',
      currentVersion: { kind: 'static', value: { major: 1, minor: 0, micro: 0 } },
      'warningVersion.major': 'static 1',
      'errorVersion.major': 'static 1',
      'errorVersion.minor': 'static 0',
      'errorVersion.micro': { kind: 'skip' },
    },
    ['warningVersion.minor', 'warningVersion.micro', 'errorVersion.micro'],
  ],
])('what is bound part by part can lack %s', (_, model, bindings, missing) => {
  expect(missingFieldsOf({ Checked: { model, bindings } })).toEqual(missing)
})

test.each<[string, Resources, object, string[]]>([
  ['an action has none', { Checked: { model: 'transaction/AcquireAction' } }, {}, []],
  ['a list without resources below it', { Checked: table }, {}, ['prizes']],
  ['a list that resources fill', { Checked: table, Prize: prize }, {}, []],
  ['the metadata of rows without a key', { Checked: message }, mail([]), ['metadata']],
  ['the metadata that carries the key of a row', { Checked: message }, mail(['code']), []],
  [
    'a resource name that a mount completes',
    { Checked: season('md_Event'), Schedule: schedule, Event: { ...event, parent: 'Schedule' } },
    {},
    [],
  ],
  [
    'a resource name of which a mount gives a part',
    { Checked: season('md_Event'), Event: event },
    {},
    [`${PERIOD}.{namespaceName}`],
  ],
  [
    'the same where the name could be left out',
    {
      Checked: {
        model: 'quest/QuestGroupModel',
        resourceLinks: {
          zuqMounts: [{ ...mount, keyMappings: mount.keyMappings.slice(0, 1), mountedResourceId: 'md_Schedule' }],
        },
      },
      Schedule: schedule,
    },
    {},
    [`${PERIOD}.{eventName}`],
  ],
  ['a resource name whose mount names no resource', { Checked: season() }, {}, []],
])('what a resource must bind: %s', (_, resources, types, expected) => {
  const asked = ['prizes', 'metadata', 'action', 'request', PERIOD, ...names.map((name) => `${PERIOD}.{${name}}`)]
  expect(missingFieldsOf(resources, types).filter((name) => asked.includes(name))).toEqual(expected)
})

test('the metadata has to be bound when another package takes the key of its rows away', () => {
  const more: ShortProject = { more: { on: ['game'], overlays: { Mail: { of: 'game.Mail', key: 'suppress' } } } }
  expect(missingFieldsOf({ Checked: message }, mail(['code']), more)).toContain('metadata')
})

test('only bindings that take effect conflict, in the model and in requests', () => {
  const request = { 'items[0].count': 'static 1', items: { kind: 'static', value: [] } }
  const [pkg] = buildProject({
    game: {
      masterData: {
        Reward: {
          model: 'transaction/AcquireAction',
          program: { action: 'KvxInventory:AcquireItemSetByUserId', request },
        },
        Item: { model: 'inventory/ItemModel', bindings: { 'price.count': 'static 1', price: { kind: 'skip' } } },
      },
    },
  })
  const conflicts = pkg?.masterDataResources.toArray().flatMap(resourceWriteConflicts)
  expect(conflicts).toMatchObject([
    { kind: 'conflictingBindingWrites', scope: { kind: 'rootProgram' }, writer: 'actionRequest' },
  ])
})
