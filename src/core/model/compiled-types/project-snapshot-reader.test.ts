/*
 * Checks when the compiled types of a project are reused after an edit and when they are made
 * anew. The tests build a project, replace one package in it and compare the snapshots of both
 * states, where `toBe` stands for reuse and not just for equal content. The helpers fetch the
 * reader again for each query, with one shared catalog, so reuse has to work across projects
 * without a test holding on to a reader.
 */
import { expect, test } from 'vitest'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { collectGarbage } from '#fixtures/collect-garbage.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { projectSnapshotReaderFor } from './project-snapshot-reader.ts'

/**
 * Resolves just where the given package has a master data resource with the id `md_Items`, as
 * `shop` provides it; elsewhere the action becomes a problem of the type.
 */
const buyFrom = (packageId: string) => ({
  methodName: 'Buy',
  targetActionKey: 'KvxShop:ItemModel:Buy',
  targetResource: { sourcePackageId: packageId, resourceKind: 'masterData', resourceId: 'md_Items' },
  parameterOverrides: [],
})

const packageOf = (project: Project, id: string): Package => {
  const pkg = project.getPackage(PackageId.trusted(id))
  if (pkg === undefined) throw new Error(`no package ${id}`)
  return pkg
}

const snapshotsOf = (project: Project, packageId: string) =>
  projectSnapshotReaderFor(project, catalog).getCompiledSnapshots(packageOf(project, packageId))

const snapshotOf = (project: Project, packageId: string, typeName: string) =>
  snapshotsOf(project, packageId).get(DomainTypeId.trusted(`dt_${typeName}`))

/** An edit of the resources of one package; all else stays the same object. */
function withResourcesOf(project: Project, packageId: string, short: ShortProject): Project {
  const { masterDataResources } = packageOf(buildProject(short), packageId)
  const edited = packageOf(project, packageId).withFields({ masterDataResources })
  return Result.unwrap(project.withReplacedPackage(edited))
}

/**
 * Gives a new project in which the types and resources of the package are as before, so snapshots
 * can be expected to survive it.
 */
const withNewVersion = (project: Project, packageId: string): Project =>
  Result.unwrap(project.withReplacedPackage(packageOf(project, packageId).withFields({ version: '2.0.0' })))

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
  // `a` and `b` depend on each other and `c` is a dependency of `b` alone, so `a` reaches the
  // edited package just by way of the circle.
  const projectWith = (bindings: Readonly<Record<string, string>>): ShortProject => ({
    a: { on: ['b'], overlays: { Item: { of: 'c.Item', delegatedActions: [buyFrom('c')] } } },
    b: { on: ['a', 'c'] },
    c: shop(bindings),
  })
  const named = projectWith({ name: 'static main' })
  const unnamed = projectWith({})
  const project = buildProject(unnamed)
  // Asked before the edit, so that a result for the first state exists that could wrongly be
  // reused. The action fails here because nothing binds the name of `Shop`, the parent of `Items`.
  expect(snapshotOf(project, 'a', 'Item')?.diagnostics).toMatchObject([{ code: 'delegatedActionUnresolved' }])
  const edited = snapshotOf(withResourcesOf(project, 'c', named), 'a', 'Item')
  expect(edited?.diagnostics).toEqual([])
  // Measured against a project built afresh with the same content, so nothing of the earlier state
  // may remain.
  expect(edited?.resolvedDelegatedActions).toEqual(
    snapshotOf(buildProject(named), 'a', 'Item')?.resolvedDelegatedActions,
  )
})

test('an edit of resources renews the types with delegated actions alone, and an undo finds the earlier ones', () => {
  const projectWith = (name: string): ShortProject => ({
    base: shop({ name }),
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
  const edited = withResourcesOf(project, 'base', projectWith('static event'))
  expect(snapshotOf(edited, 'event', 'Item')).not.toBe(snapshotOf(project, 'event', 'Item'))
  // Compared type by type, since the map of `event` cannot be the same one when its `Item` is new.
  expect(snapshotOf(edited, 'event', 'Note')).toBe(snapshotOf(project, 'event', 'Note'))
  expect(snapshotsOf(edited, 'other')).toBe(snapshotsOf(project, 'other'))
  const undone = Result.unwrap(edited.withReplacedPackage(packageOf(project, 'base')))
  // The new version of `other` makes this a different project from the first, so the snapshots of
  // `event` must be found by what `event` itself reads and not by the project.
  expect(snapshotsOf(withNewVersion(undone, 'other'), 'event')).toBe(snapshotsOf(project, 'event'))
})

test('a problem that an overlay takes over from its source is the one of the source', () => {
  // `base` has no master data, so the target of the action is missing there. `late` takes over
  // from `event` and `event` from `base`, which covers one step and two.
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
    // The same object is expected, not an equal one: an overlay hands the problem on instead of
    // making its own.
    expect(diagnostics[0]).toBe(problem)
  }
})

test('a garbage collection does not make packages enrich their types again', async () => {
  const project = buildProject({ base: shop({}), other: {} })
  const before = snapshotsOf(project, 'base')
  await collectGarbage()
  // The project is a new one here, so the earlier map must still be found by way of the unchanged
  // `base` after the collection.
  expect(snapshotsOf(withNewVersion(project, 'other'), 'base')).toBe(before)
})
