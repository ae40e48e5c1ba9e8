import { expect, test } from 'vitest'
import { LANGUAGES } from '#core/messages/language.ts'
import findings from '#core/messages/locales/en/findings.json' with { type: 'json' }
import validation from '#core/messages/locales/en/validation.json' with { type: 'json' }
import { wordItemIssue } from '#core/messages/ui-components/item-words.ts'
import type { Project } from '#core/model/project/project.ts'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { masterDataResourceFaults } from '#core/validation/resources/master-data-checks.ts'
import { KvxActionName, KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { WORDED_SAMPLES } from '#fixtures/findings/worded-samples.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { namedResource } from '#fixtures/short-form/resources.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { translateFindings } from './english-findings.ts'
import { namesForDraft } from './finding-names.ts'
import { findingLine } from './finding-text.ts'
import { findingNamesOf } from './project-names.ts'

const project = buildProject({
  quests: { types: { Quest: { properties: { next: 'ref Quest' } } } },
  season: {},
  roles: { from: 'npm' },
})

test.each(LANGUAGES)('every kind of finding says what is wrong, and what to do now (%s)', async (language) => {
  const t = await strictTranslator(language)
  const names = findingNamesOf({ project, catalog: realCatalog, t, language, reader: 'window' })
  for (const [set, wordsIn] of Object.entries(WORDED_SAMPLES)) {
    for (const { kind, text } of wordsIn(names)) {
      const { fact, remedy = '' } = text
      const found = `${set}.${kind}: ${fact} | ${remedy}`
      expect(fact, found).toMatch(/[^.。]$/)
      expect(remedy, found).toMatch(/[^.。][.。]$/)
      expect(found).not.toMatch(/\{\{|\$t\(|undefined|\[object|""|「」/)
    }
  }
})

test('what commands say names no control of the window', () => {
  const names = findingNamesOf({ project, catalog: realCatalog, t: translateFindings, reader: 'commands' })
  const remedies = Object.values(WORDED_SAMPLES).flatMap((wordsIn) => wordsIn(names).map(({ text }) => text.remedy))
  expect(remedies.filter((remedy) => /page of|table|Choose "|under "/.test(remedy ?? ''))).toEqual([])
})

test('a button calls what it lacks as its form does; commands name the parameter, and models as people do', () => {
  const operationName = KvxActionName.trusted('KvxExchange:Exchange')
  const lacking = {
    kind: 'buttonParameter',
    slot: '',
    operationName,
    parameterName: 'count',
    issue: 'missing',
  } as const
  const role = { service: KvxServiceName.trusted('guild'), modelName: KvxModelName.trusted('RoleModel') }
  const t = translateFindings
  const inWindow = findingNamesOf({ project, catalog: realCatalog, t, language: 'en', reader: 'window' })
  const inCommands = findingNamesOf({ project, catalog: realCatalog, t, reader: 'commands' })
  expect([inWindow, inCommands].map((names) => [wordItemIssue(lacking, names).fact, names.entry(role)])).toEqual([
    ['"Number of exchanges" has no value', 'role'],
    ['"count" has no value', 'role'],
  ])
})

/** The findings of each package, in the words for a project that may have changed since. */
function toldOf(project: Project, present = project) {
  const t = translateFindings
  const names = findingNamesOf({ project: present, catalog: realCatalog, t, language: 'en', reader: 'window' })
  return Array.from(project, (pkg) => {
    const { subjects, findingsOf } = collectPackageValidationDetails({ pkg, project, catalog: realCatalog })
    return subjects.flatMap(findingsOf).map((finding) => findingLine(finding, names))
  })
}

test('of resources in a circle the misplaced one is named to the others', () => {
  const masterData = {
    Quests: namedResource('quest/Namespace', 'quests'),
    Easy: namedResource('quest/QuestGroupModel', 'easy', 'Stage'),
    Stage: namedResource('quest/QuestModel', 'stage', 'Easy'),
  }
  expect(toldOf(buildProject({ game: { masterData } }))).toEqual([
    [
      'The resource stands below itself. Change the parent to "quests".',
      'The resource stands below itself. Change the parent of "easy" first.',
    ],
  ])
})

test('an extension of another one that reaches no type is not told that this one is gone', () => {
  const ring = buildProject({
    goods: { on: ['season'], overlays: { Item: { of: 'season.Offer' } } },
    season: { on: ['goods'], overlays: { Offer: { of: 'goods.Item' } } },
    event: { on: ['season'], overlays: { Prize: { of: 'season.Offer' } } },
  })
  const lineOf = (type: string, packageName: string) => [
    expect.stringContaining(
      `"${type}" of the package "${packageName}", which is extended here, does not lead to a type`,
    ),
  ]
  expect(toldOf(ring)).toEqual([lineOf('Offer', 'season'), lineOf('Item', 'goods'), lineOf('Offer', 'season')])
})

test('an empty field is told also when its package is gone meanwhile', () => {
  const project = buildProject({ game: { masterData: { Hearts: { model: 'stamina/StaminaModel' } } } })
  const [lines] = toldOf(project, buildProject({}))
  expect(lines).toContain('The backend needs this field, and it has no value. Fill it in.')
})

test('whoever has a value for a field that is gone is told the one thing that the page can do', () => {
  const bindings = { name: 'static bag', gone: 'static 5' }
  const project = buildProject({ game: { masterData: { Bag: { model: 'inventory/Namespace', bindings } } } })
  expect(toldOf(project)).toEqual([['There is no field "gone". Remove the value.']])
})

test.each([
  ['inventory/InventoryModel', 'Choose another resource.'],
  ['inventory/Namespace', 'Add such a resource, then choose it.'],
])(
  'an action that has lost the resource with its keys is told to choose another one if it has them: %s',
  (model, advice) => {
    const request = { namespaceName: { kind: 'resourceKey' }, inventoryName: { kind: 'resourceKey' } }
    const masterData = {
      Bag: namedResource(model, 'bag'),
      Offer: {
        ...namedResource('exchange/RateModel', 'offer'),
        groups: { acquireActions: { action: 'KvxInventory:AcquireItemSetByUserId', request } },
        resourceLinks: {
          resourceRef: { kind: 'local', resourceKind: 'masterData', resourceId: 'md_Gone' },
          zuqMounts: [],
        },
      },
    }
    const [lines = []] = toldOf(buildProject({ game: { masterData } }))
    const ofResource = lines.filter((line) => line.startsWith('The chosen resource'))
    expect(ofResource).toEqual([`The chosen resource does not exist. ${advice}`])
  },
)

test('fields and lists are called as the window calls them', () => {
  const guilds = { model: 'guild/Namespace', bindings: { name: 'static guilds' } }
  const clan = (type: string) => ({
    model: 'guild/GuildModel',
    parent: 'Guilds',
    mount: type,
    bindings: {
      name: `${type}.id`,
      defaultMaximumMemberCount: 'static 1',
      maximumMemberCount: 'static 1',
      guildMasterRole: 'static master',
      guildMemberDefaultRole: 'static master',
    },
  })
  const [ofLostType] = toldOf(buildProject({ game: { masterData: { Guilds: guilds, Clans: clan('Gone') } } }))
  expect(ofLostType?.join()).toContain('These fields read a type that does not exist: Name of the kind of guild.')

  const roles = { model: 'guild/RoleModel', parent: 'Clans', mount: 'Role' }
  const [ofEmptyList] = toldOf(
    buildProject({
      game: {
        types: { Clan: {}, Role: { properties: { clan: 'ref Clan' } } },
        rows: { Clan: { red: {} } },
        masterData: {
          Guilds: guilds,
          Clans: clan('Clan'),
          Roles: { ...roles, bindings: { name: 'Role.id', policyDocument: 'static "{}"' } },
        },
      },
    }),
  )
  expect(ofEmptyList?.join()).toContain('The list "Roles that members can have" has 0 rows')
})

const textsIn = (part: object): readonly string[] =>
  Object.values(part).flatMap((text) => (typeof text === 'string' ? [text] : textsIn(text)))

test('an empty field of a draft is told to read the rows that the draft has chosen', () => {
  const project = buildProject({
    game: {
      types: { Item: { properties: { weight: 'int32' } } },
      masterData: { Prize: { model: 'lottery/Prize', bindings: { type: 'static action' } } },
    },
  })
  const names = findingNamesOf({
    project,
    catalog: realCatalog,
    t: translateFindings,
    language: 'en',
    reader: 'window',
  })
  const [pkg] = project
  const [prize] = pkg?.masterDataResources.toArray() ?? []
  const [empty] =
    (prize && pkg && masterDataResourceFaults({ project, pkg, catalog: realCatalog, resource: prize })) ?? []
  if (prize === undefined || empty === undefined) throw new Error('the weight is missing')
  const draft = { ...prize, ownMountPath: MountPath.local(DomainTypeId.trusted('dt_Item')) }
  expect(findingLine(empty, names)).toContain('Fill it in.')
  expect(findingLine(empty, namesForDraft(names, draft))).toContain('the property "weight"')
})

test('an empty field that names another resource is not told to read a text of the rows', () => {
  const project = buildProject({
    game: {
      types: { Item: { properties: { note: 'string' } } },
      masterData: {
        Boosts: {
          model: 'exchange/IncrementalRateModel',
          mount: 'Item',
          bindings: { name: 'Item.id', calculateType: 'static none' },
        },
      },
    },
  })
  const [lines] = toldOf(project)
  expect(lines).toContain('The backend needs this field, and it has no value. Fill it in.')
  expect(lines?.join()).not.toContain('of its rows')
})

test('words of the code never reach people', () => {
  const word = /\b(instance|overlay|suppress|mount|composite|inline|binding|expression)/i
  const { pathConflict, refusal, remedy, structure: parts, transformStructure } = validation
  const texts = textsIn([findings, pathConflict, refusal, remedy, parts, transformStructure])
  expect(texts.filter((text) => word.test(text.replaceAll(/\$t\(.*?\)|\{\{.*?\}\}/g, '')))).toEqual([])
})
