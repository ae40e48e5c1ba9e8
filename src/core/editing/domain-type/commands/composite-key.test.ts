/*
 * Covers the commands that edit the key of a type and of list elements, together with the repair
 * that computes row IDs anew afterwards. Changing a key leaves the IDs of rows alone; a separate
 * plan lists the renames, and applying it moves the references too. The tests start from a base
 * package with a keyed Item and an extension that inherits the key. They expect an edit without
 * effect to give back the same project object, so identity is checked there instead of equality.
 */
import { describe, expect, test } from 'vitest'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { DomainType } from '#core/model/domain-types/domain-type.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { withRenamedInstances } from '#core/rows/composition/id-changes/renamed-instances.ts'
import { planCompositeKeyRepair } from '#core/validation/types/composite-key-repair.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { afterPackageCommands, runPackageCommand } from '#fixtures/run-package-command.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import {
  type CompositeKeyUpdate,
  setElementKeyMemberInPackage,
  updateDomainTypeCompositeKeyInPackage,
} from './composite-key.ts'

const typeId = DomainTypeId.trusted('dt_Item')
const idOf = (name: string) => PropertyId.trusted(`prop_${name}`)
const change = (update: CompositeKeyUpdate) => updateDomainTypeCompositeKeyInPackage({ typeId, update })
const addMember = (name: string) => change({ kind: 'addMember', propertyId: idOf(name) })
const removeMember = (name: string) => change({ kind: 'removeMember', propertyId: idOf(name) })

const packageOf = (project: Project, id: string) => requirePackage(project, PackageId.trusted(id)).pkg
const itemIn = (project: Project, packageId: string) => {
  const type = packageOf(project, packageId).domainTypes.get(typeId)
  return type && DomainType.toSnapshotDto(type)
}

/**
 * Each property has its part: `stage` and `chapter` can be key members, while `next`, a reference
 * to the type itself, and `pay` are there to be refused.
 */
const properties = { stage: 'int32', chapter: 'string', next: 'ref Item', pay: 'consumeAction' }
/**
 * The IDs `1` and `2` equal the `stage` of their rows, as the key asks. Shop points at row `2`,
 * which shows later whether references follow a rename.
 */
const project = buildProject({
  base: {
    types: { Item: { key: ['stage'], properties }, Shop: { properties: { best: 'ref Item' } } },
    rows: { Item: { '1': { stage: 1, chapter: 'a' }, '2': { stage: 2, chapter: 'b' } }, Shop: { main: { best: '2' } } },
  },
  event: { on: ['base'], overlays: { Item: { of: 'base.Item' } } },
})

test('rows keep their IDs when the key changes, and references follow when these are computed anew', () => {
  // The command changes the key only. The plan is then made from the changed project, where the
  // rows still carry their old IDs.
  const changed = afterPackageCommands(project, 'base', addMember('chapter'))
  const pkg = packageOf(changed, 'base')
  const repair = Result.unwrap(planCompositeKeyRepair({ project: changed, pkg, typeId }))
  // Row `1` has stage 1 and chapter `a` and becomes `a.1`: chapter stands first in the ID although
  // it joined the key last.
  expect(repair.renames.map(({ newId }) => newId)).toEqual(['a.1', 'b.2'])
  const repaired = Result.unwrap(withRenamedInstances(changed, pkg, repair.renames)).project
  const rows = packageToSnapshotDto(packageOf(repaired, 'base')).authoredInstances
  // The last stored row is the one of Shop. Its reference went from `2` to `b.2` along with the
  // renamed row.
  expect(rows.at(-1)?.values).toEqual({ prop_best: 'b.2' })
  // Once repaired, the IDs agree with the key, so a second plan succeeds with no renames instead
  // of being refused.
  const again = planCompositeKeyRepair({ project: repaired, pkg: packageOf(repaired, 'base'), typeId })
  expect(again).toMatchObject({ value: { renames: [] } })
})

test('IDs are computed anew only where a key of the package gives them', () => {
  const planFor = (packageId: string, id: string) =>
    planCompositeKeyRepair({ project, pkg: packageOf(project, packageId), typeId: DomainTypeId.trusted(id) })
  // The extension has a key only through its source, and Shop has none, so both are unavailable. A
  // type that does not exist is told apart from these.
  expect(planFor('event', 'dt_Item')).toMatchObject({ error: { kind: 'repairUnavailable' } })
  expect(planFor('base', 'dt_Shop')).toMatchObject({ error: { kind: 'repairUnavailable' } })
  expect(planFor('base', 'dt_Gone')).toMatchObject({ error: { kind: 'typeNotFound' } })
})

describe('a key', () => {
  test('gets and loses members one by one', () => {
    // Every call starts from the shared project, so the expectations do not build on one another.
    const members = (...commands: Parameters<typeof afterPackageCommands>[2][]) =>
      itemIn(afterPackageCommands(project, 'base', ...commands), 'base')
    expect(members(addMember('chapter'), removeMember('stage'))).toHaveProperty('compositeKey', ['prop_chapter'])
    // Taking out the only member leaves null, not an empty list.
    expect(members(removeMember('stage'))).toHaveProperty('compositeKey', null)
    // Adding a member that is there and removing one that is not are accepted, and the project
    // stays the same object.
    expect(afterPackageCommands(project, 'base', addMember('stage'), removeMember('chapter'))).toBe(project)
  })

  test('that comes from the source is changed for the extension, taken away and inherited again', () => {
    const mode = (...commands: Parameters<typeof afterPackageCommands>[2][]) =>
      itemIn(afterPackageCommands(project, 'event', ...commands), 'event')
    // The override lists the whole key, inherited `stage` included, not just the member that was
    // added. From then on the extension states its key in full.
    expect(mode(addMember('chapter'))).toMatchObject({
      compositeKeyMode: { kind: 'override', members: ['prop_stage', 'prop_chapter'] },
    })
    // The inherited key has `stage` as its only member. Removing it is stored as a suppressed key,
    // since an override without members would have nothing to list.
    expect(mode(removeMember('stage'))).toMatchObject({ compositeKeyMode: { kind: 'suppress' } })
    // Going back to inheriting must leave no trace of the suppression in the snapshot.
    expect(mode(change({ kind: 'suppress' }), change({ kind: 'inherit' }))).toEqual(itemIn(project, 'event'))
    expect(afterPackageCommands(project, 'event', change({ kind: 'inherit' }))).toBe(project)
  })

  test.each([
    ['pay', 'The property "pay" has a type that cannot be part of a key. Take it out of the key.'],
    ['next', expect.stringContaining('Correct the key')],
    ['gone', expect.stringContaining('choose the properties anew')],
  ])('with %s is refused, and says why', async (name, line) => {
    // The wording is checked along with the error, because the three refusals share the field
    // `compositeKey` and differ in the advice they give.
    const { errorLine } = errorWordingIn({ translations: await strictTranslator('en') })
    const refused = runPackageCommand(project, 'base', addMember(name))
    expect(refused).toMatchObject({ kind: 'failure', error: { field: 'compositeKey' } })
    // Should the command succeed, the left side is `false` and the expectation fails, so the
    // narrowing needs no separate branch.
    expect(refused.kind === 'failure' && errorLine(refused.error)).toEqual(line)
  })

  test('that is broken is mended member by member', () => {
    const broken = buildProject({ base: { types: { Item: { key: ['pay', 'gone', 'stage'], properties } } } })
    // After `gone` is removed the key still holds `pay`, which cannot be a member. The step must
    // pass all the same, or a key with two faults could never be mended one member at a time.
    const mended = afterPackageCommands(broken, 'base', removeMember('gone'), removeMember('pay'))
    expect(itemIn(mended, 'base')).toHaveProperty('compositeKey', ['prop_stage'])
  })

  test('cannot stand beside a single row', () => {
    // The type has properties that could form a key, so the conflict comes from `singleEntry`
    // alone.
    const single = buildProject({ base: { types: { Item: { properties, singleEntry: true } } } })
    expect(runPackageCommand(single, 'base', addMember('stage'))).toMatchObject({
      error: { code: 'identityModeConflict' },
    })
  })

  test('of list elements binds its members to master data', () => {
    const lists = buildProject({
      base: {
        types: { Item: { properties: { steps: { elements: { code: 'string', name: 'string' }, key: ['name'] } } } },
      },
    })
    // The path leads to the list property, and the ID names a property of its elements, not one of
    // Item.
    const keyed = (name: string, isMember: boolean) =>
      setElementKeyMemberInPackage({ typeId, propertyPath: [idOf('steps')], propertyId: idOf(name), isMember })
    // `code` joins before `name` leaves, so the key has a member at every step and ends as `code`
    // alone.
    const after = afterPackageCommands(lists, 'base', keyed('code', true), keyed('name', false))
    // The new member has gained the binding to master data. The empty object for `name` only asks
    // that the property is still there.
    expect(itemIn(after, 'base')?.declared[0]?.type).toMatchObject({
      elementType: { schema: { elementKey: ['prop_code'], declared: [{ bindingHint: 'masterData' }, {}] } },
    })
  })
})
