/*
 * Runs the command on a small project in which the package game depends on base and its type Item.
 * Each case varies what game declares and looks at the extension that is returned.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { extendMountedType } from './extend-mounted-type.ts'

const mountPath = {
  kind: 'dependency',
  firstHopPackageId: PackageId.trusted('base'),
  typeId: DomainTypeId.trusted('dt_Item'),
} as const

/**
 * Flattens the outcome and adds the number of types that game has after the edit, which shows
 * whether one was added.
 */
const extended = (game: ShortPackage) => {
  const project = buildProject({ base: { types: { Item: {} } }, game: { on: ['base'], ...game } })
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  return Result.map(extendMountedType(mountPath)({ project, pkg, catalog }), (value) => ({
    ...value.result,
    typeCount: 'edit' in value ? value.edit.domainTypes.size : 0,
  }))
}

test('a type of another package is extended once, and that extension is used again', () => {
  const made = extended({})
  expect(made).toMatchObject({ value: { typeName: 'Item', isNew: true, typeCount: 1 } })
  // Whoever else extends the type at the same time makes the same one.
  expect(extended({ types: { Goods: {} } })).toMatchObject({ value: { typeId: Result.unwrap(made).typeId } })
  // Goods already extends the type, so the count stays at 1.
  expect(extended({ overlays: { Goods: { of: 'base.Item' } } })).toEqual(
    Result.success({ typeId: 'dt_Goods', typeName: 'Goods', isNew: false, typeCount: 1 }),
  )
  // An own Item that extends nothing is not taken for the extension, and adding one beside it
  // fails.
  expect(extended({ types: { Item: {} } })).toMatchObject({ kind: 'failure' })
})
