import { expect, test } from 'vitest'
import { restoreProjectSnapshot, toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { afterPackageCommands } from '#fixtures/run-package-command.ts'
import { lostReferenceOf, repoint } from './repoint.ts'

const NAME = { type: 'string', bindingHint: 'masterData', requirement: { kind: 'always' } }

const GAME = {
  guilds: {
    types: { GuildKind: { properties: { size: 'int32', ranks: { elements: { name: NAME }, key: ['name'] } } } },
    rows: { GuildKind: { clan: { size: 5, ranks: [{ name: 'a' }] } } },
    masterData: {
      Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
      Kinds: {
        model: 'guild/GuildModel',
        parent: 'Guilds',
        mount: 'GuildKind',
        bindings: { name: 'GuildKind.id', defaultMaximumMemberCount: 'GuildKind.size' },
      },
      Ranks: {
        model: 'guild/RoleModel',
        parent: 'Kinds',
        mount: 'GuildKind/ranks',
        bindings: { name: 'GuildKind/ranks.name' },
      },
    },
    userData: { Joined: { model: 'guild/JoinedGuild' } },
  },
  season: {
    on: ['guilds'],
    overlays: { SeasonKind: { of: 'guilds.GuildKind', properties: { bonus: 'int32' } } },
    rows: { 'guilds.GuildKind': { festival: { size: 7, bonus: 2 } } },
    changes: { 'guilds.GuildKind': { clan: { size: 9 } } },
  },
} satisfies ShortProject

const whole = toProjectSnapshotDto(buildProject(GAME))

test.each([
  ['the parent of a resource', '"parentId":"md_Kinds"', '"parentId":"md_Kind"'],
  ['the only parent that fits', '"parentId":"md_Kinds"', '"parentId":"md_other"'],
  ['a parent that cannot hold the resource', '"parentId":"md_Kinds"', '"parentId":"md_Guilds"'],
  ['the model of master data', '"modelName":"RoleModel"', '"modelName":"RoleModl"'],
  [
    'the service of master data',
    '"service":"guild","modelName":"RoleModel"',
    '"service":"giuld","modelName":"RoleModel"',
  ],
  ['the model of player data', '"modelName":"JoinedGuild"', '"modelName":"JoinedGuld"'],
  [
    'the type that an extension extends',
    '"source":{"packageId":"guilds","domainTypeId":"dt_GuildKind"}',
    '"source":{"packageId":"guilds","domainTypeId":"dt_GuildKnd"}',
  ],
  ['its package', '"source":{"packageId":"guilds"', '"source":{"packageId":"guild"'],
  ['the only package that has the type', '"source":{"packageId":"guilds"', '"source":{"packageId":"clubs"'],
])('%s is corrected when it is misspelt, and all else stays', (_, written, misspelt) => {
  const text = JSON.stringify(whole)
  expect(text).toContain(written)
  const project = Result.unwrap(restoreProjectSnapshot(JSON.parse(text.replace(written, misspelt))))
  const lost = Array.from(project, (pkg) => collectPackageValidationDetails({ pkg, project, catalog }))
    .flatMap(({ subjects, findingsOf }) => subjects.flatMap(findingsOf))
    .flatMap((finding) => lostReferenceOf(finding, { project, catalog }) ?? [])
  expect(lost).toHaveLength(1)
  const mended = lost.reduce(
    (edited, reference) => afterPackageCommands(edited, reference.subject.packageId, repoint(reference)),
    project,
  )
  expect(toProjectSnapshotDto(mended)).toEqual(whole)
})
