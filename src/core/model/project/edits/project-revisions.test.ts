/*
 * Checks when an edited project is accepted and what a change of a package id does to the rest of
 * the project. One group of tests edits overlays of a single base type, another renames packages
 * inside and outside a dependency circle. Refusals are compared as values, and for renames also in
 * the form that the error mapping gives them.
 */
import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import {
  acceptProjectRevision,
  packageRenameRefusalToApplicationError,
  renameLocalPackage,
  updateProjectPackage,
} from './project-revisions.ts'

const id = PackageId.trusted
const packageOf = (project: Project, text: string) => project.getPackage(id(text)) ?? expect.fail(`no package ${text}`)

const base = { types: { Item: { properties: { price: 'int32' } } } }
/**
 * Every name becomes an overlay of the same type `base.Item`, so two names are enough for a
 * duplicate.
 */
const overlays = (...names: readonly string[]) => ({
  on: ['base'],
  overlays: Object.fromEntries(names.map((name) => [name, { of: 'base.Item' }])),
})
const projectWith = (event: ShortProject[string]) => buildProject({ base, event })

// In the last row Item and Gem were doubled before and are let through, but a pair with Coin was
// not there as a whole, so Coin is reported.
test.each([
  ['a second overlay of one type is refused', ['Item'], ['Item', 'Gem'], 'dt_Gem'],
  ['one that was there before is not', ['Item', 'Gem'], ['Item', 'Gem'], undefined],
  ['a third one is refused beside them', ['Item', 'Gem'], ['Item', 'Gem', 'Coin'], 'dt_Coin'],
])('%s', (_, before, after, refused) => {
  const previous = projectWith(overlays(...before))
  const edited = updateProjectPackage(previous, id('event'), packageOf(projectWith(overlays(...after)), 'event'))
  // For the accepted case `refused` is undefined, and so is the whole expectation, which matches
  // the missing error.
  expect(edited.kind === 'failure' ? edited.error : undefined).toEqual(
    refused && expect.objectContaining({ kind: 'duplicateCanonicalOverlay', duplicateOverlayId: refused }),
  )
})

// A wrong id is a mistake of the caller and throws, whereas refusals come back as a failure
// result.
test('an edit must keep the id of its package', () => {
  const project = projectWith({})
  expect(() => updateProjectPackage(project, id('event'), packageOf(project, 'base'))).toThrow(
    'package update changed package identity',
  )
})

/** p1 "b" → p2 "a" → p3 "c" → p1, and a type of each that the next one refers to. */
const circle = ['b', 'a', 'c'].reduce<Project>(
  (project, name, index) => {
    // Index 0 names p1 "b", index 1 names p2 "a" and index 2 names p3 "c", so that the order of
    // names differs from the order of ids.
    const pkg = packageOf(project, `p${index + 1}`).withFields({ name: PackageName.trusted(name) })
    return Result.unwrap(project.withUpdatedPackage(pkg))
  },
  buildProject({
    p1: {
      on: ['p2'],
      types: { Shop: { properties: { price: 'int32' } } },
      rows: { Shop: { market: { price: 1 } } },
      overlays: { Gem: { of: 'p2.Gem' } },
    },
    p2: { on: ['p3'], types: { Gem: {} } },
    p3: { on: ['p1'], overlays: { Shop: { of: 'p1.Shop' } }, changes: { 'p1.Shop': { market: { price: 2 } } } },
  }),
)

// The path starts at p2 because its name "a" sorts first, not at p1 with the lowest id, and it
// repeats its start at the end.
test('a circle is told from the first of its names on', () => {
  const [component, ...others] = circle.dependencyGraph.findCyclicDependencyComponents()
  expect(others).toEqual([])
  expect(component?.representativeCycle).toEqual({
    packageIds: ['p2', 'p3', 'p1', 'p2'],
    packageNames: ['a', 'c', 'b', 'a'],
  })
})

test('a package gets its new id everywhere, also inside a circle', () => {
  const renamed = Result.unwrap(renameLocalPackage(circle, id('p1'), id('q1')))
  const resolutions = renamed.typeIndex.resolvedTypesInPackage(packageOf(renamed, 'q1'))
  expect(resolutions.get(DomainTypeId.trusted('dt_Shop'))?.canonicalType?.packageId).toBe('q1')
  // The quotes limit the search to whole strings, so an id that stands inside a longer text is not
  // found by it. The way back then compares the full snapshots and shows that the rename lost
  // nothing.
  expect(JSON.stringify(toProjectSnapshotDto(renamed))).not.toContain('"p1"')
  const back = Result.unwrap(renameLocalPackage(renamed, id('q1'), id('p1')))
  expect(toProjectSnapshotDto(back)).toEqual(toProjectSnapshotDto(circle))
})

test('the id that a package has already changes nothing', () => {
  expect(Result.unwrap(renameLocalPackage(circle, id('p1'), id('p1')))).toBe(circle)
})

test('a package on which one from elsewhere depends keeps its id', () => {
  const project = buildProject({ p1: {}, market: { from: 'github', on: ['p1'] } })
  const refused = renameLocalPackage(project, id('p1'), id('q1'))
  expect(refused).toEqual(Result.failure({ kind: 'externalReferences', externalPackageId: 'market' }))
  expect(refused.kind === 'failure' && packageRenameRefusalToApplicationError(refused.error)).toMatchObject({
    code: 'packageIdRename.externalReferences',
    field: 'packageId',
    context: { externalPackage: 'market' },
  })
})

// p2 names q1 while no such package is there. Once p1 bears that id, its own dependency on p2
// completes q1 → p2 → q1.
test('a new id that closes a circle is refused', () => {
  const project = buildProject({ p1: { on: ['p2'] }, p2: { on: ['q1'] } })
  const refused = renameLocalPackage(project, id('p1'), id('q1'))
  expect(refused.kind === 'failure' && packageRenameRefusalToApplicationError(refused.error)).toMatchObject({
    code: 'packageIdRename.dependencyCycle',
    context: { cycle: 'q1 → p2 → q1' },
  })
})

// The root type moves from `base` to `core`, so the old pair is only recognised when the new id is
// translated back. The second check shows that the same pair is refused where it was not there
// before.
test('overlays that were doubled under the old id do not block a rename', () => {
  const project = projectWith(overlays('Item', 'Gem'))
  expect(renameLocalPackage(project, id('base'), id('core')).kind).toBe('success')
  expect(acceptProjectRevision(projectWith({}), project).kind).toBe('failure')
})
