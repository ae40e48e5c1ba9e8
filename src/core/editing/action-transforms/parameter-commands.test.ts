/*
 * Checks that renaming or removing a parameter of a transform carries through to its calls in all
 * packages of a project. The projects have a package base that owns the transform and another one
 * that calls it; a command runs on base, and the other package is then compared as snapshot text
 * or as a deploy template. The last tests cover what a removal leaves behind and the cases in
 * which a new name is refused.
 */
import { expect, test } from 'vitest'
import { buildDeployTemplate } from '#core/deploy/template/build-deploy-template.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import type { Project } from '#core/model/project/project.ts'
import { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { afterPackageCommands, runPackageCommand } from '#fixtures/run-package-command.ts'
import { removeTransformParameter, renameTransformParameter } from './parameter-commands.ts'

/**
 * The new name stays a plain string, because the command itself checks what was typed.
 */
const rename = (from: string, to: string) =>
  renameTransformParameter({
    transformId: ActionTransformId.trusted('at_giveItem'),
    from: TransformParameterName.trusted(from),
    to,
  })

/**
 * Reads its own parameter in two places, in the request and in a condition. Both have to follow a
 * rename, or the output would refer to a parameter that no longer exists.
 */
const giveItem = {
  parameters: { count: 'int64' },
  outputs: [
    {
      action: 'KvxInventory:AcquireSimpleItemsByUserId',
      request: {
        namespaceName: 'static bag',
        inventoryName: 'static things',
        userId: { kind: 'placeholder', value: '#{userId}' },
        'acquireCounts[0].itemName': 'static sword',
        'acquireCounts[0].count': 'count',
      },
      conditions: [{ sourceParameter: 'count', operator: 'gt', value: 0 }],
    },
  ],
}

/**
 * The left side is the parameter's name, which a rename changes; the right side is where the value
 * comes from, which it must leave alone.
 */
const call = { transform: 'base.giveItem', arguments: { count: 'Offer.amount' } }

/** Calls the transform in each way in which a package can. */
const SHOP: ShortPackage = {
  on: ['base'],
  types: { Offer: { properties: { amount: { type: 'int64', bindingHint: 'masterData' } } } },
  rows: { Offer: { small: { amount: 5 }, big: { amount: 50 } } },
  transforms: {
    giveTwice: {
      parameters: { times: 'int64' },
      outputs: [{ transform: 'base.giveItem', arguments: { count: 'times' } }],
    },
  },
  masterData: {
    Shop: { model: 'exchange/Namespace', bindings: { name: 'static shop' } },
    Offers: {
      model: 'exchange/RateModel',
      parent: 'Shop',
      mount: 'Offer',
      bindings: { name: 'Offer.id' },
      groups: { acquireActions: call },
    },
  },
}

/**
 * Builds what the shop would deploy, so a test can tell whether a call still delivers its value.
 */
const templateOf = (project: Project) => {
  const pkg = project.getPackage(PackageId.trusted('shop'))
  if (pkg === undefined) throw new Error('The project has a shop')
  return Result.unwrap(buildDeployTemplate({ project, pkg, catalog: realCatalog }))
}

/**
 * The snapshot as text makes a call comparable wherever it sits in the package.
 */
const textOf = (project: Project, id: string) => {
  const pkg = project.getPackage(PackageId.trusted(id))
  return pkg && JSON.stringify(packageToSnapshotDto(pkg))
}

test('a package sends the same after a parameter of the transform that it calls got another name', () => {
  const before = buildProject({ base: { transforms: { giveItem } }, shop: SHOP })
  const after = afterPackageCommands(before, 'base', rename('count', 'amount'))
  // The expected text is the old one with only the argument names replaced, so any other change in
  // the shop would fail here too.
  expect(textOf(after, 'shop')).toBe(
    textOf(before, 'shop')?.replaceAll('"parameterName":"count"', '"parameterName":"amount"'),
  )
  // 50 is the amount of the row big. Its presence shows that the value does reach the template, so
  // the comparison below is not one of two templates that both lack it.
  expect(templateOf(before).yaml).toContain('50')
  expect(templateOf(after).yaml).toBe(templateOf(before).yaml)
})

test('calls in arguments, in player data and in extensions follow, also those of other transforms', () => {
  const target = { kind: 'selected', transformPackageId: 'base', transformId: 'at_giveItem' }
  // This call of giveItem sits inside an argument of another call, so it is found only when
  // arguments are searched as well.
  const nested = { target, arguments: [{ parameterName: 'count', source: { kind: 'static', value: 1 } }] }
  // Calls giveAgain, whose own parameter is also named count and is not the one being renamed.
  const outer = {
    target: { ...target, transformId: 'at_giveAgain' },
    arguments: [{ parameterName: 'count', source: { kind: 'actionTransformRef', invocation: nested } }],
  }
  const project = buildProject({
    base: {
      types: { Quest: { properties: { reward: 'acquireAction' } } },
      transforms: { giveItem, giveAgain: { parameters: { count: { type: { kind: 'acquireAction' } } } } },
    },
    game: {
      on: ['base'],
      types: { Gift: { properties: { amount: 'int64' } } },
      overlays: {
        Quest: {
          of: 'base.Quest',
          actionPropertyTransforms: [{ targetPropertyId: 'prop_reward', invocation: outer, mode: 'replace' }],
        },
      },
      userData: {
        Progress: {
          model: 'quest/Progress',
          bindings: {
            rewards: {
              kind: 'transformDecode',
              targetMountPath: { kind: 'local', typeId: 'dt_Gift' },
              targetPropertyId: 'prop_amount',
              entries: [
                {
                  target,
                  arguments: [
                    { parameterName: 'count', source: { kind: 'domainProperty', propertyId: 'prop_amount' } },
                  ],
                },
              ],
            },
          },
        },
      },
    },
  })
  const text = textOf(afterPackageCommands(project, 'base', rename('count', 'amount')), 'game')
  // One match is the nested call in the overlay, the other the entry that decodes player data. The
  // property named amount does not count, as the pattern asks for a parameterName.
  expect(text?.match(/"parameterName":"amount"/g)).toHaveLength(2)
  // An argument of another transform has the same name, and keeps it.
  expect(text?.match(/"parameterName":"count"/g)).toHaveLength(1)
})

test('who calls the transform no longer hands over what it has lost', () => {
  const parameters = { count: 'int64', bonus: 'int64' }
  // Replaces only the transform of the shop. Its master data still calls giveItem with count,
  // which the removal has to leave untouched.
  const calling = (values: object) => ({
    ...SHOP,
    transforms: {
      giveTwice: {
        parameters: { times: 'int64' },
        outputs: [{ transform: 'base.giveItem', arguments: { ...values } }],
      },
    },
  })
  const projectOf = (values: object): Project =>
    buildProject({ base: { transforms: { giveItem: { ...giveItem, parameters } } }, shop: calling(values) })
  const remove = removeTransformParameter({
    transformId: ActionTransformId.trusted('at_giveItem'),
    parameter: TransformParameterName.trusted('bonus'),
  })
  // The static 1 for bonus must disappear while count keeps its source.
  const after = afterPackageCommands(projectOf({ count: 'times', bonus: 'static 1' }), 'base', remove)
  // The result has to equal a shop that never handed bonus over, so not even an empty argument may
  // remain.
  expect(textOf(after, 'shop')).toBe(textOf(projectOf({ count: 'times' }), 'shop'))
  expect(textOf(after, 'base')).not.toContain('bonus')
  // The parameter is gone after the first run, so the same command now fails and does not remove
  // another one.
  expect(runPackageCommand(after, 'base', remove)).toMatchObject({ kind: 'failure', error: { kind: 'notFound' } })
})

// The checks run in a fixed order: the name itself, then the structure of the transform, then the
// calls. The shop cannot be edited in any row, yet the last two rows fail earlier and report their
// own error.
test.each([
  [
    'a package that nobody can edit calls it',
    'amount',
    { code: 'transformParameterCalledElsewhere', context: { packageId: 'shop' } },
  ],
  ['another parameter has the name', 'bonus', { code: 'actionTransformStructure' }],
  ['it is no name', '1 a', { code: 'invalidName' }],
])('the name is refused when %s', (_, to, error) => {
  const parameters = { count: 'int64', bonus: 'int64' }
  // Coming from npm makes the shop a package that cannot be edited, though its calls are still
  // found.
  const project = buildProject({
    base: { transforms: { giveItem: { ...giveItem, parameters } } },
    shop: { ...SHOP, from: 'npm' },
  })
  // Only the listed parts of the error are compared; the second row, for example, leaves the
  // context open.
  expect(runPackageCommand(project, 'base', rename('count', to))).toMatchObject({ kind: 'failure', error })
})
