import { expect, test } from 'vitest'
import { executeGeneration } from '#codegen/emit/run/generation-run.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { syntax } from '#fixtures/csharp-syntax.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { effectsOf } from './effects.ts'
import { forecastOf } from './forecast.ts'
import { packageReport } from './package-report.ts'
import { projectReport } from './project-report.ts'

const ALWAYS = { requirement: { kind: 'always' } }

const sendingGuildsOf = (type: string): ShortPackage => ({
  masterData: {
    Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
    Clans: {
      model: 'guild/GuildModel',
      parent: 'Guilds',
      mount: type,
      bindings: {
        name: `${type}.id`,
        defaultMaximumMemberCount: `${type}.size`,
        maximumMemberCount: 'static 50',
        guildMasterRole: 'static member',
        guildMemberDefaultRole: 'static member',
      },
    },
    Roles: {
      model: 'guild/RoleModel',
      parent: 'Clans.roles.0',
      bindings: { name: 'static member', policyDocument: 'static "{}"' },
    },
  },
})

/** Guilds as large as their rows say. */
const guilds = (...sizes: readonly unknown[]): ShortPackage => ({
  types: { Clan: { properties: { size: { type: 'int32', ...ALWAYS } } } },
  rows: { Clan: Object.fromEntries(sizes.map((size, index) => [`clan${index}`, { size }])) },
  ...sendingGuildsOf('Clan'),
})

const NOTHING_REPORTED: readonly Diagnostic[] = []
const unread: Diagnostic = { code: 'dependency_unavailable', severity: 'warning', message: 'No network' }
const missing: Diagnostic = { ...unread, metadata: { packageId: 'shared' } }

type Case = {
  readonly packages: ShortProject
  readonly load?: readonly Diagnostic[]
  readonly total: number
  readonly ownFaults?: readonly string[]
  readonly outcome: string
  readonly refusals?: readonly string[]
  readonly warnings?: number
}

test.each<[string, Case]>([
  ['without packages', { packages: {}, total: 0, outcome: 'refused', refusals: ['noPackages'] }],
  ['that sends nothing', { packages: { core: { types: { Clan: {} } } }, total: 0, outcome: 'nothingToRun' }],
  ['in order', { packages: { core: guilds(5) }, total: 0, outcome: 'passes' }],
  [
    'with two faulty cells',
    { packages: { core: guilds(5, 'five', 'six') }, total: 2, outcome: 'refused', refusals: ['fault', 'fault'] },
  ],
  [
    'of which something was not read',
    {
      packages: { core: guilds(5) },
      load: [unread],
      total: 1,
      ownFaults: ['gap'],
      outcome: 'refused',
      refusals: ['gap'],
    },
  ],
  [
    'that lacks a package, which the one is told that needs it',
    {
      packages: { core: { ...guilds(5), on: ['shared'] } },
      load: [missing],
      total: 1,
      outcome: 'refused',
      refusals: ['fault'],
    },
  ],
  [
    'with a package that has the name of the credentials',
    {
      packages: { default: guilds(5), core: guilds('five') },
      total: 2,
      ownFaults: ['stackName'],
      outcome: 'refused',
      refusals: ['stackName', 'fault'],
    },
  ],
])('a project %s is counted, and told what its deployment would say', (_, expected) => {
  const { packages, load = NOTHING_REPORTED, total, ownFaults = [], outcome, refusals = [] } = expected
  const reported = { project: buildProject(packages), catalog, load }
  const report = projectReport(reported)
  expect(report).toMatchObject({ total, verdict: total === 0 ? 'clear' : 'issues' })
  expect(report.ownFaults.map(({ kind }) => kind)).toEqual(ownFaults)
  const forecast = forecastOf({ ...reported, operation: 'deploy' }) ?? expect.fail('a deployment can be foretold')
  expect(forecast.outcome).toBe(outcome)
  expect(forecast.refusals.map(({ kind }) => kind)).toEqual(refusals)
  expect(forecastOf({ ...reported, operation: 'deploy' })).toBe(forecast)
})

test('what keeps several packages back is told once', () => {
  const project = buildProject({
    core: guilds('five'),
    event: { on: ['core'], overlays: { EventClan: { of: 'core.Clan' } }, ...sendingGuildsOf('EventClan') },
  })
  const forecast = forecastOf({ project, catalog, load: NOTHING_REPORTED, operation: 'deploy' })
  expect(forecast?.refusals).toHaveLength(1)
})

test('the code is refused for a package that could not be read, and there is none where nothing has a type', () => {
  const types = { Clan: {} }
  const outcomeOf = (packages: ShortProject, load = NOTHING_REPORTED) => {
    const project = buildProject(packages)
    const run = executeGeneration({ project, catalog, syntax, templateParser: undefined })
    return forecastOf({ project, catalog, load, run, operation: 'generation' }).outcome
  }
  expect([
    outcomeOf({ core: { types } }),
    outcomeOf({ core: { types } }, [unread]),
    outcomeOf({ core: { types: { System: {} } } }),
    outcomeOf({ core: {} }),
  ]).toEqual(['passes', 'refused', 'refused', 'nothingToRun'])
  // A package that is missing is one fault, whoever tells it.
  const project = buildProject({ core: { types, on: ['shared'] } })
  const run = executeGeneration({ project, catalog, syntax, templateParser: undefined })
  expect(forecastOf({ project, catalog, load: [missing], run, operation: 'generation' }).refusals).toHaveLength(1)
  // Only a run can tell.
  expect(forecastOf({ project, catalog, load: NOTHING_REPORTED, operation: 'generation' })).toBeUndefined()
})

test('what only the generated code reads keeps no package back, whatever else is wrong in the same rows', () => {
  const clans = guilds('five')
  const text = { type: 'string', bindingHint: 'assetDelivery', ...ALWAYS }
  const properties = { size: { type: 'int32', ...ALWAYS }, motto: text }
  const project = buildProject({ core: { ...clans, types: { Clan: { properties } } } })
  const [pkg = expect.fail('there is a package')] = project
  const { subjects, findingsOf } = packageReport({ project, pkg, catalog })
  const effects = subjects
    .flatMap(findingsOf)
    .flatMap((finding) =>
      finding.family === 'cell' ? [[finding.source.propertyId, effectsOf(finding, { project, catalog })]] : [],
    )
  expect(Object.fromEntries(effects)).toEqual({
    prop_size: { refusedPackages: ['core'], stopsCode: false },
    prop_motto: { refusedPackages: [], stopsCode: true },
  })
})
