import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { restoreProjectSnapshot, toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { Result } from '#core/values/result.ts'
import { COMPLETED_QUESTS } from '#fixtures/player-data-project.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { gameWithFeatures } from '#fixtures/shipped-features.ts'
import { bagResources, gives } from '#fixtures/shop-resources.ts'
import { namedResource, type ShortMasterData } from '#fixtures/short-form/resources.ts'
import type { Finding } from './findings.ts'
import { collectPackageValidationDetails } from './package-details.ts'

/** The game with one text exchanged in its files, and all that is told of it as an error or a warning. */
async function toldWith(find: RegExp, instead: string): Promise<readonly Finding[]> {
  const text = JSON.stringify(toProjectSnapshotDto(await gameWithFeatures()))
  expect(text.match(find)).not.toBeNull()
  const project = Result.unwrap(restoreProjectSnapshot(JSON.parse(text.replace(find, instead))))
  return seriousFindingsOf(project).filter(({ family }) => family !== 'deployment')
}

const seriousFindingsOf = (project: Project): readonly Finding[] =>
  Array.from(project).flatMap((pkg) => {
    const { subjects, findingsOf } = collectPackageValidationDetails({ pkg, project, catalog })
    return subjects.flatMap(findingsOf).filter(({ tier }) => tier !== 'notice')
  })

test.each<[string, find: RegExp, instead: string, families: readonly Finding['family'][]]>([
  [
    'a parent that is gone, above the resource of an action that a type offers',
    /"id":"md_shop"/,
    '"id":"md_store"',
    ['resourceTree'],
  ],
  [
    'a model that is gone, of the resource of such an action',
    /"modelName":"RateModel"/,
    '"modelName":"Gone"',
    ['masterData'],
  ],
  [
    'a name that two properties have, of which the game loads one',
    /"name":"severalStacks"/,
    '"name":"owned"',
    ['typeIssue'],
  ],
  [
    'a field that the action of a called transform lacks, and the one that is not filled for it',
    /"parameterName":"namespaceName"/,
    '"parameterName":"region"',
    ['actionTransform', 'actionTransform'],
  ],
  [
    'an argument that is given twice, and the one that is not given for it',
    /"parameterName":"item"/,
    '"parameterName":"bag"',
    ['masterData', 'masterData'],
  ],
])('nothing is told a second time of %s', async (_, find, instead, families) => {
  expect(await toldWith(find, instead)).toMatchObject(families.map((family) => ({ family, tier: 'error' })))
})

test('what has no name is not missed where it is named', () => {
  const project = buildProject({
    game: {
      masterData: {
        Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
        Clans: {
          model: 'guild/GuildModel',
          parent: 'Guilds',
          bindings: {
            name: 'static clan',
            defaultMaximumMemberCount: 'static 1',
            maximumMemberCount: 'static 1',
            guildMasterRole: 'static master',
            guildMemberDefaultRole: 'static master',
          },
        },
        Roles: { model: 'guild/RoleModel', parent: 'Clans', bindings: { policyDocument: 'static "{}"' } },
      },
    },
  })
  expect(seriousFindingsOf(project)).toMatchObject([{ subject: { resourceId: 'md_Roles' }, tier: 'error' }])
})

const OFFERS = {
  model: 'exchange/RateModel',
  parent: 'Market',
  mount: 'Offer',
  bindings: { name: 'Offer.id' },
} satisfies ShortMasterData

const market = (offer: ShortPackage['types'], rows: object, more: ShortPackage['masterData'] = {}): ShortPackage => ({
  types: { Item: {}, ...offer },
  rows: { Item: { gold: {} }, Offer: { ...rows } },
  masterData: { Market: namedResource('exchange/Namespace', 'market'), Offers: OFFERS, ...more },
})

const clan = (guildMasterRole: string, more: ShortPackage['masterData'] = {}): ShortPackage => ({
  masterData: {
    Guilds: namedResource('guild/Namespace', 'guilds'),
    Clan: {
      model: 'guild/GuildModel',
      parent: 'Guilds',
      bindings: {
        name: 'static clan',
        defaultMaximumMemberCount: 'static 1',
        maximumMemberCount: 'static 1',
        guildMasterRole,
        guildMemberDefaultRole: 'static master',
      },
    },
    ...more,
  },
})

/** Players see which quests they have completed. */
const quests = (ofQuests: Partial<ShortMasterData>): ShortPackage => ({
  types: {
    Chapter: {},
    Quest: { properties: { chapter: 'ref Chapter', done: { type: 'bool', bindingHint: 'userData' } } },
  },
  rows: { Chapter: { first: {} }, Quest: { slime: { chapter: 'first' } } },
  masterData: {
    Story: namedResource('quest/Namespace', 'story'),
    Chapters: { model: 'quest/QuestGroupModel', parent: 'Story', mount: 'Chapter', bindings: { name: 'Chapter.id' } },
    Quests: {
      model: 'quest/QuestModel',
      parent: 'Chapters',
      mount: 'Quest',
      bindings: { name: 'Quest.id' },
      ...ofQuests,
    },
    Contents: { model: 'quest/Contents', parent: 'Quests.contents.0' },
  },
  userData: { Completed: COMPLETED_QUESTS },
})

test.each<[string, ShortPackage, object]>([
  [
    'a resource that was copied with its rows',
    market({ Offer: {} }, { first: {}, second: {} }, { Copy: OFFERS }),
    {
      subject: { resourceId: 'md_Copy' },
      source: { cause: { error: { kind: 'duplicateKey', ofOneRow: { bare: [] } } } },
    },
  ],
  [
    'a key that refers to a type which is gone',
    market({ Offer: { key: ['item'], properties: { item: 'ref Gone' } } }, { gold: { item: 'gold' } }),
    { family: 'typeDefinition', source: { kind: 'refTargetUnreachable' } },
  ],
  [
    'a number in a cell that should name a row, and gives an action its item',
    {
      ...market({ Offer: { properties: { goods: 'ref Item' } } }, { first: { goods: 5 } }),
      masterData: {
        Market: namedResource('exchange/Namespace', 'market'),
        Offers: { ...OFFERS, groups: { acquireActions: gives('Offer.goods', 'static 1') } },
        ...bagResources(),
      },
    },
    { family: 'cell', source: { instanceId: 'first', cause: { kind: 'refIdInvalid' } } },
  ],
  [
    'a list without the entries that are named beside it',
    clan('static master'),
    { source: { issue: { kind: 'requiredPropertyMissing', parameterName: 'roles' } } },
  ],
  [
    'a number in place of a name',
    clan('static 5', {
      Role: {
        model: 'guild/RoleModel',
        parent: 'Clan.roles.0',
        bindings: { name: 'static master', policyDocument: 'static "{}"' },
      },
    }),
    { source: { issue: { code: 'valueTypeMismatch', parameterName: 'guildMasterRole' } } },
  ],
  [
    'a resource in the wrong place, whose rows a list of players marks',
    quests({ parent: 'Story' }),
    { subject: { resourceId: 'md_Quests' }, family: 'deployment' },
  ],
  [
    'a resource below another one that has no such list, nor a row to which its own belong',
    market(
      { Offer: { properties: { item: 'ref Item' } } },
      { first: { item: 'gold' } },
      {
        ...bagResources(),
        Offers: { ...OFFERS, parent: 'Goods.offers.0' },
      },
    ),
    { subject: { resourceId: 'md_Offers' }, family: 'deployment' },
  ],
])('one fault is told once: %s', (_, game, expected) => {
  expect(seriousFindingsOf(buildProject({ game }))).toMatchObject([expected])
})
