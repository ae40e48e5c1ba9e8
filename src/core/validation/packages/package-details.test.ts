import { expect, test } from 'vitest'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import { editProjectPackage } from '#core/model/project/edits/project-package-edits.ts'
import type { Project } from '#core/model/project/project.ts'
import { restoreProjectSnapshot, toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { cachedInstanceValidation } from '#core/validation/instances/instance-validation.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { areHeld } from '#fixtures/collect-garbage.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { Finding } from './findings.ts'
import { collectPackageValidationDetails } from './package-details.ts'
import { PackageValidationCounts } from './validation-counts.ts'

/** Hardly anything in `game` is as it should be. */
const FAULTY: ShortProject = {
  base: {
    types: { Item: { properties: { code: 'string', price: 'int32' } } },
    rows: { Item: { sword: { code: 'a', price: 1 } } },
  },
  event: { on: ['base'], overlays: { EventItem: { of: 'base.Item' } }, changes: { 'base.Item': { sword: 'hidden' } } },
  game: {
    on: ['base', 'event', 'elsewhere'],
    types: {
      Rank: { properties: { grade: 'enum', tone: 'enum red red', group: 'ref', parts: { elements: { of: 'ref' } } } },
      Quest: { key: ['code'], properties: { code: 'string', item: 'ref Item' } },
      Guild: { properties: { title: 'localizedString', code: 'string' } },
    },
    overlays: { Lost: { of: 'base.Gone' }, Item: { of: 'base.Item', properties: { bonus: 'int32' } } },
    rows: {
      Quest: { first: { code: 'one' }, second: { code: 'one' }, third: { code: 'a.b' } },
      'base.Gone': { ghost: {} },
    },
    changes: { 'base.Item': { sword: { price: 2 }, axe: { price: 3 } }, 'base.Gone': { other: {} } },
    masterData: {
      Guilds: { model: 'guild/Namespace', bindings: { description: 'static "none"' } },
      Clans: {
        model: 'guild/GuildModel',
        parent: 'Guilds',
        mount: 'Guild',
        bindings: { name: 'Guild.gone', size: 'static 5' },
      },
      Below: { model: 'guild/GuildModel', parent: 'Gone', bindings: { name: 'static below' } },
      Same: { model: 'guild/Namespace', bindings: { description: 'static "none"' } },
      Astray: { model: 'guild/GuildModel', mount: 'Missing', bindings: { name: 'Missing.id' } },
    },
    userData: { Members: { model: 'guild/Guild', master: 'Nobody' }, Visits: { model: 'guild/Nothing' } },
    transforms: {
      pay: { parameters: { count: 'int32' }, outputs: [{ action: 'KvxGuild:Nothing' }] },
      empty: { outputs: [] },
    },
  },
}

const detailsOf = (project: Project) => {
  const pkg = project.getPackage(PackageId.trusted('game'))
  if (pkg === undefined) throw new Error('The project has the package')
  return { pkg, details: collectPackageValidationDetails({ pkg, project, catalog }) }
}

function findingsIn(project: Project): readonly Finding[] {
  const { details } = detailsOf(project)
  return details.subjects.flatMap(details.findingsOf)
}

const keysIn = (project: Project): readonly string[] =>
  findingsIn(project)
    .map(({ key }) => key)
    .sort()

/** The project as its stored form, with another name for each package, type and property. */
function renamed(project: Project): Project {
  const withNewNames = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(withNewNames)
    if (!isPlainObject(value)) return value
    const members = Object.entries(value).map(([name, member]) => [name, withNewNames(member)])
    const isNamed =
      typeof value.name === 'string' && ('declared' in value || 'bindingHint' in value || 'version' in value)
    return { ...Object.fromEntries(members), ...(isNamed ? { name: `${value.name}Renamed` } : {}) }
  }
  return Result.unwrap(restoreProjectSnapshot(withNewNames(JSON.parse(JSON.stringify(toProjectSnapshotDto(project))))))
}

test('findings keep their keys when packages, types and properties get other names', () => {
  const project = buildProject(FAULTY)
  const keys = keysIn(project)
  expect(new Set(keys).size).toBe(keys.length)
  expect(new Set(findingsIn(project).map(({ source }) => ('kind' in source ? source.kind : ''))).size).toBeGreaterThan(
    19,
  )
  expect(keysIn(renamed(project))).toEqual(keys)
})

test('each error that is told counts once, by what people open to mend it', () => {
  const project = buildProject(FAULTY)
  const { counts } = detailsOf(project).details
  expect(PackageValidationCounts.total(counts)).toBe(findingsIn(project).filter(({ tier }) => tier === 'error').length)
  expect(counts).toEqual({
    // of Guilds, Clans, Below, Same, Astray, Members, Visits
    resourceErrorCount: 8,
    // of Rank and Guild
    domainTypeErrorCount: 5,
    actionTransformErrorCount: 0,
    instanceErrorCount: 0,
    uiComponentErrorCount: 0,
    // the missing dependency, and the type that is gone, which rows and Lost still name
    packageIssueCount: 2,
    masterDataRowErrorCount: 0,
  })
})

test('findings are freed with the project, though later ones are compared with them', async () => {
  const withFaultyRow = (id: string): Project =>
    buildProject({
      game: { types: { Item: { properties: { price: 'int32' } } }, rows: { Item: { [id]: { price: 'high' } } } },
    })
  const found = ['axe', 'bow', 'sword'].map((id) => new WeakRef(detailsOf(withFaultyRow(id)).details))
  await expect.poll(() => areHeld(found)).toEqual([false, false, false])
})

test('rows whose ids master data needs count row by row, in the table of their type', () => {
  const clans = { model: 'guild/GuildModel', parent: 'Guilds', mount: 'Clan', bindings: { name: 'Clan.id' } }
  const { details } = detailsOf(
    buildProject({
      game: {
        types: { Clan: { key: ['code'], properties: { code: 'string' } } },
        rows: { Clan: { red: { code: 'red' }, blue: { code: 'green' }, grey: {} } },
        masterData: { Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } }, Clans: clans },
      },
    }),
  )
  expect(details.counts).toMatchObject({ masterDataRowErrorCount: 2, domainTypeErrorCount: 0 })
  expect([...details.tables.values()]).toMatchObject([
    { type: { packageId: 'game', domainTypeId: 'dt_Clan' }, rowErrorCount: 2, standaloneErrorRows: [], errorCount: 2 },
  ])
})

test.each<[string, string, object, string]>([
  ['a property that the type has lost', 'string', { title: 'a', old: 1 }, 'unknownAuthoredProperty'],
  ['a reference to a type that is gone', 'ref Gone', { title: 'a' }, 'dependencyTypeUncomposable'],
  ['a member that elements have lost', 'string', { ranks: [{ name: 'a', old: 1 }] }, 'elementUnknownProperty'],
])('%s is told once, whatever the number of rows that have a value there', (_, title, row, kind) => {
  const rows = Object.fromEntries(Array.from({ length: 100 }, (_, index) => [`clan${index}`, { ...row }]))
  const project = buildProject({
    game: {
      types: {
        Clan: {
          properties: {
            title,
            ranks: { elements: { name: { type: 'string', bindingHint: 'masterData' } }, key: ['name'] },
          },
        },
      },
      rows: { Clan: rows },
      masterData: {
        Levels: { model: 'experience/Namespace', bindings: { name: 'static levels' } },
        Clans: {
          model: 'experience/ExperienceModel',
          parent: 'Levels',
          mount: 'Clan',
          bindings: {
            name: 'Clan.id',
            defaultRankCap: 'static 1',
            maxRankCap: 'static 1',
            'rankThreshold.values': 'static [1]',
          },
        },
        Ranks: {
          model: 'experience/AcquireActionRate',
          parent: 'Clans',
          mount: 'Clan/ranks',
          bindings: { name: 'Clan/ranks.name', mode: 'static double', rates: 'static [1]' },
        },
      },
    },
  })
  const { pkg, details } = detailsOf(project)
  expect(details.counts).toEqual({ ...PackageValidationCounts.zero, domainTypeErrorCount: 1 })
  expect(details.subjects.flatMap(details.findingsOf).filter(({ family }) => family === 'cell')).toEqual([])
  // Each cell shows it all the same.
  const [type] = pkg.authoredInstances.types
  const { errors } = type ? cachedInstanceValidation({ project, catalog, pkg, type }) : expect.fail('there are rows')
  expect(errors).toHaveLength(100)
  expect(errors[0]).toMatchObject({ tier: 'notice', cause: { kind } })
})

test('a fault of a transform counts there, and not at the resources that call it', () => {
  const { counts } = detailsOf(
    buildProject({
      game: {
        transforms: {
          pay: {
            category: 'consume',
            parameters: { price: 'int32' },
            outputs: [{ action: 'KvxMoney2:WithdrawByUserId', request: { withdrawCount: 'cost' } }],
          },
        },
        masterData: {
          Trades: { model: 'exchange/Namespace', bindings: { name: 'static trades' } },
          Offer: {
            model: 'exchange/RateModel',
            parent: 'Trades',
            bindings: { name: 'static offer' },
            groups: { consumeActions: { transform: 'pay', arguments: { price: 'static 1' } } },
          },
        },
      },
    }),
  ).details
  expect(counts).toEqual({ ...PackageValidationCounts.zero, actionTransformErrorCount: 4 })
})

const edited = (project: Project, edit: (pkg: EditablePackage) => Result<Package, unknown>): Project =>
  Result.unwrap(editProjectPackage(project, PackageId.trusted('game'), edit))

test('an edit leaves the lists of all that it does not concern as they are', () => {
  const project = buildProject(FAULTY)
  const { pkg, details } = detailsOf(project)
  const third = pkg.authoredInstances.toArray().find(({ id }) => id === 'third')
  if (third === undefined) throw new Error('The package has the row')
  const values = new Map([[PropertyId.trusted('prop_code'), 'third']])
  const afterRow = edited(project, (game) =>
    EditablePackage.updateInstanceValuesByRowKey(game, new Map([[third.rowKey, values]])),
  )
  const lists = (after: Project) => details.subjects.map(detailsOf(after).details.findingsOf)
  const changed = lists(afterRow).filter((list) => !lists(project).includes(list))
  expect(changed).toMatchObject([[{ subject: { domainTypeId: 'dt_Quest' } }, {}, {}, {}]])

  // Everything that follows from types and resources is worked out anew.
  const afterVersion = edited(afterRow, (game) => EditablePackage.updateMetadata(game, { version: '2.0.0' }))
  expect(detailsOf(afterVersion).details).toBe(detailsOf(afterRow).details)
})

test('a reference that fits several rows is left to these rows only where the package is told of them', () => {
  const keyed = { key: ['code'], properties: { code: 'string' } }
  const twoRed = { red: { code: 'red' }, other: { code: 'red' } }
  const named = (type: string, property: string) => ({
    model: 'guild/GuildModel',
    parent: 'Guilds',
    mount: type,
    bindings: { name: `${type}.${property}` },
  })
  const project = buildProject({
    base: { types: { Clan: keyed }, rows: { Clan: twoRed } },
    game: {
      on: ['base'],
      types: { Rank: keyed, Member: { properties: { clan: 'ref base.Clan', rank: 'ref Rank' } } },
      rows: { Rank: twoRed, Member: { anna: { clan: 'red', rank: 'red' } } },
      masterData: {
        Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
        Ranks: named('Rank', 'id'),
        Clans: named('Member', 'clan'),
        Members: named('Member', 'rank'),
      },
    },
  })
  const ambiguous = findingsIn(project).flatMap(({ family, source }) =>
    family === 'cell' && source.cause.kind === 'ambiguousRef' ? source.propertyName : [],
  )
  expect(ambiguous).toEqual(['clan'])
})

test('a field that a resource may lack, and that its deployment misses, is told once', () => {
  const findings = findingsIn(
    buildProject({
      game: {
        masterData: {
          Plan: { model: 'schedule/Namespace', bindings: { name: 'static plan' } },
          Festival: {
            model: 'schedule/Event',
            parent: 'Plan',
            bindings: {
              name: 'static festival',
              scheduleType: 'static absolute',
              'repeatSetting.repeatType': 'static always',
            },
          },
          Scores: { model: 'ranking2/Namespace', bindings: { name: 'static scores' } },
          Best: {
            model: 'ranking2/GlobalRankingModel',
            parent: 'Scores',
            bindings: { name: 'static best', orderDirection: 'static desc' },
            resourceLinks: {
              zuqMounts: [
                {
                  parameterName: 'entryPeriodEventId',
                  mountedResourceId: 'md_Festival',
                  keyMappings: ['namespaceName', 'eventName'].map((name) => ({
                    zuqKeyName: name,
                    sourceKeyName: name,
                  })),
                },
              ],
            },
          },
          First: { model: 'ranking2/RankingReward', parent: 'Best.rankingRewards.0' },
        },
      },
    }),
  )
  expect(findings).toMatchObject([
    { tier: 'error', source: { kind: 'bindingWarning', issue: { parameterName: 'thresholdRank' } } },
  ])
})
