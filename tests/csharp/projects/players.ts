/** What players have: lists that mark rows, elements of lists, records by several keys, and records without master data. */
import { COMPLETED_QUESTS } from '#fixtures/player-data-project.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { mountPathOf } from '#fixtures/short-form/references.ts'
import { namedResource } from '#fixtures/short-form/resources.ts'

const ofPlayers = (type: string) => ({ type, bindingHint: 'userData' })
const always = (type: string) => ({ type, requirement: { kind: 'always' } })
const asset = { bindingHint: 'assetDelivery' }
const countedBy = (resetType: string, property: string) => ({
  selectors: [{ fieldName: 'resetType', value: resetType }],
  projections: [{ fieldName: 'value', targetPropertyId: `prop_${property}` }],
})

export const playersProject = buildProject(
  {
    game: {
      types: {
        Chapter: { properties: { title: 'string' } },
        Quest: { properties: { chapter: always('ref Chapter'), done: ofPlayers('bool'), hint: 'string' } },
        Role: { properties: { rights: 'string' } },
        Counter: { properties: { today: ofPlayers('int64'), total: ofPlayers('int64') } },
        Hero: { properties: { level: ofPlayers('int64'), grade: ofPlayers('int64'), hasLevel: ofPlayers('bool') } },
        Letter: { properties: { text: ofPlayers('string'), isRead: ofPlayers('bool'), sent: ofPlayers('timestamp') } },
        League: { properties: { title: 'string' } },
        Division: {
          properties: {
            league: { ...always('ref League'), ...asset },
            cap: 'int64',
            badge: { type: 'string', ...asset },
          },
        },
        Player: { properties: { seed: ofPlayers('int64'), quest: ofPlayers('ref Quest') } },
      },
      rows: {
        Chapter: { first: { title: 'First' }, second: { title: 'Second' } },
        Quest: { walk: { chapter: 'first', hint: 'Go!' }, run: { chapter: 'first' }, swim: { chapter: 'second' } },
        Role: { leader: { rights: 'all' }, member: { rights: 'none' } },
        Counter: { fights: {} },
        Hero: { knight: {} },
        League: { fire: { title: 'Fire' }, water: { title: 'Water' } },
        Division: {
          spark: { league: 'fire', cap: 1, badge: 'red' },
          drop: { league: 'water', cap: 5 },
          flame: { league: 'fire', cap: 9 },
        },
      },
      masterData: {
        Quests: namedResource('quest/Namespace', 'quests'),
        Chapters: {
          model: 'quest/QuestGroupModel',
          parent: 'Quests',
          mount: 'Chapter',
          bindings: { name: 'Chapter.id', metadata: 'Chapter.title' },
        },
        Steps: {
          model: 'quest/QuestModel',
          parent: 'Chapters.quests.0',
          mount: 'Quest',
          bindings: { name: 'Quest.id' },
        },
        Contents: {
          model: 'quest/Contents',
          parent: 'Steps.contents.0',
          mount: 'Quest',
          bindings: { metadata: 'Quest.hint', weight: 'static 1' },
        },
        Guilds: namedResource('guild/Namespace', 'guilds'),
        Clan: namedResource('guild/GuildModel', 'clan', 'Guilds'),
        Roles: {
          model: 'guild/RoleModel',
          parent: 'Clan',
          mount: 'Role',
          bindings: { name: 'Role.id', policyDocument: 'Role.rights' },
          rowSelection: { kind: 'allRows' },
        },
        Missions: namedResource('mission/Namespace', 'missions'),
        Counters: {
          model: 'mission/CounterModel',
          parent: 'Missions',
          mount: 'Counter',
          bindings: { name: 'Counter.id' },
        },
        Experiences: namedResource('experience/Namespace', 'levels'),
        Levels: {
          model: 'experience/ExperienceModel',
          parent: 'Experiences',
          bindings: { name: 'static "heroes"', defaultRankCap: 'static 10', maxRankCap: 'static 10' },
        },
        Grades: namedResource('grade/Namespace', 'grades'),
        Ranks: {
          model: 'grade/GradeModel',
          parent: 'Grades',
          bindings: { name: 'static "heroes"', experienceModelId: 'static ""' },
        },
        Leagues: {
          model: 'grade/GradeModel',
          parent: 'Grades',
          mount: 'League',
          bindings: { name: 'League.id', metadata: 'League.title', experienceModelId: 'static ""' },
        },
        Divisions: {
          model: 'grade/GradeEntryModel',
          parent: 'Leagues.gradeEntries.0',
          mount: 'Division',
          bindings: {
            rankCapValue: 'Division.cap',
            propertyIdRegex: 'static ".*"',
            gradeUpPropertyIdRegex: 'static ".*"',
          },
        },
        Inbox: namedResource('inbox/Namespace', 'letters'),
      },
      userData: {
        Completed: COMPLETED_QUESTS,
        Counted: {
          model: 'mission/Counter',
          master: 'Counters',
          bindings: {
            values: {
              kind: 'elementProjection',
              targetMountPath: mountPathOf('Counter'),
              entries: [countedBy('daily', 'today'), countedBy('notReset', 'total')],
            },
          },
        },
        Level: {
          model: 'experience/Status',
          mount: 'Hero',
          master: 'Levels',
          existencePropertyId: 'prop_hasLevel',
          bindings: { propertyId: 'Hero.id', rankValue: 'Hero.level' },
        },
        Grade: {
          model: 'grade/Status',
          mount: 'Hero',
          master: 'Ranks',
          bindings: { propertyId: 'Hero.id', gradeValue: 'Hero.grade' },
        },
        Letters: {
          model: 'inbox/Message',
          mount: 'Letter',
          bindings: { name: 'Letter.id', metadata: 'Letter.text', isRead: 'Letter.isRead', receivedAt: 'Letter.sent' },
        },
        Progress: {
          model: 'quest/Progress',
          master: 'Steps',
          mount: 'Player',
          bindings: {
            randomSeed: 'Player.seed',
            questModelId: {
              kind: 'zuqRef',
              zuqFormat: 'zuq:kvx:{region}:{ownerId}:quest:{namespaceName}:group:{questGroupName}:quest:{questName}',
              keyMappings: [
                { extractedKeyName: 'questName', targetMountPath: mountPathOf('Quest'), targetKeyPropertyId: 'id' },
              ],
            },
          },
        },
      },
    },
  },
  'Game',
)
