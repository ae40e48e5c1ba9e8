/*
 * Checks where a type counts as used: in resources, references and UI components of its own
 * package and of packages that build on it. One larger project covers the full answer, including
 * things that must stay out of it. Smaller projects cover the rows that one package sends for
 * another and the two cases of an extension, with its type present and with it gone.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { FindingPlace } from '#core/rows/checks/finding-place.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { findTypeUsages, sendersOfRows } from './type-usages.ts'

const model = 'guild/GuildModel'

/**
 * `other` declares a `Clan` of its own without building on `base`. Its reference must not be
 * found, which shows that a type is matched by package as well as by id.
 */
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
    overlays: { SeasonClan: { of: 'base.Clan' } },
    components: { 'SeasonClan/ranks': [], Prize: [] },
  },
  other: { types: { Clan: { properties: { next: 'ref Clan' } } } },
})

/**
 * Turns a place into a readable path, such as `base.ranks.ally` for a property inside the elements
 * of a list. A place that is no property gives just the package id.
 */
const pathOf = ({ subject, inside }: FindingPlace) =>
  [subject.packageId, ...(inside?.kind === 'property' ? inside.path : []).map(({ propertyName }) => propertyName)].join(
    '.',
  )

test('a type is used by resources and references of its package and of those that build on it', () => {
  // Packages are taken by position, so `base` has to stay the first one in the project.
  const [pkg] = GAME.packages
  const found = findTypeUsages({ project: GAME, pkg: pkg ?? expect.fail(), typeId: DomainTypeId.trusted('dt_Clan') })
  // `md_Ranks` mounts the list inside a clan and still counts, because its elements live in rows
  // of `Clan`.
  expect(found.resources.map((subject) => 'resourceId' in subject && subject.resourceId)).toEqual([
    'md_Clans',
    'md_Ranks',
    'md_Guests',
    'ud_Joined',
  ])
  expect(found.undetermined).toEqual([])
  // The component is defined on the extension `SeasonClan` and counts for the type behind it; the
  // one on `Prize` does not.
  expect(found.uiComponents).toEqual([
    { kind: 'uiComponent', packageId: 'season', definitionId: 'ui_SeasonClan_ranks' },
  ])
  // The order follows the packages, then their types and properties, with nested properties after
  // the one that holds them.
  expect(found.references.map(pathOf)).toEqual(['base.next', 'base.ranks.ally', 'base.clans', 'season.clan'])
})

test('the rows of a package are sent by others that read them', () => {
  const project = buildProject({
    base: { types: { Clan: {} }, masterData: { Clans: { model, mount: 'Clan' } } },
    season: { on: ['base'], overlays: { SeasonClan: { of: 'base.Clan' } }, rows: { SeasonClan: { festival: {} } } },
    empty: { on: ['base'], overlays: { EmptyClan: { of: 'base.Clan' } } },
  })
  // `base` and `empty` have no rows, so nobody sends any for them. The row `festival` of `season`
  // goes out through the resource `Clans` of `base`.
  expect(Array.from(project, (pkg) => [...sendersOfRows(project, pkg)])).toEqual([[], ['base'], []])
})

test('the rows of an extension are used where those of its type are', () => {
  const project = buildProject({
    base: { types: { Clan: {} }, masterData: { Clans: { model, mount: 'Clan' } } },
    season: { on: ['base'], overlays: { SeasonClan: { of: 'base.Clan' } } },
  })
  const { pkg } = requirePackage(project, PackageId.trusted('season'))
  const [extension] = pkg.domainTypes.getOverlayTypes()
  const found = findTypeUsages({ project, pkg, typeId: extension?.id ?? expect.fail() })
  // The question is put to `season`, yet the answer lies in `base`: the extension is first traced
  // to the type that owns the rows.
  expect(found.resources).toEqual([{ kind: 'masterDataResource', packageId: 'base', resourceId: 'md_Clans' }])
})

test('an extension whose type is gone still has the resources that read it', () => {
  // `base` has no `Clan`, so the mount leads to no rows and can be matched just by the extension
  // that it names.
  const project = buildProject({
    base: {},
    season: {
      on: ['base'],
      overlays: { SeasonClan: { of: 'base.Clan' } },
      masterData: { Guests: { model, mount: 'SeasonClan' } },
    },
  })
  const { pkg } = requirePackage(project, PackageId.trusted('season'))
  const [extension] = pkg.domainTypes.getOverlayTypes()
  const found = findTypeUsages({ project, pkg, typeId: extension?.id ?? expect.fail() })
  expect(found.resources).toEqual([{ kind: 'masterDataResource', packageId: 'season', resourceId: 'md_Guests' }])
})
