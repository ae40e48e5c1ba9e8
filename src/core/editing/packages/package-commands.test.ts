import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { addProjectDependency } from './dependency-declaration.ts'
import { renameLocal, withNewPackage } from './package-commands.ts'

const project = buildProject({ game: { on: ['shop'] }, 'spring.event': {}, shop: { from: 'npm', on: ['game'] } })
const game = PackageId.trusted('game')

test.each([
  ['Spring-Event', 'packageDirectoryName.collision', { directory: 'spring-event', conflictingId: 'spring.event' }],
  ['@+', 'packageDirectoryName.noFileNameCharacters', {}],
  ['a'.repeat(236), 'packageDirectoryName.nameTooLong', { bytes: 241, maxBytes: 240 }],
  ['AUX', 'packageDirectoryName.reservedName', { name: 'aux' }],
  ['duel', 'packageIdRename.externalReferences', { externalPackage: 'shop' }],
])('a package cannot get the id %s', (id, code, context) => {
  const renamed = renameLocal(project, game, PackageId.trusted(id))
  expect(renamed).toMatchObject({ kind: 'failure', error: { field: 'packageId', code, context } })
})

test.each([
  ['season', { kind: 'success' }],
  ['game', { kind: 'failure', error: { field: 'packageId' } }],
  ['Spring-Event', { kind: 'failure', error: { field: 'packageId', code: 'packageDirectoryName.collision' } }],
])('a package that is made already is added as %s', (id, outcome) => {
  const made = buildProject({ [id]: { types: { Item: {} } } }).getPackage(PackageId.trusted(id))
  expect(made && withNewPackage(project, made)).toMatchObject(outcome)
})

test('a package may get another spelling of its own id', () => {
  const own = buildProject({ game: {} })
  expect(Result.unwrap(renameLocal(own, game, game))).toBe(own)
  expect(Result.unwrap(renameLocal(own, game, PackageId.trusted('Game'))).packages.has(game)).toBe(false)
})

test.each([
  ['shop', { kind: 'npm', packageName: 'shop' }],
  ['items', { kind: 'project' }],
  ['circle', undefined],
  ['gone', undefined],
])('a package uses %s of its project, declared where it is expected', (id, source) => {
  const open = buildProject({ game: {}, shop: { from: 'npm' }, items: { from: 'bundled' }, circle: { on: ['game'] } })
  const pkg = requirePackage(open, game).pkg
  const added = addProjectDependency(PackageId.trusted(id))({ project: open, pkg, catalog: smallCatalog })
  const edited = Result.valueOrUndefined(added)
  const declared = edited && 'project' in edited ? requirePackage(edited.project, game).pkg.dependencies.toArray() : []
  expect(declared.map((dependency) => dependency.source)).toEqual(source === undefined ? [] : [source])
})
