/*
 * Runs the commands for delegated actions and for action property transforms against one small
 * project, in which `event` extends the Item of `base`. The base package covers adding, renaming,
 * retargeting and removing an action, and the extension covers what may be laid over an inherited
 * one. Results are compared as snapshots, or by identity where a command must change nothing.
 * Project and command builders are shared by the tests, and each test starts again from the same
 * unedited project.
 */
import { expect, test } from 'vitest'
import { ActionKey } from '#core/catalog/actions/action-key.ts'
import { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { Project } from '#core/model/project/project.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { DomainTypeId, PackageId, PropertyId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { afterPackageCommands, runPackageCommand } from '#fixtures/run-package-command.ts'
import { storedAction } from '#fixtures/stored-types.ts'
import { updateActionPropertyTransformsInPackage } from './action-transforms.ts'
import {
  addDelegatedActionInPackage,
  type DelegatedActionInput,
  type DelegatedActionUpdate,
  removeDelegatedActionInPackage,
  updateDelegatedActionInPackage,
} from './delegated-actions.ts'

const typeId = DomainTypeId.trusted('dt_Item')
const targetResource = { sourcePackageId: 'base', resourceKind: 'userData', resourceId: 'ud_items' }
const inputOf = (methodName: string): DelegatedActionInput => ({
  methodName,
  targetActionKey: `KvxShop:Item:${methodName}`,
  targetResource,
  parameterOverrides: [],
})
/**
 * The key is made of the source package, the resource and the action key. The method name is no
 * part of it, so an action keeps its key through a rename and gets another one when its resource
 * changes.
 */
const keyOf = (name: string, resourceId = 'ud_items') =>
  ExternalResourceRef.actionKey(
    ExternalResourceRef.userData(PackageId.trusted('base'), UserDataResourceId.trusted(resourceId)),
    ActionKey.trusted(`KvxShop:Item:${name}`),
  )

const add = (methodName: string) => addDelegatedActionInPackage({ typeId, action: inputOf(methodName) })
const update = (name: string, change: DelegatedActionUpdate) =>
  updateDelegatedActionInPackage({ typeId, targetStableKey: keyOf(name), update: change })
/**
 * A null value becomes a null source, which takes the override away instead of storing an empty
 * one.
 */
const override = (parameter: string, value: number | null) => ({
  parameterName: KvxActionParameterName.trusted(parameter),
  source: value === null ? null : ({ kind: 'static', value } as const),
})
const overrides = (...parameterOverrides: ReturnType<typeof override>[]) => ({
  kind: 'overrides' as const,
  parameterOverrides,
})

/**
 * `Buy` is stored in the base alone, so from `event` it is an inherited action. The overlay starts
 * with no overrides and no transforms of its own.
 */
const project = buildProject({
  base: { types: { Item: { properties: { pay: 'consumeAction' }, delegatedActions: [storedAction('Buy')] } } },
  event: { on: ['base'], overlays: { Item: { of: 'base.Item' } } },
})

/**
 * The snapshot is plain data, which lets toEqual compare the type before and after a round of
 * edits without regard to object identity.
 */
const itemIn = (edited: Project, packageId: string) => {
  const type = edited.getPackage(PackageId.trusted(packageId))?.domainTypes.get(typeId)
  return type && DomainType.toSnapshotDto(type)
}

test('an action is added, called otherwise, led to another resource and removed', () => {
  // The typed name has letters of double width and blanks around it. It is stored as `Drop`, and
  // the rename still finds the action by the key that `Sell` was added with.
  const added = afterPackageCommands(
    project,
    'base',
    add('Sell'),
    update('Sell', { kind: 'rename', methodName: ' Ｄｒｏｐ ' }),
  )
  expect(itemIn(added, 'base')?.delegatedActions).toMatchObject([{ methodName: 'Buy' }, { methodName: 'Drop' }])
  const elsewhere = {
    targetActionKey: 'KvxShop:Item:Sell',
    targetResource: { ...targetResource, resourceId: 'ud_other' },
  }
  // Retargeting returns the new key as its result, since the caller's old key no longer names the
  // action: `ud_items` in it has become `ud_other`.
  expect(runPackageCommand(added, 'base', update('Sell', { kind: 'retarget', ...elsewhere }))).toMatchObject({
    value: { result: keyOf('Sell', 'ud_other') },
  })
  // The removal runs on `added`, not on the retargeted project, so the key with `ud_items` is
  // still the right one. Removing the added action must bring back the exact snapshot of the
  // start.
  const removed = removeDelegatedActionInPackage({ typeId, stableKey: keyOf('Sell') })
  expect(itemIn(afterPackageCommands(added, 'base', removed), 'base')).toEqual(itemIn(project, 'base'))
})

test.each([
  ['the same action once more', 'base', add('Buy'), { code: 'duplicate' }],
  [
    'the name of another one',
    'base',
    addDelegatedActionInPackage({ typeId, action: { ...inputOf('Sell'), methodName: 'Buy' } }),
    { cause: { entity: 'DelegatedActionMethodName' } },
  ],
  ['a name that cannot stand in C#', 'base', add('do it'), { field: 'methodName', code: 'invalidName' }],
  [
    'no resource',
    'base',
    addDelegatedActionInPackage({
      typeId,
      action: { ...inputOf('Sell'), targetResource: { ...targetResource, resourceId: '' } },
    }),
    { field: 'resourceId', code: 'invalidDelegatedActionField.resourceId' },
  ],
  ['an inherited one once more', 'event', add('Buy'), { code: 'domainType.inheritedActionKept' }],
  [
    'another name for an inherited one',
    'event',
    update('Buy', { kind: 'rename', methodName: 'Get' }),
    { code: 'domainType.inheritedActionKept' },
  ],
  ['a change of one that is gone', 'base', update('Gone', overrides()), { kind: 'notFound' }],
])('%s is refused', (_, packageId, command, error) => {
  // Only the members listed in a row are compared. Each row therefore pins the part of the error
  // that tells its case from the others, and leaves the rest open.
  expect(runPackageCommand(project, packageId, command)).toMatchObject({ kind: 'failure', error })
})

test('an extension states only the values that it gives an inherited action, one by one', () => {
  // Two updates name one parameter each. The second must not replace the first, so both `count`
  // and `price` are expected, in the order they were set.
  const set = afterPackageCommands(
    project,
    'event',
    update('Buy', overrides(override('count', 2))),
    update('Buy', overrides(override('price', 3))),
  )
  expect(itemIn(set, 'event')?.delegatedActions).toMatchObject([
    { methodName: 'Buy', parameterOverrides: [{ parameterName: 'count' }, { parameterName: 'price' }] },
  ])
  // One command clears both overrides. With none left, the extension must look as if it had never
  // touched the action, with no empty entry for `Buy` staying behind.
  const cleared = update('Buy', overrides(override('count', null), override('price', null)))
  expect(itemIn(afterPackageCommands(set, 'event', cleared), 'event')).toEqual(itemIn(project, 'event'))
  // Clearing what was never set returns the same project object, which toEqual would not prove.
  expect(afterPackageCommands(project, 'event', cleared)).toBe(project)
})

test('an extension fills action properties, each by a call of its own', () => {
  // A null invocation makes the whole transform null, the form that removes it; other input is
  // sent on unchecked, so that the command itself has to judge it.
  const transform = (name: string, invocation: unknown) =>
    updateActionPropertyTransformsInPackage({
      typeId,
      transforms: [
        {
          targetPropertyId: PropertyId.trusted(`prop_${name}`),
          transform: invocation === null ? null : { invocation, mode: 'replace' },
        },
      ],
    })
  // No transform is selected and no argument given, yet this must be stored: an unfinished call is
  // valid input, while the malformed target `x` further down is refused.
  const unfinished = { target: { kind: 'unselected' }, arguments: [] }
  const filled = afterPackageCommands(project, 'event', transform('pay', unfinished), transform('other', unfinished))
  expect(itemIn(filled, 'event')).toHaveProperty('actionPropertyTransforms.length', 2)
  // The input is built anew by a second call, so the command has to recognise an equal transform
  // by its content to return the same project.
  expect(afterPackageCommands(filled, 'event', transform('pay', unfinished))).toBe(filled)
  const cleared = afterPackageCommands(filled, 'event', transform('pay', null), transform('other', null))
  expect(itemIn(cleared, 'event')).toEqual(itemIn(project, 'event'))
  expect(runPackageCommand(project, 'event', transform('pay', { target: 'x' }))).toMatchObject({
    error: { code: 'domainType.actionTransformsInvalid' },
  })
  // The input is the one that the extension accepted; only the kind of type differs, so the
  // refusal comes from `base` holding a local type.
  expect(runPackageCommand(project, 'base', transform('pay', unfinished))).toMatchObject({
    error: { code: 'domainType.actionTransformsRequireOverlay' },
  })
})
