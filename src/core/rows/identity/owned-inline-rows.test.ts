/*
 * Checks when the elements of an inline list can be read as rows by the package `game`, and which
 * reason is given when they cannot. Each case builds a project, turns a short mount into a mount
 * path and composes the rows. The last test separates three roles: who wrote the row, who declared
 * the list and who filled it.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { mountPathOf } from '#fixtures/short-form/references.ts'
import { composeOwnedInlineRows } from './owned-inline-rows.ts'

/**
 * `count` is the key of the elements, which is why the composed slot shows `prop_count` as its
 * element key. The cases for a missing or wrong key change only this part.
 */
const LIST = { elements: { count: { type: 'int32', bindingHint: 'masterData' } }, key: ['count'] }
const BASE: ShortPackage = {
  types: { Item: { properties: { rewards: LIST } } },
  rows: { Item: { sword: { rewards: [{ count: 1 }] }, axe: {} } },
}

/** The elements of `rewards`, read by the package `game`. */
function readRewards(packages: ShortProject, mount = 'base.Item/rewards') {
  const bound = requirePackage(buildProject(packages), PackageId.trusted('game'))
  const mountPath = Result.unwrap(MountPath.restore(mountPathOf(mount)))
  // Narrows the path to the kind that is passed on, and makes a mistyped mount fail here and not
  // as an unresolved result.
  if (mountPath.kind !== 'inlineElement') throw new Error('The mount leads to a list')
  return composeOwnedInlineRows(bound, mountPath)
}

const unresolved = (reason: object) => ({ kind: 'unresolved', reason })
const game: ShortPackage = { on: ['base'] }
/**
 * Used for two packages, neither of which depends on the other. Both write row `bow`, and that is
 * a conflict even though the two rows have the same content. In the first case a single package
 * adds `bow`, and the rows compose.
 */
const rival = { on: ['base'], rows: { 'base.Item': { bow: {} } } }
const host = { packageId: 'base', domainTypeId: 'dt_Item' }

test.each<[string, ShortProject, object]>([
  [
    'with the rows of all packages',
    { base: BASE, game, event: { on: ['base'], rows: { 'base.Item': { bow: {} } } } },
    { kind: 'composed', slot: { hostType: host, steps: [{ propertyName: 'rewards', elementKey: ['prop_count'] }] } },
  ],
  ['not from a type that is gone', { base: {}, game }, unresolved({ kind: 'projection' })],
  [
    'not while packages disagree on a row',
    { base: BASE, game, one: rival, two: rival },
    unresolved({ kind: 'hostRowConflict', hostType: host, conflicts: [{ rowId: 'bow' }] }),
  ],
  [
    'not without a key for the elements',
    { base: { types: { Item: { properties: { rewards: { elements: { count: 'int32' } } } } } }, game },
    unresolved({ kind: 'missingElementKey', propertyId: 'prop_rewards', index: 0 }),
  ],
  [
    'not with a key that names no property',
    { base: { types: { Item: { properties: { rewards: { ...LIST, key: ['gone'] } } } } }, game },
    unresolved({ kind: 'invalidSchema', diagnostics: [{ propertyPath: ['prop_rewards'] }] }),
  ],
])('elements are read %s', (_, packages, expected) => {
  expect(readRewards(packages)).toMatchObject(expected)
})

test('a list counts as that of the package that wrote it, not of the author of the row', () => {
  // `base` writes the rows but knows no `rewards`. Each package that uses `declaring` adds its own
  // property of that name through an overlay.
  const base: ShortPackage = { types: { Item: {} }, rows: { Item: { sword: {}, axe: {} } } }
  const declaring: ShortPackage = {
    on: ['base'],
    overlays: { Item: { of: 'base.Item', properties: { rewards: LIST } } },
  }
  // Fills the list on `sword`, a row of `base`, so the writer of the list differs from the author
  // of the row in both expectations below.
  const changes = { 'base.Item': { sword: { rewards: [{ count: 1 }] } } }
  expect(readRewards({ base, game: { ...declaring, changes } }, 'Item/rewards')).toMatchObject({ kind: 'composed' })
  // `game` reads the list it declares, but `event` filled the one from its own overlay. The
  // declarations differ although the property name is the same, so the result names `game` as
  // expected and `event` as actual.
  expect(readRewards({ base, game: declaring, event: { ...declaring, changes } }, 'Item/rewards')).toMatchObject(
    unresolved({
      kind: 'writerDeclarationMismatch',
      writerPackageId: 'event',
      rowKey: 'row_sword',
      expected: { packageId: 'game' },
      actual: { packageId: 'event' },
    }),
  )
})
