import { describe, expect, test } from 'vitest'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import type { Project } from '#core/model/project/project.ts'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { runPackageCommand } from '#fixtures/run-package-command.ts'
import { type DomainTypeUpdate, updateDomainTypeInPackage } from './metadata.ts'

const update = (project: Project, change: DomainTypeUpdate, packageId = 'base') =>
  runPackageCommand(
    project,
    packageId,
    updateDomainTypeInPackage({ typeId: DomainTypeId.trusted('dt_Item'), update: change }),
  )

const updated = (project: Project, change: DomainTypeUpdate, packageId?: string) =>
  Result.unwrap(update(project, change, packageId))

const typeNames = (project: Project) =>
  Object.fromEntries(Array.from(project, ({ id, domainTypes }) => [id, Array.from(domainTypes, ({ name }) => name)]))

const storedRows = (project: Project) =>
  Object.fromEntries(
    Array.from(project, (pkg) => {
      const { authoredInstances, overlayInstances } = packageToSnapshotDto(pkg)
      const rows = authoredInstances.map(({ id, values }) => [id, values] as const)
      const changes = overlayInstances.map(({ sourceInstanceId, overrides }) => [
        `change of ${sourceInstanceId}`,
        overrides,
      ])
      return [pkg.id, Object.fromEntries([...rows, ...changes])]
    }),
  )

describe('a renamed type', () => {
  const extension = (members: ShortPackage = {}): ShortPackage => ({
    on: ['base'],
    overlays: { Item: { of: 'base.Item' } },
    ...members,
  })
  const projectOf = (others: ShortProject) => buildProject({ base: { types: { Item: {}, Shop: {} } }, ...others })

  test('takes along the extensions that bear its name, and leaves those that have one of their own', () => {
    const project = projectOf({
      event: extension(),
      season: { on: ['event'], overlays: { Item: { of: 'event.Item' } } },
      other: { on: ['base'], overlays: { Treasure: { of: 'base.Item' } } },
      apart: { types: { Item: {} } },
    })
    const { project: after, result } = updated(project, { name: 'Goods' })
    expect(typeNames(after)).toEqual({
      base: ['Goods', 'Shop'],
      event: ['Goods'],
      season: ['Goods'],
      other: ['Treasure'],
      apart: ['Item'],
    })
    expect(result.followers.map(({ packageId }) => packageId)).toEqual(['event', 'season'])
    const inEvent = updated(project, { name: 'EventItem' }, 'event')
    expect(typeNames(inEvent.project)).toMatchObject({ base: ['Item', 'Shop'], season: ['EventItem'] })
  })

  test.each([
    ['has another type of that name', extension({ types: { Goods: {} } }), 'domainType.renameBlockedByName', 'Goods2'],
    ['cannot be edited', extension({ from: 'npm' }), 'domainType.renameBlockedByReadOnly', undefined],
  ])('is refused while a package that extends it %s', (_, event, code, suggestion) => {
    const context = { packageId: 'event', ...(suggestion && { suggestion }) }
    expect(update(projectOf({ event }), { name: 'Goods' })).toMatchObject({ kind: 'failure', error: { code, context } })
  })

  test('may differ from before in nothing but the case of its letters', () => {
    const project = projectOf({})
    expect(update(project, { name: 'item' })).toMatchObject({ error: { context: { suggestion: 'Item' } } })
    expect(updated(project, { name: 'Item' }).project).toBe(project)
  })
})

describe('a type with only one row', () => {
  const shop = { properties: { best: 'ref Item' } }
  const item = { properties: { price: 'int32' } }

  test('is refused while there are more, in whatever package', () => {
    const base = { types: { Item: item }, rows: { Item: { sword: {} } } }
    const project = buildProject({ base, event: { on: ['base'], rows: { 'base.Item': { bow: {} } } } })
    expect(update(project, { singleEntry: true })).toMatchObject({
      error: { field: 'singleEntry', code: 'singleEntryMultipleRows', cause: { rowCount: 2 } },
    })
  })

  test('gives it the name of the type, and references and changes of others follow', () => {
    const project = buildProject({
      base: { types: { Item: item, Shop: shop } },
      event: { on: ['base'], rows: { 'base.Item': { sword: { price: 1 } }, 'base.Shop': { main: { best: 'sword' } } } },
      season: { on: ['event'], changes: { 'base.Item': { sword: { price: 3 } } } },
    })
    const { project: single, result } = updated(project, { singleEntry: true })
    expect(storedRows(single)).toEqual({
      base: {},
      event: { Item: { prop_price: 1 }, main: { prop_best: 'Item' } },
      season: { 'change of Item': { prop_price: 3 } },
    })
    expect(result.rowMoves?.moved).toMatchObject([{ rowKey: 'row_sword', oldId: 'sword', newId: 'Item' }])
    expect(storedRows(updated(single, { name: 'Goods' }).project)).toMatchObject({
      event: { Goods: {}, main: { prop_best: 'Goods' } },
    })
  })

  test('keeps a row that another package replaces the same row', () => {
    const project = buildProject({
      base: {
        types: { Item: item, Shop: shop },
        rows: { Item: { sword: { price: 1 } }, Shop: { a: { best: 'sword' } } },
      },
      event: { on: ['base'], rows: { 'base.Item': { sword: { price: 2 } }, 'base.Shop': { b: { best: 'sword' } } } },
    })
    const { project: single, result } = updated(project, { singleEntry: true })
    expect(storedRows(single)).toEqual({
      base: { Item: { prop_price: 1 }, a: { prop_best: 'Item' } },
      event: { Item: { prop_price: 2 }, b: { prop_best: 'Item' } },
    })
    expect(result.rowMoves?.unfollowed).toEqual([])
  })

  test('follows a name when an extension made it a single entry', () => {
    const project = buildProject({
      base: { types: { Item: item }, rows: { Item: { Item: { price: 1 } } } },
      event: { on: ['base'], overlays: { Item: { of: 'base.Item', singleEntry: true } } },
    })
    expect(storedRows(updated(project, { name: 'Goods' }).project)).toMatchObject({ base: { Goods: {} } })
  })

  test.each([
    ['writes the row', { 'base.Item': { sword: {} } }],
    ['refers to it', { 'base.Shop': { main: { best: 'sword' } } }],
  ])('is refused while a package that cannot be edited %s', (_, rows) => {
    const base = { types: { Item: item, Shop: shop }, rows: { Item: { sword: {} } } }
    const project = buildProject({ base, event: { on: ['base'], from: 'npm', rows } })
    expect(update(project, { singleEntry: true })).toMatchObject({
      error: { code: 'singleEntryRowReadOnly', context: { packageId: 'event' } },
    })
  })

  test('cannot have a key, also by an extension, but can lose one of the two', () => {
    const keyed = { key: ['price'], properties: { price: 'int32' } }
    const conflict = { error: { code: 'identityModeConflict' } }
    expect(update(buildProject({ base: { types: { Item: keyed } } }), { singleEntry: true })).toMatchObject(conflict)
    const event: ShortPackage = { on: ['base'], overlays: { Item: { of: 'base.Item', key: ['price'] } } }
    expect(update(buildProject({ base: { types: { Item: item } }, event }), { singleEntry: true })).toMatchObject(
      conflict,
    )
    const both = buildProject({ base: { types: { Item: { ...keyed, singleEntry: true } } } })
    expect(update(both, { singleEntry: false })).toMatchObject({ kind: 'success' })
  })
})
