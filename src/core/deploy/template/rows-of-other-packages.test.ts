/*
 * Builds the deploy template of the package core for four projects that should end in the same
 * rows, and expects equal YAML and equal warnings. In the first, core writes rows whose ids end in
 * 2. In the others the rows come from base, or they get that 2 through changes made in core or in
 * event. The first template is made once, when the module loads, and the cases of the table are
 * compared with it.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { GUILD_PACKAGE } from '#fixtures/guild-project.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { directSourceOf } from '#fixtures/short-form/references.ts'
import { buildDeployTemplate } from './build-deploy-template.ts'

/**
 * The types refer to each other, so a new id of a clan must also reach the ranks that name it, and
 * the other way round.
 */
const types: ShortPackage['types'] = {
  Clan: { key: ['code'], properties: { code: 'string', title: 'string', size: 'int32', leader: 'ref Rank' } },
  Rank: { key: ['code'], properties: { code: 'string', clan: 'ref Clan' } },
}

const sizes = { kind: 'expression', expression: 'SUM("dt_Clan", "prop_size")', inlineElements: [] }
const titleOfClan = { ...directSourceOf('Clan.title'), scopes: [{ kind: 'parent', parentResourceId: 'md_Clans' }] }
const { Guilds } = GUILD_PACKAGE.masterData

const masterData: ShortPackage['masterData'] = {
  Guilds,
  Clans: {
    model: 'guild/GuildModel',
    parent: 'Guilds',
    mount: 'Clan',
    bindings: {
      name: 'Clan.id',
      defaultMaximumMemberCount: 'static 10',
      maximumMemberCount: sizes,
      guildMasterRole: 'Clan.leader',
      guildMemberDefaultRole: 'static "member"',
    },
  },
  Ranks: {
    model: 'guild/RoleModel',
    parent: 'Clans',
    mount: 'Rank',
    bindings: { name: 'Rank.id', policyDocument: { kind: 'domainProperty', source: titleOfClan } },
  },
}

/** Every id ends alike. */
const rowsEndingIn = (end: string) => ({
  Clan: {
    [`red${end}`]: { code: `red${end}`, title: 'Red', size: 20, leader: `r1${end}` },
    [`blue${end}`]: { code: `blue${end}`, title: 'Blue', size: 30, leader: `r2${end}` },
  },
  Rank: {
    [`r1${end}`]: { code: `r1${end}`, clan: `red${end}` },
    [`r2${end}`]: { code: `r2${end}`, clan: `blue${end}` },
  },
})

/**
 * For "red" this gives { red: { code: 'red2' } }. The code is the key of both types, so changing
 * it gives the row a new id.
 */
const renamed = (...ids: readonly string[]) => Object.fromEntries(ids.map((id) => [id, { code: `${id}2` }]))
const changesIn = (owner: string) => ({
  [`${owner}.Clan`]: renamed('red', 'blue'),
  [`${owner}.Rank`]: renamed('r1', 'r2'),
})
/**
 * The mounts in masterData use the member names Clan and Rank. If MyClan or MyRank got into the
 * YAML, it would differ from the one built without overlays.
 */
const overlays = { Clan: { of: 'base.Clan', name: 'MyClan' }, Rank: { of: 'base.Rank', name: 'MyRank' } }

function templateOf(packages: ShortProject) {
  const project = buildProject(packages)
  const pkg = project.getPackage(PackageId.trusted('core')) ?? expect.fail('The project has the package')
  const { yaml, warnings } = Result.unwrap(buildDeployTemplate({ project, catalog, pkg }))
  // The whole templates could not be compared: resourceOf is a function made anew for each, and
  // toEqual takes two such functions for different.
  return { yaml, warnings }
}

const own = templateOf({ core: { types, rows: rowsEndingIn('2'), masterData } })

test.each<[string, ShortProject]>([
  [
    'another package writes the rows',
    { base: { types, rows: rowsEndingIn('2') }, core: { on: ['base'], overlays, masterData } },
  ],
  [
    'the package gives rows of another one new ids',
    {
      base: { types, rows: rowsEndingIn('') },
      core: { on: ['base'], overlays, changes: changesIn('base'), masterData },
    },
  ],
  [
    'another package gives the rows new ids',
    { core: { types, rows: rowsEndingIn(''), masterData }, event: { on: ['core'], changes: changesIn('core') } },
  ],
])('a template is the same when %s', (_, packages) => {
  expect(own.warnings).toEqual([])
  // The leader r1 of the clan red with the ending 2. Equality alone would also hold if all the
  // templates lacked it.
  expect(own.yaml).toContain('guildMasterRole: "r12"')
  expect(templateOf(packages)).toEqual(own)
})
