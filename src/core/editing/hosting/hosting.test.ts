/*
 * Checks the way from rows in a fetched package to the package that keeps their changes, on small
 * projects built in memory. The first group resolves candidates and turns them into an action, the
 * second makes a host ready with its dependencies, and the third opens the whole table, which
 * joins both steps. The constants below are shared by the groups, and nearly every project has
 * `lib`, the package that declares the type.
 */
import { describe, expect, test } from 'vitest'
import { resolveMasterDataEditorRouteContext } from '#core/editing/master-index/editor-routes.ts'
import type { Project } from '#core/model/project/project.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { resolveEditingTargetCandidates } from './editing-targets.ts'
import { type EnsureCommand, ensureMasterDataEditing } from './ensure-editing.ts'
import { openTable } from './opened-table.ts'
import { resolveHostingRedirectAction } from './redirect-action.ts'

/**
 * Types of the builder are addressed as `dt_` and their name.
 */
const ITEM = { packageId: PackageId.trusted('lib'), domainTypeId: DomainTypeId.trusted('dt_Item') }
/**
 * Both ends are the same, so the route leads straight to the declaration in `lib`.
 */
const ROUTE = { direct: ITEM, canonical: ITEM }
const ITEMS = { types: { Item: { properties: { label: 'string' } } }, rows: { Item: { sword: {} } } } as const
/**
 * Being from npm makes it a package that cannot be edited, and its version comes back below as the
 * version range.
 */
const LIB: ShortPackage = { ...ITEMS, from: 'npm', version: '1.2.0' }
/**
 * Declares an `Item` of the package's own on top of the one in `lib`, which gives that package a
 * type id to navigate to.
 */
const EXTENSION = { overlays: { Item: { of: 'lib.Item' } } }

/**
 * The changes are spread last, so a case can replace the route or name the package of the rows.
 */
const ensure = (project: Project, host: string, changes: Partial<EnsureCommand> = {}) =>
  ensureMasterDataEditing({
    project,
    command: { hostPackageId: PackageId.trusted(host), sourceRoute: ROUTE, ...changes },
  })

describe('who keeps changes of rows that cannot be edited', () => {
  // Each case gives the packages beside `lib` and the action they lead to. With none beside it
  // nobody can be refused either, hence the empty refusals of the last case.
  test.each<[string, ShortProject, object]>([
    ['the only package of the project', { game: {} }, { kind: 'lazy-edit', host: 'game' }],
    [
      'one of several, as somebody chooses',
      { game: {}, event: {} },
      { kind: 'choose-host', options: ['game', 'event'] },
    ],
    [
      'the one that changes such rows already',
      { game: {}, event: { on: ['lib'], changes: { 'lib.Item': { sword: { label: 'Axe' } } } } },
      { kind: 'lazy-edit', host: 'event' },
    ],
    [
      'the one that extends the type, by its own declaration',
      { game: {}, event: { on: ['lib'], ...EXTENSION } },
      { kind: 'navigate', host: 'event', ownTypeId: 'dt_Item' },
    ],
    ['a package yet to be made', {}, { kind: 'create-local-package', refusals: [] }],
  ])('%s', (_, others, action) => {
    const project = buildProject({ lib: LIB, ...others })
    const resolution = resolveEditingTargetCandidates({ project, sourceRoute: ROUTE, rowPackageId: ITEM.packageId })
    expect(resolveHostingRedirectAction(resolution)).toEqual(action)
  })

  test('the chosen one, and no package that the rows need themselves', () => {
    // `lib` needs `base`, so `base` cannot depend on `lib` in turn; `game` and `event` remain to
    // choose from.
    const project = buildProject({ lib: { ...LIB, on: ['base'] }, base: {}, game: {}, event: {} })
    const resolution = resolveEditingTargetCandidates({ project, sourceRoute: ROUTE, rowPackageId: ITEM.packageId })
    expect(resolveHostingRedirectAction(resolution, PackageId.trusted('event'))).toEqual({
      kind: 'lazy-edit',
      host: 'event',
    })
    // A choice that is not among the candidates counts as no choice, and the question is asked
    // again.
    expect(resolveHostingRedirectAction(resolution, PackageId.trusted('base'))).toMatchObject({ kind: 'choose-host' })
    // With `base` as the only other package, the refusal names it together with the dependency
    // that would close the cycle.
    const alone = buildProject({ lib: { ...LIB, on: ['base'] }, base: {} })
    expect(
      resolveEditingTargetCandidates({ project: alone, sourceRoute: ROUTE, rowPackageId: ITEM.packageId }),
    ).toEqual({ kind: 'cycleRefused', refusals: [{ host: 'base', dependency: 'lib' }] })
  })
})

describe('a package that keeps changes of others', () => {
  test('depends on them from then on, on fetched ones in their version', () => {
    const rows = { rows: { 'lib.Item': { bow: {} } } }
    // `more` has a row of its own for the type of `lib`, so the type and the rows come from two
    // packages.
    const project = buildProject({ lib: LIB, more: { from: 'bundled', on: ['lib'], ...rows }, game: {} })
    const host = Result.unwrap(ensure(project, 'game', { rowPackageId: PackageId.trusted('more') }))
    // The package of the route is added first. In the other order `lib` would be reached through
    // `more` and not be declared itself.
    expect([...host.dependencies]).toEqual([
      { packageId: 'lib', source: { kind: 'npm', packageName: 'lib' }, versionRange: '1.2.0' },
      { packageId: 'more', source: { kind: 'project' } },
    ])
    // With the host in the project nothing is left to add, so the very same object has to come
    // back, not an equal one.
    const edited = Result.unwrap(project.withUpdatedPackage(host))
    expect(Result.unwrap(ensure(edited, 'game'))).toBe(host)
  })

  // Each case breaks one condition: `lib` without types, a canonical type in `game` where the
  // declaration leads to `lib`, an unknown package of the rows, a dependency that would close a
  // cycle, and a host from npm.
  test.each<[string, ShortProject, Partial<EnsureCommand>, object]>([
    [
      'the type has gone',
      { lib: { from: 'npm' }, game: {} },
      {},
      { kind: 'unresolvedImport', typeLabel: { kind: 'unresolved', typeId: 'dt_Item' } },
    ],
    [
      'the rows stand under another type',
      { lib: LIB, game: {} },
      { sourceRoute: { direct: ITEM, canonical: { ...ITEM, packageId: PackageId.trusted('game') } } },
      { code: 'directSourceIdentityMismatch', cause: { actual: ITEM } },
    ],
    [
      'the package of the rows has gone',
      { lib: LIB, game: {} },
      { rowPackageId: PackageId.trusted('more') },
      { code: 'rowPackageMissing', cause: { rowPackageId: 'more' } },
    ],
    [
      'they depend on the package',
      { lib: { ...LIB, on: ['game'] }, game: {} },
      {},
      { code: 'dependencyDependsOnHost', cause: { dependencyPackageId: 'lib' } },
    ],
    ['the package cannot be edited itself', { lib: LIB, game: { from: 'npm' } }, {}, { kind: 'packageNotEditable' }],
  ])('is refused when %s', (_, packages, changes, error) => {
    // Matches in part, so members of the error that a case leaves out are not compared.
    expect(ensure(buildProject(packages), 'game', changes)).toMatchObject({ kind: 'failure', error })
  })
})

describe('the rows that a page shows', () => {
  // No host is passed to `openTable`, so these tables show what happens before anybody chooses
  // one.
  const opened = (others: ShortProject, typeName = 'Item', packageId = 'lib') => {
    const project = buildProject({ lib: LIB, ...others })
    const request = { packageId: PackageId.trusted(packageId), domainTypeId: DomainTypeId.trusted(`dt_${typeName}`) }
    const context = resolveMasterDataEditorRouteContext({ project, ...request })
    return openTable({ project, catalog: smallCatalog, context })
  }

  test('are those of the host, with the dependencies that its first edit adds', () => {
    const table = opened({ game: {} })
    // Narrows the type for the lines below, and fails the test if the table is blocked.
    if (table.kind !== 'rows') throw new Error('the rows are there')
    expect([table.editPkg.id, [...table.editPkg.dependencies.keys()]]).toEqual(['game', ['lib']])
    // The shown `game` has the dependency already, while the project gets it only when this
    // command is carried out.
    expect(table).toMatchObject({ definitionPackageId: 'lib', ensure: { hostPackageId: 'game', rowPackageId: 'lib' } })
  })

  test('stand under the address of the host once it declares the type or changes rows', () => {
    expect(opened({ game: { on: ['lib'], ...EXTENSION } })).toMatchObject({
      editPkg: { id: 'game' },
      movedTo: { packageId: 'game', domainTypeId: 'dt_Item' },
    })
    // `game` depends on `lib` already, so making it ready changes nothing, and the table moves to
    // its address. The type is still declared in `lib`, which the target names as owner of the
    // rows.
    const changing = { on: ['lib'], changes: { 'lib.Item': { sword: { label: 'Axe' } } } }
    expect(opened({ game: changing })).toMatchObject({
      editPkg: { id: 'game' },
      definitionPackageId: 'lib',
      movedTo: { packageId: 'game', domainTypeId: 'dt_Item', rowOwnerPackageId: 'lib' },
    })
  })

  test('can be read while nobody can change them', () => {
    // Without a host the table stays with `lib`, and the notice tells why no edit is possible.
    expect(opened({})).toMatchObject({ editPkg: { id: 'lib' }, notice: { reason: { kind: 'noOwnPackage' } } })
  })

  test('are none where players have all values', () => {
    // The one property is bound to user data, which leaves no use for rows. A row that exists all
    // the same is shown, as the second expectation checks.
    const types = { Level: { properties: { exp: { type: 'int32', bindingHint: 'userData' } } } } as const
    expect(opened({ game: { types } }, 'Level', 'game')).toMatchObject({ reason: { kind: 'rowsUnused' } })
    expect(opened({ game: { types, rows: { Level: { one: {} } } } }, 'Level', 'game')).toMatchObject({ kind: 'rows' })
  })
})
