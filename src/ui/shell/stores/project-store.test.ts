/*
 * Checks the package summaries that pages select, and the read model they are made from. One
 * project and its model serve all tests; the edit makes a new project beside them. Several checks
 * compare by identity, because the caches are meant to hand back the same lists and records.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { LocalizedDisplay } from '#core/values/types/localized-display.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { getUIProjectModel } from './project-read-model.ts'
import { selectPackageSummaries } from './project-store.ts'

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

// The whole records are compared, so `sourcePath` has to show up for `shop` with its folder, and
// `game` must not name one.
test('a summary counts what a package holds, and names the folder of one from this computer', () => {
  expect(selectPackageSummaries({ projectDetail: model })).toEqual([
    {
      id: 'game',
      name: 'game',
      display: LocalizedDisplay.empty,
      resourceCount: 2,
      domainTypeCount: 1,
      isEditable: true,
      sourceKind: 'project',
    },
    {
      id: 'shop',
      name: 'shop',
      display: LocalizedDisplay.empty,
      resourceCount: 0,
      domainTypeCount: 0,
      isEditable: false,
      sourceKind: 'localFile',
      sourcePath: '/packages/shop',
    },
  ])
})

test('summaries stay the same list until the project changes, without a project too', () => {
  const select = (projectDetail: typeof model | null) => selectPackageSummaries({ projectDetail })
  // The same project gives the cached model, and the summaries are cached by that model, so both
  // calls end at one list.
  expect(select(getUIProjectModel(project))).toBe(select(model))
  // Null cannot be a key of the cache; here one shared empty list keeps the identity.
  expect(select(null)).toBe(select(null))
})

test('an edit leaves the records of the other packages alone', () => {
  const game = project.getPackage(PackageId.trusted('game'))
  const edited = game && project.withUpdatedPackage(game.withFields({ name: PackageName.trusted('Duel') }))
  const { packages } = getUIProjectModel(edited ? Result.unwrap(edited) : project)
  expect(packages[0]).toMatchObject({ name: 'Duel' })
  // Records are cached by package, and `shop` is the same package in both projects.
  expect(packages[1]).toBe(model.packages[1])
})

test('missing packages are listed with those that need them', () => {
  expect(model.missingPackageIds).toEqual(['lost'])
  expect(model.usersOf(PackageId.trusted('lost'))).toEqual([{ packageId: 'game', packageName: 'game' }])
})
