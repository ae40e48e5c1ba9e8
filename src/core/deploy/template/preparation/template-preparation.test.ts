import { expect, test } from 'vitest'
import { DeployTemplatePreparation } from '#core/deploy/template/preparation/template-preparation.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { GUILD_PACKAGE, guildProject, guildsWithRanks } from '#fixtures/guild-project.ts'
import { largeProject } from '#fixtures/large-project.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { directSourceOf } from '#fixtures/short-form/references.ts'
import { buildProjectDeployTemplates, DeployTemplateExportEntry } from './export-entries.ts'
import { peekDeployTemplatePreview, prepareDeployTemplatePreview } from './template-preview.ts'

function preparationOf(project: Project, packageId = 'core'): DeployTemplatePreparation {
  const pkg = project.getPackage(PackageId.trusted(packageId))
  if (pkg === undefined) throw new Error('The project has the package')
  return prepareDeployTemplatePreview({ project, catalog, pkg }).sendPreparation
}

test('a preview can be looked at without being prepared', () => {
  const project = guildProject(GUILD_PACKAGE)
  for (const pkg of project) {
    const built = { project, catalog, pkg }
    expect(peekDeployTemplatePreview(built)).toBeUndefined()
    expect(prepareDeployTemplatePreview(built)).toBe(peekDeployTemplatePreview(built))
  }
})

test('a second reference leaves open where rows belong, and blocks the package', () => {
  const ranks = { r1: { clan: 'red' }, r2: { clan: 'red' }, r3: { clan: 'blue' } }
  const core = guildsWithRanks({ clan: 'ref Clan', formerClan: 'ref Clan' }, ranks)
  const preparation = preparationOf(guildProject(core))
  expect(preparation).toMatchObject({ kind: 'blocked', blocker: { causes: ['masterDataRows'] } })
  const reports = DeployTemplatePreparation.warningsOf(preparation).flatMap((warning) =>
    warning.kind === 'masterDataBuildWarning' ? warning.reports : [],
  )
  expect(reports).toMatchObject([
    {
      kind: 'ambiguousAncestorRef',
      direction: 'childRefToAncestor',
      refCount: 2,
      scopeResolution: 'unresolved',
    },
  ])
})

test('a namespace without its row blocks the package, which is not left out for lack of resources', () => {
  const Guilds = { ...GUILD_PACKAGE.masterData.Guilds, mount: 'Game' }
  const core = { types: { Game: {} }, masterData: { Guilds } }
  const entries = buildProjectDeployTemplates(guildProject(core, { empty: {} }), catalog)
  expect(entries[0]?.preparation).toMatchObject({
    kind: 'blocked',
    blocker: { kind: 'incompleteTemplate', causes: ['masterDataRows'], template: { resourceCount: 0 } },
  })
  expect(entries[1]?.preparation.kind).toBe('noResources')
})

test('the same revision of a project has the same preview, any other a new one', () => {
  const project = guildProject()
  const previewOf = (revision: Project) => {
    const pkg = revision.getPackage(PackageId.trusted('core'))
    if (pkg === undefined) throw new Error('The project has the package')
    return prepareDeployTemplatePreview({ project: revision, catalog, pkg })
  }
  expect(previewOf(project)).toBe(previewOf(project))
  expect(previewOf(guildProject())).not.toBe(previewOf(project))
})

test('an unfinished transform that another package lays over a price keeps goods from being given away', () => {
  const invocation = {
    target: { kind: 'selected', transformPackageId: 'event', transformId: 'at_sale' },
    arguments: [],
  }
  const project = buildProject({
    core: {
      types: { Rate: { properties: { price: 'consumeAction[]' } } },
      rows: { Rate: { sword: {} } },
      masterData: {
        Exchange: { model: 'exchange/Namespace', bindings: { name: 'static "shop"' } },
        Rates: {
          model: 'exchange/RateModel',
          parent: 'Exchange',
          mount: 'Rate',
          bindings: { name: 'Rate.id' },
          groups: { consumeActions: { kind: 'domainProperty', source: directSourceOf('Rate.price') } },
        },
      },
    },
    event: {
      on: ['core'],
      overlays: {
        Rate: {
          of: 'core.Rate',
          actionPropertyTransforms: [{ targetPropertyId: 'prop_price', mode: 'replace', invocation }],
        },
      },
      transforms: {
        sale: { category: 'consume', outputs: [{ kind: 'direct', parameterMappings: [], conditions: [] }] },
      },
    },
  })
  expect(preparationOf(project)).toMatchObject({
    kind: 'generationFailed',
    error: {
      kind: 'invalidActionTransforms',
      transforms: [{ packageId: 'event', transformId: 'at_sale', isUnfinished: true }],
    },
  })
})

const SALE = { target: { kind: 'selected', transformPackageId: 'core', transformId: 'at_sale' }, arguments: [] }

test.each([
  ['one', { kind: 'transform', invocation: SALE }],
  ['several', { kind: 'transformEntries', entries: [SALE, SALE] }],
])('so does one that the resource itself calls for its price, among %s', (_, consumeActions) => {
  const project = buildProject({
    core: {
      masterData: {
        Exchange: { model: 'exchange/Namespace', bindings: { name: 'static "shop"' } },
        Rates: {
          model: 'exchange/RateModel',
          parent: 'Exchange',
          mount: 'Rate',
          bindings: { name: 'Rate.id' },
          groups: { consumeActions },
        },
      },
      types: { Rate: {} },
      rows: { Rate: { sword: {} } },
      transforms: {
        sale: { category: 'consume', outputs: [{ kind: 'direct', parameterMappings: [], conditions: [] }] },
      },
    },
  })
  expect(preparationOf(project)).toMatchObject({ kind: 'generationFailed' })
})

const ITEMS: ShortPackage = {
  types: { Item: { key: ['code'], properties: { code: 'string' } } },
  rows: { Item: { sword: { code: 'sword' }, axe: { code: 'axe' } } },
}

const game: ShortPackage = {
  on: ['base'],
  types: { Clan: { properties: { item: 'ref Item' } } },
  rows: { Clan: { red: { item: 'sword' } } },
  masterData: {
    Guilds: GUILD_PACKAGE.masterData.Guilds,
    Clans: {
      ...GUILD_PACKAGE.masterData.Clans,
      bindings: { ...GUILD_PACKAGE.masterData.Clans.bindings, metadata: 'Clan.item' },
    },
    Master: GUILD_PACKAGE.masterData.Master,
    Member: GUILD_PACKAGE.masterData.Member,
  },
}

test.each([
  ['names no row', 'hidden', {}, 'ready', []],
  ['names a row that took over the id', 'hidden', { axe: { code: 'sword' } }, 'blocked', ['referenceTakenOver']],
] as const)('a reference to a hidden row that now %s', (_, sword, others, kind, blocking) => {
  const project = buildProject({
    base: ITEMS,
    event: { on: ['base'], changes: { 'base.Item': { sword, ...others } } },
    game,
  })
  const preparation = preparationOf(project, 'game')
  expect(preparation).toMatchObject({ kind })
  const warnings =
    preparation.kind === 'blocked' && 'blockingWarnings' in preparation.blocker
      ? preparation.blocker.blockingWarnings
      : []
  expect(warnings.map((warning) => warning.kind)).toEqual(blocking)
})

test('rows that share an id block the package before its template is built', () => {
  const rows = { Clan: { red: { code: 'a' }, blue: { code: 'a' } } }
  const types = { Clan: { key: ['code'], properties: { code: 'string', title: 'string' } } }
  const preparation = preparationOf(guildProject({ ...GUILD_PACKAGE, types, rows }))
  expect(preparation).toMatchObject({ kind: 'blocked', blocker: { kind: 'identity' } })
  expect(DeployTemplatePreparation.warningsOf(preparation)).toEqual([])
})

const { Guilds } = GUILD_PACKAGE.masterData

test('packages that would write one file are told, whatever the letter case', () => {
  const project = buildProject({
    'my.core': { masterData: { Guilds } },
    'my-Core': { masterData: { Guilds } },
    other: { masterData: { Guilds } },
    empty: {},
  })
  const entries = buildProjectDeployTemplates(project, catalog)
  expect(entries.map(({ fileName }) => fileName)).toMatchObject([
    { kind: 'filenameCollision', collidingPackages: [{ packageId: 'my-Core' }] },
    { kind: 'filenameCollision', collidingPackages: [{ packageId: 'my.core' }] },
    { kind: 'named', fileName: 'other.yaml' },
    undefined,
  ])
  expect(entries.map((entry) => DeployTemplateExportEntry.fileOf(entry)?.fileName)).toEqual([
    undefined,
    undefined,
    'other.yaml',
    undefined,
  ])
})

test('a project with resources of five services is sent whole', () => {
  const project = largeProject({ packages: 10, types: 40, rows: 200, resources: true })
  const entries = buildProjectDeployTemplates(project, catalog)
  expect(entries.map(({ preparation }) => preparation.kind)).toEqual(Array(10).fill('ready'))
  expect(entries.flatMap(({ preparation }) => DeployTemplatePreparation.warningsOf(preparation))).toEqual([])
})
