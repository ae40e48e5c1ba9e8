import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { PackageDependency, PackageDependencyCollection } from './package-dependency.ts'
import { PackageSource } from './package-source.ts'

const on = (id: string, versionRange?: string): PackageDependency => ({
  ...PackageDependency.unranged(PackageId.trusted(id), PackageSource.project()),
  ...(versionRange === undefined ? {} : { versionRange }),
})
const dependencies = (...ids: string[]) => Result.unwrap(PackageDependencyCollection.from(ids.map((id) => on(id))))
const idsOf = (collection: PackageDependencyCollection) => [...collection.keys()]
const localFile = Result.unwrap(PackageSource.localFile('../base'))

test('only sources with versions of their own take a range', () => {
  const ranged = { packageId: 'base', versionRange: '^1.0.0' }
  const project = { ...ranged, source: { kind: 'project' } }
  expect(PackageDependency.restore(project)).toEqual(Result.success(project))
  expect(PackageDependency.restore({ ...ranged, source: localFile })).toMatchObject({
    error: {
      path: ['versionRange'],
      problem: { kind: 'invalidValue', reason: 'a localFile dependency has no version range' },
    },
  })
  expect(PackageDependency.withSource(on('base', '^1.0.0'), localFile)).toEqual({
    packageId: 'base',
    source: localFile,
  })
})

test('the first faulty field of a stored dependency is named', () => {
  expect(PackageDependency.restore({ packageId: 'base', source: { kind: 'npm' } })).toMatchObject({
    error: { path: ['source', 'packageName'] },
  })
  expect(PackageDependency.restore({ packageId: 'a b', versionRange: 1, source: {} })).toMatchObject({
    error: { path: ['packageId'] },
  })
})

test('two declarations have one key only when they are equal', () => {
  const declarations = [
    on('base'),
    on('base', '1'),
    PackageDependency.withSource(on('base'), localFile),
    PackageDependency.withSource(on('base'), Result.unwrap(PackageSource.npm('base'))),
    PackageDependency.withSource(on('base', '1'), Result.unwrap(PackageSource.npm('base'))),
  ]
  expect(new Set(declarations.map(PackageDependency.declarationKey)).size).toBe(declarations.length)
  expect(PackageDependency.declarationKey(on('base', '1'))).toBe(PackageDependency.declarationKey(on('base', '1')))
})

test('dependencies keep the order that the manifest gives back', () => {
  const declared = dependencies('zoo', '2048', 'alpha', '7', '007')
  const manifest = JSON.parse(JSON.stringify(Object.fromEntries(declared.toArray().map((one) => [one.packageId, '*']))))
  expect(idsOf(declared)).toEqual(['7', '2048', 'zoo', 'alpha', '007'])
  expect(Object.keys(manifest)).toEqual(idsOf(declared))
})

test('an edit keeps the place of a dependency, unless its new id has another', () => {
  const declared = dependencies('b', 'a')
  expect(idsOf(declared.upsert(on('b', '2')))).toEqual(['b', 'a'])
  expect(idsOf(declared.upsert(on('c')))).toEqual(['b', 'a', 'c'])
  const renamed = declared.renamePackageId(PackageId.trusted('a'), PackageId.trusted('5'))
  expect(idsOf(Result.unwrap(renamed))).toEqual(['5', 'b'])
  expect(declared.renamePackageId(PackageId.trusted('gone'), PackageId.trusted('c'))).toEqual(Result.success(declared))
})

test('a package is depended on once', () => {
  const twice = { kind: 'duplicate', entity: 'DependencyPackageId', value: 'a' }
  const declared = dependencies('a', 'b')
  expect(PackageDependencyCollection.from([on('a'), on('a', '2')])).toEqual(Result.failure(twice))
  expect(declared.addNew(on('a'))).toEqual(Result.failure(twice))
  expect(declared.renamePackageId(PackageId.trusted('b'), PackageId.trusted('a'))).toEqual(Result.failure(twice))
  expect(declared.remove(PackageId.trusted('c'))).toEqual(
    Result.failure({ kind: 'notFound', entity: 'Dependency', key: 'c' }),
  )
})
