/*
 * Checks when a row that stands in a list of another row's record can be led back to that row.
 * `game` builds clans whose records hold a list of roles, and each case changes one thing about
 * the references or resources before `resolveRowElementTarget` is asked for the type of the roles.
 * The last test asks the same from a package that extends the first.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { resolveRowElementTarget } from './embedded-parent.ts'

/**
 * Both the binding hint and the requirement are needed for a usable reference. The case with a
 * plain `ref Clan` lacks them and ends in `unsupported`.
 */
const clanRef = { type: 'ref Clan', bindingHint: 'assetDelivery', requirement: { kind: 'always' } }

/**
 * Kept apart so that a case can add bindings to the same placement, as a key given in `masterData`
 * replaces the whole resource.
 */
const ROLES = { model: 'guild/RoleModel', parent: 'Clans', mount: 'Role' }

/** Roles are elements of the list in the record of their clan. */
const game = (
  properties: NonNullable<ShortPackage['types']>[string]['properties'],
  masterData: ShortPackage['masterData'] = {},
): ShortPackage => ({
  types: { Clan: { properties: { code: 'string' } }, Role: { properties: { name: 'string', ...properties } } },
  masterData: {
    Guilds: { model: 'guild/Namespace' },
    Clans: { model: 'guild/GuildModel', parent: 'Guilds', mount: 'Clan' },
    Roles: ROLES,
    ...masterData,
  },
})

// Expected objects are partial, so a row with just `issue` also passes over the kind. The counts
// tell the cases apart: no reference gives 0 and two give 2, for `parentRefCount` as for
// `placementCount`.
test.each<[string, ShortPackage, object]>([
  [
    'a reference to the row above',
    game({ clan: clanRef }),
    { kind: 'ok', displayName: 'Clan', parentRefId: 'prop_clan', coordinate: { type: { domainTypeId: 'dt_Clan' } } },
  ],
  [
    'records that name their rows',
    game({ clan: clanRef }, { Roles: { ...ROLES, bindings: { name: 'Role.id' } } }),
    { kind: 'unsupported' },
  ],
  ['none', game({}), { issue: { kind: 'parentRefCount', count: 0, hostTypeName: 'Clan' } }],
  ['two', game({ clan: clanRef, former: clanRef }), { issue: { kind: 'parentRefCount', count: 2 } }],
  ['one that assets do not have', game({ clan: 'ref Clan' }), { kind: 'unsupported' }],
  [
    'two lists with the rows',
    game({ clan: clanRef }, { Others: { model: 'guild/RoleModel', parent: 'Clans', mount: 'Role' } }),
    { issue: { kind: 'placementCount', count: 2 } },
  ],
  [
    'no list',
    game({ clan: clanRef }, { Roles: { model: 'guild/GuildModel', parent: 'Guilds', mount: 'Role' } }),
    { issue: { kind: 'placementCount', count: 0 } },
  ],
  [
    'a list in rows of the same type',
    game({ clan: clanRef }, { Clans: { model: 'guild/GuildModel', parent: 'Guilds', mount: 'Role' } }),
    { issue: { kind: 'sameTypeAncestor', resourceId: 'md_Clans' } },
  ],
  [
    'a list in no rows',
    game({ clan: clanRef }, { Clans: { model: 'guild/GuildModel', parent: 'Guilds' } }),
    { issue: { kind: 'hostNotMounted', resourceId: 'md_Clans' } },
  ],
])('the row above a row: %s', (_, pkg, expected) => {
  const bound = requirePackage(buildProject({ game: pkg }), PackageId.trusted('game'))
  expect(resolveRowElementTarget(DomainTypeId.trusted('dt_Role'), bound, realCatalog)).toMatchObject(expected)
})

// The resources and the reference are declared in `game`, while the question is asked for `event`.
// It succeeds because placements are searched along the type's lineage and a reference is read as
// its declaring package means it.
test('an extension finds the row above by the reference that it takes over', () => {
  const event = { on: ['game'], overlays: { Role: { of: 'game.Role' } } }
  const bound = requirePackage(buildProject({ game: game({ clan: clanRef }), event }), PackageId.trusted('event'))
  expect(resolveRowElementTarget(DomainTypeId.trusted('dt_Role'), bound, realCatalog)).toMatchObject({ kind: 'ok' })
})
