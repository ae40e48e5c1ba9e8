/*
 * Checks how a project takes edits, drafts, renames and additions of packages, and when it refuses
 * them. Edits give a new project and leave the shared one as it was, so the tests do not depend on
 * their order.
 */
import { expect, test } from 'vitest'
import { Package } from '#core/model/packages/package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'

const id = PackageId.trusted
/**
 * `awaited` is named as a dependency of `game` but is not among the packages, so the project holds
 * two packages and knows three ids.
 */
const project = buildProject({
  game: { on: ['base'], dependencies: [{ packageId: 'awaited', source: { kind: 'npm', packageName: 'awaited' } }] },
  base: { from: 'github' },
})
const packageOf = (text: string): Package => project.getPackage(id(text)) ?? expect.fail(`no package ${text}`)
const game = packageOf('game')
const renamed = game.withFields({ name: PackageName.trusted('Duel') })

test('an edit that changes nothing gives the same project', () => {
  // The comparison is by identity. Whatever is remembered per project object, such as its bound
  // packages, stays usable after an edit without effect.
  expect(Result.unwrap(project.withUpdatedPackage(game))).toBe(project)
  expect(Result.unwrap(project.withReplacedPackage(packageOf('base')))).toBe(project)
  expect(Result.unwrap(project.forPackageRevision(game)).project).toBe(project)
})

test('a draft of a package gets one project of its own', () => {
  const revision = Result.unwrap(project.forPackageRevision(renamed))
  expect(revision.project.getPackage(game.id)).toBe(renamed)
  // The same draft must give the same revision, or `requirePackageRevision` would bind a new
  // object at each call.
  expect(Result.unwrap(project.forPackageRevision(renamed))).toBe(revision)
  expect(project.getPackage(game.id)).toBe(game)
})

test('only packages of the project folder take edits, all take new releases', () => {
  const base = packageOf('base').withFields({ version: '1.1.0' })
  expect(project.withUpdatedPackage(base)).toEqual(Result.failure({ kind: 'packageNotEditable', packageId: 'base' }))
  expect(Result.unwrap(project.withReplacedPackage(base)).getPackage(base.id)).toBe(base)
})

// Undefined means that the rename may go ahead. `awaited` counts as taken although no such package
// is present, because `game` already refers to it.
test.each([
  ['lost', 'free', { kind: 'notFound', entity: 'Package', key: 'lost' }],
  ['base', 'free', { kind: 'packageNotEditable', packageId: 'base' }],
  ['game', 'base', { kind: 'duplicate', entity: 'PackageId', value: 'base' }],
  ['game', 'awaited', { kind: 'duplicate', entity: 'PackageId', value: 'awaited' }],
  ['game', 'free', undefined],
])('the id of "%s" becomes "%s"', (from, to, refusal) => {
  expect(project.localPackageRenameRefusal(id(from), id(to))).toEqual(refusal)
})

test('a new package does not take the id of one that could not be fetched', () => {
  const created = Package.createLocal(id('awaited'), PackageName.trusted('Mine'))
  expect(project.withAddedPackage(created).kind).toBe('failure')
  // With the source that the dependency asks for, the package is the awaited one itself and is let
  // in, which makes three.
  const fetched = created.withFields({ source: { kind: 'npm', packageName: 'awaited' } })
  expect(Result.unwrap(project.withAddedPackage(fetched)).packages.size).toBe(3)
})

test('references name packages, also one that is gone', () => {
  expect(project.standingPackageRef(id('base'))).toEqual({ packageId: 'base', packageName: 'base', editable: false })
  expect(project.possiblyAbsentPackageRef(id('lost'))).toEqual({ packageId: 'lost' })
})
