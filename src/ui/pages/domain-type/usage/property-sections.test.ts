import { expect, test } from 'vitest'
import { findPropertyUsages } from '#core/editing/domain-type/views/property-usages.ts'
import { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { planPropertySections } from './property-sections.ts'

const lost = {
  kind: 'domainProperty',
  source: {
    scopes: [],
    terminal: {
      kind: 'direct',
      mountPath: { kind: 'dependency', firstHopPackageId: 'gone', typeId: 'dt_Clan' },
      propertyId: 'prop_title',
    },
  },
}

const GAME = buildProject({
  base: {
    types: { Clan: { properties: { title: 'string', size: 'int32', motto: 'string' } } },
    masterData: {
      Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
      Clans: { model: 'guild/GuildModel', parent: 'Guilds', mount: 'Clan', bindings: { name: 'Clan.title' } },
      Lost: { model: 'guild/GuildModel', parent: 'Guilds', bindings: { name: lost, metadata: lost } },
    },
  },
  season: {
    on: ['base'],
    masterData: { Guilds: { model: 'guild/Namespace', mount: 'base.Clan', bindings: { name: 'base.Clan.title' } } },
  },
})

function sectionsOf(name: string, hint: Parameters<typeof planPropertySections>[1]) {
  const [pkg] = GAME.packages
  const typeId = DomainTypeId.trusted('dt_Clan')
  const propertyId = PropertyId.trusted(`prop_${name}`)
  const found = findPropertyUsages({ project: GAME, pkg: pkg ?? expect.fail(), catalog, typeId, propertyId })
  const { sections, ...others } = planPropertySections(Result.unwrap(found).sites, hint)
  return {
    ...others,
    sections: sections.map(({ kind, determined, undetermined, orphanedFrom }) => [
      kind,
      determined.map(({ ownerPackageId, resourceId }) => `${ownerPackageId}/${resourceId}`),
      undetermined.map(({ resourceId }) => resourceId),
      orphanedFrom,
    ]),
  }
}

test('uses of a property are told for its package and those that build on it, and what leads nowhere once', () => {
  const readers = ['base/md_Clans', 'season/md_Guilds']
  expect(sectionsOf('title', 'masterData')).toEqual({ sections: [['masterData', readers, ['md_Lost'], undefined]] })
  expect(sectionsOf('title', 'userData')).toEqual({
    sections: [
      ['masterData', readers, ['md_Lost'], 'userData'],
      ['userData', [], [], undefined],
    ],
  })
})

test('a property that is bound to nothing and used nowhere has its hint alone', () => {
  expect(sectionsOf('motto', 'none')).toEqual({ hint: 'none', sections: [] })
  expect(sectionsOf('motto', 'masterData')).toEqual({ sections: [['masterData', [], [], undefined]] })
})
