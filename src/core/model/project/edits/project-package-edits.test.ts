/*
 * Follows edits through a small project of editable, bundled and npm packages: taking out a
 * dependency, taking out a package, refused edits and the commit of a command's value. Most
 * expectations come down to what the editable packages still reach after the edit and whether a
 * read-only package still needs what was removed.
 */
import { expect, test } from 'vitest'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { commitPackageMutation } from './package-command.ts'
import { editProjectPackage, readOnlyDependencyRoutes, remove, removeDependency } from './project-package-edits.ts'

const id = PackageId.trusted

/** The features `shop` and `gems` need what `shop` fetches. */
const features: ShortProject = {
  game: { on: ['shop', 'quests'] },
  quests: {},
  shop: { from: 'bundled', on: ['gems', 'core'] },
  gems: { from: 'bundled' },
  core: { from: 'npm' },
  unused: { from: 'bundled' },
}

// Without its dependency on `shop`, `game` no longer leads to `shop` and `gems`, which go as
// bundled packages that fell out of use, and then `core` goes because nothing reaches it. `unused`
// stays, since no editable package reached it before the edit either.
test('the last dependency on a feature takes all along that only it brought in', () => {
  const edit = { project: buildProject(features), packageId: id('game'), dependencyPackageId: id('shop') }
  const { project, removedPackageIds } = Result.unwrap(removeDependency(edit))
  expect(removedPackageIds).toEqual(['core', 'gems', 'shop'])
  expect([...project.packages.keys()]).toEqual(['game', 'quests', 'unused'])
})

test('own packages stay when nobody depends on them', () => {
  const edit = { project: buildProject(features), packageId: id('game'), dependencyPackageId: id('quests') }
  expect(Result.unwrap(removeDependency(edit)).removedPackageIds).toEqual([])
})

// `shop` is not editable, so the declaration in `game` is taken out first; otherwise `shop` would
// be listed as a missing dependency afterwards.
test('a package from elsewhere leaves with the declarations that would bring it back', () => {
  const { project, removedPackageIds } = Result.unwrap(
    remove({ project: buildProject(features), packageId: id('shop') }),
  )
  expect(removedPackageIds).toEqual(['core', 'gems', 'shop'])
  expect(project.dependencyGraph.findMissingDependencies()).toEqual([])
})

test('an own package leaves the declarations of others pointing to it', () => {
  const { project, removedPackageIds } = Result.unwrap(
    remove({ project: buildProject(features), packageId: id('quests') }),
  )
  expect(removedPackageIds).toEqual(['quests'])
  expect(project.getPackage(id('game'))?.dependencies.has(id('quests'))).toBe(true)
})

// `shop` needs `gems` and cannot be edited, so its declaration stays and it is named as the
// keeper. The route therefore points one step higher, to the declaration of `shop` in `game`.
// `quests` is editable and has no routes.
test('a package that a read-only one needs stays, and the way to free it is known', () => {
  const project = buildProject(features)
  const refusal = { kind: 'keptByReadOnlyPackages', packageIds: ['shop'] }
  expect(remove({ project, packageId: id('gems') })).toEqual(Result.failure(refusal))
  const route = { targetPackageId: 'game', dependencyPackageId: 'shop' }
  expect(readOnlyDependencyRoutes(project, id('gems'))).toEqual([route])
  expect(readOnlyDependencyRoutes(project, id('quests'))).toEqual([])
})

// The first refusal comes from the edit itself, the second from the check of the target package,
// which runs before the edit is called.
test('a refused edit changes nothing and tells why', () => {
  const project = buildProject(features)
  const rename = (pkg: EditablePackage) => EditablePackage.updateMetadata(pkg, { version: 'new' })
  expect(editProjectPackage(project, id('game'), rename)).toMatchObject({ error: { kind: 'invalidPackageVersion' } })
  expect(editProjectPackage(project, id('shop'), rename)).toMatchObject({ error: { kind: 'packageNotEditable' } })
})

test('a command gives the edited package or the whole project', () => {
  const project = buildProject(features)
  const game = project.getPackage(id('game')) ?? expect.fail('no game')
  const commit = (value: Parameters<typeof commitPackageMutation>[2]) =>
    Result.unwrap(commitPackageMutation(project, game.id, value))
  // Putting back the same package object must give the same project object, so that callers can
  // tell by identity that nothing changed.
  expect(commit({ edit: game, result: undefined })).toBe(project)
  const edit = game.withFields({ name: PackageName.trusted('Duel') })
  expect(commit({ edit, result: undefined }).getPackage(game.id)).toBe(edit)
  const other = buildProject({})
  expect(commit({ project: other, result: undefined })).toBe(other)
})
