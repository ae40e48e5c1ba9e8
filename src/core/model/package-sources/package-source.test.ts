import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { PackageSource } from './package-source.ts'

const SOURCES: PackageSource[] = [
  PackageSource.project(),
  PackageSource.bundled(),
  Result.unwrap(PackageSource.npm('@acme/base')),
  Result.unwrap(PackageSource.github('acme', 'items.v2')),
  Result.unwrap(PackageSource.localFile('../shared packages/base')),
]

test.each(SOURCES)('a $kind source comes back from its stored form', (source) => {
  expect(PackageSource.restore(JSON.parse(JSON.stringify(source)))).toEqual(Result.success(source))
})

test('a project folder keeps its own and bundled packages; registries and GitHub are remote', () => {
  const kindsWhere = (predicate: (source: PackageSource) => boolean) =>
    SOURCES.filter(predicate).map(({ kind }) => kind)
  expect(kindsWhere(PackageSource.isPersistedInProjectDirectory)).toEqual(['project', 'bundled'])
  expect(kindsWhere(PackageSource.isRemote)).toEqual(['npm', 'github'])
  expect(kindsWhere(PackageSource.isProject)).toEqual(['project'])
})

test.each([
  ...['a/b', '@acme/../base', '../base', 'Base', '@acme/'].map((name) => [name, PackageSource.npm(name)] as const),
  ...['acme/items', '..'].map((owner) => [owner, PackageSource.github(owner, 'items')] as const),
  ...['items/main', '..'].map((repo) => [repo, PackageSource.github('acme', repo)] as const),
])('%j names nothing on a registry', (value, source) => {
  expect(source).toMatchObject({ kind: 'failure', error: { kind: 'invalidSourceField', value } })
})

test.each([
  [{ kind: 'npm', packageName: ' ' }, ['packageName'], { kind: 'emptySourceField', field: 'npmPackageName' }],
  [{ kind: 'github', owner: '', repo: '' }, ['owner'], { kind: 'emptySourceField', field: 'gitHubOwner' }],
  [{ kind: 'github', owner: 'acme', repo: 'a b' }, ['repo'], { kind: 'invalidSourceField', value: 'a b' }],
  [{ kind: 'localFile', path: '  ' }, ['path'], { kind: 'emptySourceField', field: 'localFilePath' }],
])('%j is refused at the field that the source refused', (json, path, cause) => {
  expect(PackageSource.restore(json)).toMatchObject({ kind: 'failure', error: { path, cause } })
})

test.each([
  [{ kind: 'github', owner: 'a b', repo: 5 }, ['repo']],
  [{ kind: 'project', path: 'x' }, ['path']],
  [{ kind: 'zip' }, ['kind']],
])('%j has no form of a source', (json, path) => {
  expect(PackageSource.restore(json)).toMatchObject({ error: { path, problem: { kind: 'invalidField' } } })
})
