/*
 * Builds small projects and checks when a namespace is built, refused or blocked. The table of
 * refusals starts from a working arrangement of clans and ranks and changes it case by case, with
 * the expected code and context beside each. The later tests cover a working fan-out, an action
 * list filled from two sides, and a faulty resource in another package that is reached by a link.
 */
import { expect, test } from 'vitest'
import { buildRoot } from '#fixtures/built-master-data.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'

type Resource = NonNullable<ShortPackage['masterData']>[string]

/**
 * The child type stays dt_Rank whatever the mount says, which is how the case on another type gets
 * its mismatch.
 */
const fanout = (property: string) => ({
  rowSelection: { kind: 'fkFanout', childDomainTypeId: 'dt_Rank', fkPropertyId: `prop_${property}` },
})

/**
 * The members are spread last, so a case can add a mount and a row selection or replace a default.
 */
const role = (parent: string, members: Partial<Resource> = {}): Resource => ({
  model: 'guild/RoleModel',
  parent,
  bindings: { name: 'static "role"', policyDocument: 'static "{}"' },
  ...members,
})

/**
 * The second argument replaces its default as a whole: an empty object leaves Clans without a
 * mount, and so without rows for a fan-out to refer to.
 */
const guild = (roles: Readonly<Record<string, Resource>>, clans: Partial<Resource> = { mount: 'Clan' }) =>
  buildRoot(
    {
      types: { Clan: {}, Rank: { properties: { clan: 'ref Clan', rank: 'ref Rank', title: 'string' } } },
      rows: { Clan: { red: {} }, Rank: { r1: { clan: 'red' } } },
      masterData: {
        Guild: { model: 'guild/Namespace', bindings: { name: 'static "guilds"' } },
        Clans: { model: 'guild/GuildModel', parent: 'Guild', bindings: { name: 'static "red"' }, ...clans },
        ...roles,
      },
    },
    'Guild',
  )

/**
 * Mount and row selection agree on Rank, and the property clan refers to the type that the parent
 * shows. This passes the checks once the resource is an element of a list.
 */
const RANKS = { mount: 'Rank', ...fanout('clan') }
/**
 * The part of the context that both refusals about a shared list have in common.
 */
const slot = { parentResourceRef: 'absolute:core:masterData:md_Clans', arrayProperty: 'roles' }

test.each<[string, ReturnType<typeof guild>, string, object]>([
  [
    'that is no element of a list',
    guild({ Ranks: role('Clans', RANKS) }),
    'notArrayElement',
    { resourceRef: 'absolute:core:masterData:md_Ranks' },
  ],
  [
    'beside another one for the same list',
    guild({ Ranks: role('Clans.roles.0', RANKS), More: role('Clans.roles.1', RANKS) }),
    'duplicateTemplate',
    {
      ...slot,
      resourceRef: 'absolute:core:masterData:md_More',
      otherResourceRef: 'absolute:core:masterData:md_Ranks',
    },
  ],
  [
    'beside an element of its own',
    guild({ Ranks: role('Clans.roles.0', RANKS), Master: role('Clans.roles.1') }),
    'manualSibling',
    { ...slot, otherResourceRef: 'absolute:core:masterData:md_Master' },
  ],
  [
    'on another type',
    guild({ Ranks: role('Clans.roles.0', { ...RANKS, mount: 'Clan' }) }),
    'mountPathMismatch',
    { reason: { kind: 'otherType', typeId: 'dt_Clan', typeName: 'Clan' } },
  ],
  [
    'below a parent without rows',
    guild({ Ranks: role('Clans.roles.0', RANKS) }, {}),
    'parentNotLocal',
    { reason: { kind: 'notLocal' } },
  ],
  [
    'by a property that is gone',
    guild({ Ranks: role('Clans.roles.0', { ...RANKS, ...fanout('gone') }) }),
    'invalidProperty',
    { reason: { kind: 'missingProperty', propertyId: 'prop_gone' } },
  ],
  ['by a text', guild({ Ranks: role('Clans.roles.0', { ...RANKS, ...fanout('title') }) }), 'notRef', {}],
  [
    'by a reference to another type',
    guild({ Ranks: role('Clans.roles.0', { ...RANKS, ...fanout('rank') }) }),
    'parentMismatch',
    { parentCanonicalType: { packageId: 'core', domainTypeId: 'dt_Clan' } },
  ],
])('a resource that makes rows by references is refused %s', (_, build, code, context) => {
  // Only the members named here are compared, so the empty context of the case by a text asks for
  // nothing beyond the code.
  expect(build).toMatchObject({
    kind: 'refused',
    error: { kind: 'validationError', field: 'elementSource', code: `fkFanout.${code}`, context },
  })
})

test('a fan-out gives each parent row an element for every row that refers to it', () => {
  // Rank r1 refers to the clan red, so the one guild model gets one role; its name comes from the
  // static binding.
  expect(guild({ Ranks: role('Clans.roles.0', RANKS) })).toMatchObject({
    kind: 'traced',
    result: { json: { guildModels: [{ roles: [{ name: 'role' }] }] } },
  })
})

const action = {
  action: 'KvxExperience:AddExperienceByUserId',
  request: { experienceValue: 'static 1' },
}

test('a list that a resource and its children fill blocks the build, whatever place the children name', () => {
  // The child is a parameter so that the same shop can be built with both ways of naming the
  // parent.
  const rate = (child: Resource) =>
    buildRoot(
      {
        masterData: {
          Shop: { model: 'exchange/Namespace', bindings: { name: 'static "shop"' } },
          Rate: {
            model: 'exchange/RateModel',
            parent: 'Shop',
            bindings: { name: 'static "sword"' },
            groups: { acquireActions: action },
          },
          Reward: child,
        },
      },
      'Shop',
    )
  const reward = { model: 'transaction/AcquireAction', program: action }
  // The first names the parent alone, and the catalog must tell which list the child would fill;
  // the second names the list itself. Both have to end in the same blocker, filed under the parent
  // and not under the child.
  for (const parent of ['Rate', 'Rate.acquireActions.0']) {
    expect(rate({ ...reward, parent })).toMatchObject({
      kind: 'refused',
      error: {
        kind: 'buildBlocked',
        blockers: [{ resourceId: 'md_Rate', cause: { kind: 'actionListAuthoredTwice', childIds: ['md_Reward'] } }],
      },
    })
  }
})

test('a fault of a resource whose keys are read blocks the build under its own package', () => {
  // Level is not below Shop, so this link is what brings it into the build. Its mount names a type
  // that base does not declare.
  const reference = { kind: 'external', sourcePackageId: 'base', resourceKind: 'masterData', resourceId: 'md_Level' }
  const build = buildRoot(
    {
      on: ['base'],
      masterData: {
        Shop: {
          model: 'exchange/Namespace',
          bindings: { name: 'static "shop"' },
          resourceLinks: { resourceRef: reference },
        },
      },
    },
    'Shop',
    {
      base: {
        masterData: {
          Level: { model: 'experience/ExperienceModel', mount: 'Gone', bindings: { name: 'static "level"' } },
        },
      },
    },
  )
  // The blocker carries base, where Level lives, and not the package whose namespace is being
  // built.
  expect(build).toMatchObject({
    kind: 'refused',
    error: {
      kind: 'buildBlocked',
      blockers: [{ packageId: 'base', resourceId: 'md_Level', cause: { kind: 'mountPathUnresolved' } }],
    },
  })
})
