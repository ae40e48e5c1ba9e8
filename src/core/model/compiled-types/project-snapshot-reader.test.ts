import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildPackages, buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { projectSnapshotReaderFor } from './project-snapshot-reader.ts'

const buyFrom = (packageId: string) => ({
  methodName: 'Buy',
  targetActionKey: 'KvxShop:ItemModel:Buy',
  targetResource: { sourcePackageId: packageId, resourceKind: 'masterData', resourceId: 'md_Items' },
  parameterOverrides: [],
})

const snapshotsOf = (project: Project, packageId: string) => {
  const pkg = project.getPackage(PackageId.trusted(packageId))
  if (pkg === undefined) throw new Error(`no package ${packageId}`)
  return projectSnapshotReaderFor(project, catalog).getCompiledSnapshots(pkg)
}

const snapshotOf = (project: Project, packageId: string, typeName: string) =>
  snapshotsOf(project, packageId).get(DomainTypeId.trusted(`dt_${typeName}`))

/** The project with one package replaced by what the short form gives for it; all others stay the same objects. */
const withPackage = (project: Project, short: ShortProject, packageId: string): Project =>
  buildPackages(short)
    .filter(({ id }) => id === packageId)
    .reduce((edited, pkg) => Result.unwrap(edited.withReplacedPackage(pkg)), project)

/** A shop whose items can be bought as soon as its name is known. */
const shop = (bindings: Readonly<Record<string, string>>, more: ShortPackage = {}): ShortPackage => ({
  types: { Item: { properties: { code: 'string' } }, Note: { properties: { text: 'string' } } },
  masterData: {
    Shop: { model: 'shop/Namespace', bindings },
    Items: { model: 'shop/ItemModel', parent: 'Shop', mount: 'Item', bindings: { name: 'Item.code' } },
  },
  ...more,
})

test('a package notices a change below the packages with which it depends in a circle', () => {
  const projectWith = (bindings: Readonly<Record<string, string>>): ShortProject => ({
    a: { on: ['b'], overlays: { Item: { of: 'c.Item', delegatedActions: [buyFrom('c')] } } },
    b: { on: ['a', 'c'] },
    c: shop(bindings),
  })
  const named = projectWith({ name: 'static main' })
  const unnamed = projectWith({})
  const project = buildProject(unnamed)
  expect(snapshotOf(project, 'a', 'Item')?.diagnostics).toMatchObject([{ code: 'delegatedActionUnresolved' }])
  const edited = snapshotOf(withPackage(project, named, 'c'), 'a', 'Item')
  expect(edited?.diagnostics).toEqual([])
  expect(edited?.resolvedDelegatedActions).toEqual(
    snapshotOf(buildProject(named), 'a', 'Item')?.resolvedDelegatedActions,
  )
})

test('an edit of resources renews the types with delegated actions alone, and an undo finds the earlier ones', () => {
  const projectWith = (name: string): ShortProject => ({
    base: shop({ name }, { on: [] }),
    event: {
      on: ['base'],
      overlays: {
        Item: { of: 'base.Item', delegatedActions: [buyFrom('base')] },
        Note: { of: 'base.Note' },
      },
    },
    other: { types: { Item: {} } },
  })
  const project = buildProject(projectWith('static main'))
  const edited = withPackage(project, projectWith('static event'), 'base')
  expect(snapshotOf(edited, 'event', 'Item')).not.toBe(snapshotOf(project, 'event', 'Item'))
  expect(snapshotsOf(edited, 'other')).toBe(snapshotsOf(project, 'other'))
  const undone = edited.getPackage(PackageId.trusted('base')) && project.getPackage(PackageId.trusted('base'))
  if (undone === undefined) throw new Error('both revisions have the package')
  expect(snapshotsOf(Result.unwrap(edited.withReplacedPackage(undone)), 'event')).toBe(snapshotsOf(project, 'event'))
})

test('a problem that an overlay takes over from its source is the one of the source', () => {
  const project = buildProject({
    base: { types: { Item: { delegatedActions: [buyFrom('base')] } } },
    event: { on: ['base'], overlays: { Item: { of: 'base.Item' } } },
    late: { on: ['event'], overlays: { Item: { of: 'event.Item' } } },
  })
  const [problem] = snapshotOf(project, 'base', 'Item')?.diagnostics ?? []
  expect(problem).toMatchObject({ reason: { kind: 'TargetRefNotFound' } })
  for (const packageId of ['event', 'late']) {
    const { diagnostics = [] } = snapshotOf(project, packageId, 'Item') ?? {}
    expect(diagnostics).toHaveLength(1)
    expect(diagnostics[0]).toBe(problem)
  }
})
