import { expect, test } from 'vitest'
import type { FindingPlace } from '#core/rows/checks/finding-place.ts'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { findTypeUsages } from './type-usages.ts'

const model = 'guild/GuildModel'

const GAME = buildProject({
  base: {
    types: {
      Clan: { properties: { next: 'ref Clan', ranks: { elements: { ally: 'ref Clan' } } } },
      Duty: { properties: { clans: 'ref Clan[]', text: 'string' } },
    },
    masterData: {
      Clans: { model, mount: 'Clan' },
      Ranks: { model, mount: 'Clan/ranks' },
      Duties: { model, mount: 'Duty' },
    },
  },
  season: {
    on: ['base'],
    types: { Prize: { properties: { clan: 'ref Clan' } } },
    masterData: { Guests: { model, mount: 'base.Clan' } },
    userData: { Joined: { model: 'guild/JoinedGuild', mount: 'base.Clan' } },
  },
  other: { types: { Clan: { properties: { next: 'ref Clan' } } } },
})

const pathOf = ({ subject, inside }: FindingPlace) =>
  [subject.packageId, ...(inside?.kind === 'property' ? inside.path : []).map(({ propertyName }) => propertyName)].join(
    '.',
  )

test('a type is used by resources and references of its package and of those that build on it', () => {
  const [pkg] = GAME.packages
  const found = findTypeUsages({ project: GAME, pkg: pkg ?? expect.fail(), typeId: DomainTypeId.trusted('dt_Clan') })
  expect(found.resources.map((subject) => 'resourceId' in subject && subject.resourceId)).toEqual([
    'md_Clans',
    'md_Ranks',
    'md_Guests',
    'ud_Joined',
  ])
  expect(found.undetermined).toEqual([])
  expect(found.references.map(pathOf)).toEqual(['base.next', 'base.ranks.ally', 'base.clans', 'season.clan'])
})
