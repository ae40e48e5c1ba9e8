/*
 * Checks the list model of a small project: the counts for each package, the reuse of records
 * after an edit, and the missing packages with their dependents. The project and its model are
 * built once and shared, since an edit gives a new project.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { getUIProjectModel } from './project-read-model.ts'

/**
 * `game` depends on `shop`, which the project holds, and on `lost`, which it lacks. One master
 * data and one user data resource make its `resourceCount` 2.
 */
const project = buildProject({
  game: {
    on: ['shop', 'lost'],
    types: { Item: {} },
    masterData: { Items: { model: 'shop/ItemModel' } },
    userData: { Bag: { model: 'shop/ItemModel' } },
  },
  shop: { from: 'localFile' },
})
const model = getUIProjectModel(project)

test('a package is listed with what it holds', () => {
  expect(model.packages).toMatchObject([
    { id: 'game', isEditable: true, domainTypeCount: 1, resourceCount: 2 },
    { id: 'shop', isEditable: false, domainTypeCount: 0, resourceCount: 0 },
  ])
})

test('an edit leaves the records of the other packages alone', () => {
  const game = project.getPackage(PackageId.trusted('game'))
  const edited = game && project.withUpdatedPackage(game.withFields({ name: PackageName.trusted('Duel') }))
  // Should the edit not come about, the unchanged project is read and the name check fails.
  const { packages } = getUIProjectModel(edited ? Result.unwrap(edited) : project)
  expect(packages[0]).toMatchObject({ name: 'Duel' })
  expect(packages[1]).toBe(model.packages[1])
})

test('missing packages are listed with those that need them', () => {
  expect(model.missingPackageIds).toEqual(['lost'])
  expect(model.usersOf(PackageId.trusted('lost'))).toEqual([{ packageId: 'game', packageName: 'game' }])
})
