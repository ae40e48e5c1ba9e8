/*
 * Checks that the graph turns the id-based answers of the dependency facts back into the very
 * package objects it was given, and that it refuses objects it does not hold. One three-package
 * graph serves the tests, with `event` above `shop` above `base`. The last table runs import
 * sources through the checks in `resolveImportSource`.
 */
import { expect, test } from 'vitest'
import { PackageDependency, PackageDependencyCollection } from '#core/model/package-sources/package-dependency.ts'
import { Collection } from '#core/values/collections/collection.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { PackageDependencyGraph } from './dependency-graph.ts'
import { importSourceRefusalToApplicationError } from './import-source.ts'

const dependencyOn = (id: string) => PackageDependency.unranged(PackageId.trusted(id), { kind: 'project' })

const pkg = (id: string, dependencies: readonly string[], types: readonly string[] = []) => ({
  id: PackageId.trusted(id),
  name: PackageName.trusted(id),
  dependencies: Result.unwrap(PackageDependencyCollection.from(dependencies.map(dependencyOn))),
  domainTypes: new Set(types.map(DomainTypeId.trusted)),
})

const shop = pkg('shop', ['base'])
const base = pkg('base', [], ['dt_Item'])
const event = pkg('event', ['shop', 'base', 'lost'])
const graphOf = (packages: readonly (typeof shop)[]) =>
  new PackageDependencyGraph(new Collection(new Map(packages.map((entry) => [entry.id, entry]))))
/**
 * The most derived package comes first, so project order and dependencies-first order differ and a
 * mix-up would show.
 */
const graph = graphOf([event, shop, base])

test('answers hold the packages of the project', () => {
  expect(graph.getDependencyClosurePackages(event)).toEqual([event, shop, base])
  expect([...graph.getDependencyPackages(event).values()]).toEqual([shop, base])
  expect(graph.sortDependenciesFirstStable()).toEqual([base, shop, event])
  expect(graph.maximalFrontier([base, shop])).toEqual([shop])
  expect(graph.getTransitiveReverseDependents(base.id)).toEqual([event, shop])
  expect(graph.sortDependenciesFirstStable()).toBe(graph.sortDependenciesFirstStable())
})

// The copy has the same id, name and dependency collection but is another object. The graph
// compares objects and throws, while the facts, keyed on just those three values, are shared by
// both graphs.
test('a package of another revision gets no answer', () => {
  const edited = { ...shop }
  expect(() => graph.getDependencyClosurePackages(edited)).toThrow('package shop')
  expect(graphOf([event, edited, base]).facts).toBe(graph.facts)
})

// The checks run in order: package id, type id, reachability, then the type. `event` has no
// `dt_Item` either, but `shop` cannot reach it, so that refusal comes first.
test.each([
  ['base', 'dt_Item', { verifiedDirectSourcePackageId: 'base', verifiedDirectSourceTypeId: 'dt_Item' }],
  ['a b', 'dt_Item', { code: 'invalidName' }],
  ['base', '', { code: 'invalidName' }],
  [
    'event',
    'dt_Item',
    { code: 'importSource.packageNotReachable', field: 'directSourcePackageId', context: { package: 'event' } },
  ],
  [
    'base',
    'dt_Gone',
    { code: 'importSource.typeNotFound', field: 'directSourceTypeId', context: { package: 'base', typeId: 'dt_Gone' } },
  ],
])('"%s" "%s" as the source of an overlay', (packageId, typeId, expected) => {
  const source = graph.resolveImportSource(shop, packageId, typeId)
  expect(source.kind === 'success' ? source.value : importSourceRefusalToApplicationError(source.error)).toMatchObject(
    expected,
  )
})
