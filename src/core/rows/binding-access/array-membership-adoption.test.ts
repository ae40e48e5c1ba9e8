/*
 * Checks which array memberships of a user data resource are reported as unwritten, and with which
 * blocker. A helper builds a two-package project around one resource, resolves it against the real
 * catalog fixture and cuts each report down to type, flags and blocker. The table varies only the
 * model, the linked master and the targets.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { mountPathOf } from '#fixtures/short-form/references.ts'
import { resolveUnadoptedArrayMemberships } from './array-membership-adoption.ts'

const membership = (parameterName: string, target: string) => ({
  kind: 'arrayMembership',
  parameterName,
  targetMountPath: mountPathOf(target),
  targetKeyPropertyId: 'prop_code',
  targetPropertyId: 'prop_done',
})

/**
 * Parameter names are numbered by position in `targets`, so `field1` in an expected row stands for
 * the second target.
 */
function unadopted(resource: { readonly model: string; readonly master?: string }, targets: readonly string[]) {
  const properties = { code: 'string', done: 'bool' }
  // `game` overlays `core.Base` but has nothing for `core.Quest`. That difference alone makes the
  // first a declared target and the second an undeclared one.
  const project = buildProject({
    core: { types: { Base: { properties }, Quest: { properties } } },
    game: {
      on: ['core'],
      types: { Item: { properties } },
      overlays: { Base: { of: 'core.Base' } },
      masterData: { Groups: { model: 'quest/QuestGroupModel', mount: 'Item' } },
      userData: {
        Done: {
          ...resource,
          projectionBindings: targets.map((target, index) => membership(`field${index}`, target)),
        },
      },
    },
  })
  const bound = requirePackage(project, PackageId.trusted('game'))
  const done = bound.pkg.userDataResources.get(UserDataResourceId.trusted('ud_Done'))
  if (done === undefined) throw new Error('The package lacks the resource')
  return resolveUnadoptedArrayMemberships(done, bound, catalog).map(({ target, flags, blocker }) => [
    target.domainTypeId,
    flags,
    blocker,
  ])
}

const model = 'quest/CompletedQuestList'
const location = { service: 'quest', modelName: 'CompletedQuestList' }
/**
 * Expected for `core.Quest` with or without a linked master, because an undeclared type is judged
 * before the state of the resource counts.
 */
const foreignType = {
  kind: 'targetTypeNotDeclared',
  targetTypeName: 'Quest',
  packageName: 'game',
  packageEditable: true,
}

// Rows follow the first appearance of each type. Without a master, `Base` at 0 and `core.Base` at
// 2 share one root type and become one row with `field0` and `field2`, while `Item` and
// `core.Quest` get a row each. The last case has no master either, yet expects nothing: targets
// that do not resolve are dropped before any blocker is looked for.
test.each([
  ['a linked master adopts them', { model, master: 'Groups' }, ['Item', 'Base', 'core.Base'], []],
  [
    'a type that the package lacks',
    { model, master: 'Groups' },
    ['Item', 'core.Quest'],
    [['dt_Quest', ['field1'], foreignType]],
  ],
  [
    'no master, one group for each type',
    { model },
    ['Base', 'Item', 'core.Base', 'core.Quest'],
    [
      ['dt_Base', ['field0', 'field2'], { kind: 'noLinkedMaster', ...location, masterModelName: 'QuestGroupModel' }],
      ['dt_Item', ['field1'], { kind: 'noLinkedMaster', ...location, masterModelName: 'QuestGroupModel' }],
      ['dt_Quest', ['field3'], foreignType],
    ],
  ],
  [
    'a master that is gone',
    { model, master: 'Gone' },
    ['Item'],
    [
      [
        'dt_Item',
        ['field0'],
        { kind: 'linkedMasterNotInPackage', linkedMasterResourceId: 'md_Gone', packageName: 'game' },
      ],
    ],
  ],
  [
    'a value inside other records',
    { model: 'quest/Namespace', master: 'Groups' },
    ['Item'],
    [['dt_Item', ['field0'], { kind: 'notRootModel', service: 'quest', modelName: 'Namespace' }]],
  ],
  [
    'a model that the catalog lacks',
    { model: 'quest/Gone', master: 'Groups' },
    ['Item'],
    [['dt_Item', ['field0'], { kind: 'userModelMissing', service: 'quest', modelName: 'Gone' }]],
  ],
  ['targets that do not resolve', { model }, ['Gone', 'core.Gone'], []],
])('array memberships: %s', (_, resource, targets, expected) => {
  expect(unadopted(resource, targets)).toEqual(expected)
})
