/*
 * Checks the helpers that tie deployment to declarations: which declaration an entry reads, which
 * references a key follows, and how a faulty inline element or a property read is described. The
 * cases share one project in which the package `game` extends types of `base`.
 */
import { expect, test } from 'vitest'
import { enumerateInlineElementRows } from '#core/model/instances/inline-element-rows.ts'
import { MountedRow } from '#core/model/instances/mounted-row.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { composeOwnedInlineRows } from '#core/rows/identity/owned-inline-rows.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { DomainTypeName } from '#core/values/names/names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { mountPathOf } from '#fixtures/short-form/references.ts'
import {
  inlineElementDeployIssues,
  propertyReadSite,
  resolveCompositeKeyRefTargets,
  resolveEntryDeclaration,
} from './deploy-entry-sites.ts'

const typeId = (name: string) => DomainTypeId.trusted(`dt_${name}`)
const ITEM = { packageId: 'base', domainTypeId: 'dt_Item' }
const REWARDS = { elements: { count: { type: 'int32', bindingHint: 'masterData' } }, key: ['count'] }

/**
 * Each oddity serves a case. `Lost` extends a type that `base` does not declare, the only reward
 * has no `count` and so no id, and the key of `Drop` is listed in another order than its id uses.
 */
const PROJECT = buildProject({
  base: { types: { Item: { properties: { rewards: REWARDS } } }, rows: { Item: { sword: { rewards: [{}] } } } },
  game: {
    on: ['base'],
    types: {
      Drop: { key: ['other', 'item', 'code'], properties: { item: 'ref Item', other: 'ref Drop', code: 'string' } },
    },
    overlays: { Item: { of: 'base.Item' }, Lost: { of: 'base.Gone' } },
  },
})
const { pkg: base } = requirePackage(PROJECT, PackageId.trusted('base'))
const { pkg: game } = requirePackage(PROJECT, PackageId.trusted('game'))

test.each<[string, string, object | undefined]>([
  ['the type that an overlay extends', 'Item', { canonicalTypeId: 'dt_Item', definerPackageId: 'base' }],
  ['nothing for a type that the package does not declare', 'Shop', undefined],
])('an entry reads %s', (_, name, declaration) => {
  const found = resolveEntryDeclaration({ mountedTypeId: typeId(name) }, game, PROJECT.typeIndex)
  // For an undeclared type `declaration &&` leaves plain undefined, so the result must be exactly
  // that. Otherwise only the two listed fields are compared.
  expect(Result.unwrap(found)).toEqual(declaration && expect.objectContaining(declaration))
})

test('an entry behind a broken source names that source', () => {
  expect(resolveEntryDeclaration({ mountedTypeId: typeId('Lost') }, game, PROJECT.typeIndex)).toMatchObject({
    kind: 'failure',
    error: { cause: 'sourceUnresolved', source: { sourcePackageId: 'base', sourceTypeId: 'dt_Gone' } },
  })
})

test('the references of a key are resolved in the order of the id, up to the first that fails', () => {
  const { resolved } = requirePackage(PROJECT, game.id).requireTypeResolution(game, typeId('Drop'))
  // The key is listed as other, item, code, yet the target of `item` comes before that of `other`.
  // `code` is a string and yields no target.
  expect(resolveCompositeKeyRefTargets(resolved, ({ targetTypeId }) => Result.success(targetTypeId))).toEqual(
    Result.success(['dt_Item', 'dt_Drop']),
  )
  // Both references would fail here, so getting `dt_Item` alone shows that the first failure in id
  // order is the one returned.
  expect(resolveCompositeKeyRefTargets(resolved, ({ targetTypeId }) => Result.failure(targetTypeId))).toEqual(
    Result.failure('dt_Item'),
  )
})

test('an element without an id names its list and the package that wrote the row', () => {
  const mountPath = Result.unwrap(MountPath.restore(mountPathOf('base.Item/rewards')))
  if (mountPath.kind !== 'inlineElement') throw new Error('The mount leads to a list')
  // The rows are composed as `game` sees them although `base` wrote the sword, so the expected
  // author `base` cannot come from the viewing package.
  const rows = composeOwnedInlineRows(requirePackage(PROJECT, game.id), mountPath)
  if (rows.kind !== 'composed') throw new Error('The rows compose')
  // The index has to be the place among the composed rows, because the host of an issue is looked
  // up by it.
  const issues = rows.composition.rows.flatMap(({ instance }, inputIndex) =>
    enumerateInlineElementRows(instance, rows.slot).issues.map((issue) => ({ inputIndex, issue })),
  )
  expect(inlineElementDeployIssues(rows, issues)).toMatchObject([
    { hostType: ITEM, schemaName: 'Rewards', keyPropertyName: 'count', hostAuthorPackageId: 'base' },
  ])
})

test('a read names the declaration under which the row was read', () => {
  const [record] = base.authoredInstances
  if (record === undefined) throw new Error('The package has a row')
  // The view has no `viewSite`, so the site comes from the resolver. The selected type takes its
  // id from the criteria, `dt_Local`, while `viewTypeId` takes `dt_Item` from the site.
  const view = {
    kind: 'ordinary',
    criteria: { definitionTypeId: typeId('Local') },
    typeName: DomainTypeName.trusted('Weapon'),
  } as const
  const site = { packageId: game.id, domainTypeId: typeId('Item') }
  expect(propertyReadSite(MountedRow.of(record), view, { resolutionSiteFor: () => site })).toEqual({
    kind: 'ordinary',
    rowId: 'sword',
    rowTypeId: 'dt_Item',
    selectedType: { typeId: 'dt_Local', label: { kind: 'resolved', name: 'Weapon' } },
    packageId: 'game',
    viewTypeId: 'dt_Item',
  })
})
