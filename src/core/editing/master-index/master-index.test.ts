/*
 * Builds small in-memory projects and checks three things about tables of master data: which route
 * context a package and type lead to, which tables are listed in which order, and how many rows
 * each is said to have. The index mostly works out its counts by arithmetic, without composing the
 * rows that a table shows. `shownRows` therefore opens the same table step by step, from target to
 * route context to opened table to grid declaration, and gives the count to compare with.
 */
import { describe, expect, test } from 'vitest'
import { ownRows } from '#core/deploy/rows/host-rows.ts'
import { openTable } from '#core/editing/hosting/opened-table.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { EditedRows } from '#fixtures/grid-edits.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { resolveMasterDataEditorRouteContext } from './editor-routes.ts'
import { type GridDefinitionSource, resolveMasterDataGridDeclaration } from './grid-declaration.ts'
import { type IndexTable, resolveMasterDataIndexEditorTarget } from './index-entries.ts'
import { buildMasterDataIndexGroups } from './index-groups.ts'

/**
 * Two rows, so counts below start from 2. `price` carries no binding hint, which makes the type
 * eligible for a table even without rows.
 */
const item = { types: { Item: { properties: { price: 'int32' } } }, rows: { Item: { sword: {}, bow: {} } } } as const

const listed = (project: Project) =>
  buildMasterDataIndexGroups(project, smallCatalog).map(({ packageId, entries }) => [
    packageId,
    entries.map((entry) => `${entry.packageId}.${entry.name ?? '?'} ${entry.instanceCount}`),
  ])

/** Opens the table as its page does. */
function shownRows(project: Project, entry: IndexTable): number | undefined {
  // Each step that fails ends in undefined, which equals no `instanceCount`, so a table that does
  // not open fails the comparison instead of passing unnoticed.
  const target = resolveMasterDataIndexEditorTarget(entry)
  const context = target && resolveMasterDataEditorRouteContext({ project, ...target })
  const opened = context && openTable({ project, catalog: smallCatalog, context })
  if (opened?.kind !== 'rows') return undefined
  // The package comes from the opened table, not from the entry: it can be the host that keeps the
  // changes, or a revision with dependencies that the first edit will add.
  const { editPkg, domainTypeId: urlDomainTypeId, definitionPackageId: id } = opened
  const definitionSource: GridDefinitionSource =
    id === undefined ? { kind: 'editPackage' } : { kind: 'dependency', definitionPkg: requirePackage(project, id).pkg }
  const grid = resolveMasterDataGridDeclaration({ project, editPkg, definitionSource, urlDomainTypeId })
  if (grid.kind !== 'resolved') return undefined
  // Without `hostRows` the package edits its own type, and its stored rows are all there is to
  // show.
  if (grid.hostRows === undefined) return ownRows(editPkg, grid.type).size
  return grid.hostRows.kind === 'composed' ? grid.hostRows.composition.entries.size : undefined
}

describe('the way to the rows of a type', () => {
  // Both `game` and `event` build on the fetched `lib`, so its changes have more than one possible
  // keeper and the case for `lib` expects `multiple`.
  const project = buildProject({
    lib: { ...item, from: 'npm' },
    game: { on: ['lib'], types: { Quest: {} }, overlays: { Thing: { of: 'lib.Item' } } },
    event: { on: ['lib'], rows: { 'lib.Item': { lamp: {} } } },
  })
  const lib = { packageId: 'lib', domainTypeId: 'dt_Item' }

  // Each case gives a label, the package, the type id, the owner of the rows if the route names
  // one, and the part of the context that must match. The last one fails because `event` does not
  // depend on `game`.
  test.each<[string, string, string, string | undefined, object]>([
    [
      'its own type',
      'game',
      'dt_Quest',
      undefined,
      { mode: 'single-edit', sourceRoute: { direct: { packageId: 'game' } } },
    ],
    [
      'the type that it extends',
      'game',
      'dt_Thing',
      undefined,
      { mode: 'host-edit', type: { domainTypeId: 'dt_Thing' }, sourceRoute: { direct: lib, canonical: lib } },
    ],
    ['a type whose rows alone it has', 'event', 'dt_Item', undefined, { mode: 'host-edit', type: lib }],
    ['the same, with the package that defines it', 'event', 'dt_Item', 'lib', { mode: 'host-edit', type: lib }],
    [
      'what it cannot edit itself',
      'lib',
      'dt_Item',
      undefined,
      { mode: 'ensure-redirect', sourceRoute: { direct: lib }, editingTargetResolution: { kind: 'multiple' } },
    ],
    ['a type that has gone', 'game', 'dt_Gone', undefined, { reason: { kind: 'typeMissing' } }],
    ['the type of another package', 'event', 'dt_Quest', 'game', { reason: { failure: 'canonicalOwnerMissing' } }],
  ])('leads a package to %s', (_, packageId, typeId, owner, context) => {
    expect(
      resolveMasterDataEditorRouteContext({
        project,
        packageId: PackageId.trusted(packageId),
        domainTypeId: DomainTypeId.trusted(typeId),
        ...(owner !== undefined && { rowOwnerPackageId: PackageId.trusted(owner) }),
      }),
    ).toMatchObject(context)
  })
})

describe('the list of tables', () => {
  test('has own packages first, names in their natural order, and the rows of the whole project', () => {
    const project = buildProject({
      lib: { ...item, from: 'npm' },
      game: {
        on: ['lib'],
        types: { Stage10: {}, Stage9: {}, Level: { properties: { exp: { type: 'int32', bindingHint: 'userData' } } } },
        overlays: { Item: { of: 'lib.Item', properties: { bonus: 'int32' } } },
        rows: { 'lib.Item': { lamp: {} } },
      },
    })
    // Both Item tables show 3 rows: sword and bow from `lib`, lamp from `game`. Level is absent
    // because its only property is `userData` and it has no rows, while the stages have no
    // properties at all and are listed even when empty.
    expect(listed(project)).toEqual([
      ['game', ['game.Item 3', 'game.Stage9 0', 'game.Stage10 0']],
      ['lib', ['lib.Item 3']],
    ])
    // The table of `lib` opens in its host `game`, so it counts lamp too, although `lib` itself
    // does not reach `game`.
    const [, { entries: [lib] = [] } = {}] = buildMasterDataIndexGroups(project, smallCatalog)
    expect(lib).toMatchObject({
      host: { hostPackageId: 'game', ownTypeId: 'dt_Item' },
      rowAuthors: [
        { packageId: 'lib', count: 2, isReached: true },
        { packageId: 'game', count: 1, isReached: false },
      ],
    })
  })

  test('has the table of the package that changes rows in the place of the one that cannot', () => {
    const change = { on: ['lib'], changes: { 'lib.Item': { sword: { price: 3 } } } }
    // `game` declares no type of its own here, so its table stands in the group of `lib`. It
    // replaces the table of `lib` only while `lib` cannot be edited. Changing sword adds no row,
    // so the count stays 2.
    expect(listed(buildProject({ lib: { ...item, from: 'npm' }, game: change }))).toEqual([['lib', ['game.Item 2']]])
    expect(listed(buildProject({ lib: item, game: change }))).toEqual([['lib', ['lib.Item 2', 'game.Item 2']]])
  })

  test('has equal extensions without rows once', () => {
    const extension = { on: ['lib'], overlays: { Item: { of: 'lib.Item' } } }
    const project = buildProject({ lib: { from: 'npm', types: item.types }, a: extension, b: extension })
    // Matching the end of the text leaves open which package's table remains, and also covers the
    // one of `lib` itself.
    expect(
      listed(project)
        .flat(2)
        .filter((text) => text.endsWith('Item 0')),
    ).toHaveLength(1)
  })

  const lamp = { rows: { 'lib.Item': { lamp: {} } } } as const
  const extension = { on: ['lib'], overlays: { Item: { of: 'lib.Item' } }, ...lamp } as const
  const reader = { on: ['event'], changes: { 'lib.Item': { lamp: 'hidden', sword: { price: 2 } } } } as const
  // In the first case `event` shows 3 rows, since bow counts although `event` hides it. `gala`
  // shows 2: bow is gone because another package hides it, but lamp, which `gala` hides itself,
  // still counts. In the second, bow is stored twice, so the sum of added rows is 4 for 3
  // different rows, and the count has to come from composed rows.
  test.each<[string, ShortProject]>([
    ['hidden rows', { event: { on: ['lib'], ...lamp, changes: { 'lib.Item': { bow: 'hidden' } } }, gala: reader }],
    [
      'rows in the place of others',
      { event: { on: ['lib'], rows: { 'lib.Item': { bow: {}, lamp: {} } } }, gala: reader },
    ],
    [
      'fetched rows whose changes another package keeps',
      { event: { from: 'npm', ...extension }, gala: { on: ['lib'], changes: { 'lib.Item': { bow: 'hidden' } } } },
    ],
    [
      'fetched rows whose changes nobody keeps yet',
      { event: { from: 'npm', ...extension }, gala: extension, fair: extension },
    ],
  ])('counts what each table shows: %s', (_, others) => {
    const project = buildProject({ lib: item, ...others })
    const entries = buildMasterDataIndexGroups(project, smallCatalog).flatMap((group) => group.entries)
    // The loop below would prove nothing on an empty or very short list.
    expect(entries.length).toBeGreaterThan(2)
    for (const entry of entries)
      expect([entry.packageId, entry.instanceCount]).toEqual([entry.packageId, shownRows(project, entry)])
  })

  test('tells how many rows each package has added', () => {
    const change = {
      on: ['lib'],
      rows: { 'lib.Item': { lamp: {} } },
      changes: { 'lib.Item': { bow: 'hidden' } },
    } as const
    const [{ entries: [lib] = [] } = {}] = buildMasterDataIndexGroups(
      buildProject({ lib: item, event: change }),
      smallCatalog,
    )
    // Authors are counted by the rows that they store, so `lib` keeps its 2 although `event` hides
    // bow.
    expect(lib?.rowAuthors.map(({ packageId, count }) => [packageId, count])).toEqual([
      ['lib', 2],
      ['event', 1],
    ])
  })

  test('says why rows cannot be edited', () => {
    const [group] = buildMasterDataIndexGroups(buildProject({ lib: { ...item, from: 'npm' } }), smallCatalog)
    expect(group?.entries).toMatchObject([{ issue: { kind: 'noOwnPackage' } }])
  })

  test('keeps its entries while their rows stay', () => {
    const project = buildProject({ game: { ...item, types: { ...item.types, Quest: {} } } })
    const rows = new EditedRows('game.Item', 'game')
    const { project: after } = rows.apply(project, {
      type: 'BATCH_UPDATE',
      changes: rows.set(project, 'sword', { price: 7 }),
    })
    const [before, later] = [project, after].map((each) => buildMasterDataIndexGroups(each, smallCatalog)[0]?.entries)
    // Compares by identity, since an equal copy would not show that the entry was reused. The edit
    // gives Item a new composition and so a new entry, even though its count is the same; Quest
    // keeps both its composition and its table, the two keys under which entries are remembered.
    expect(later?.map((entry, index) => entry === before?.[index])).toEqual([false, true])
  })
})
