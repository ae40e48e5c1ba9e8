import { expect, test } from 'vitest'
import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import type { PackageSource } from '#core/model/package-sources/package-source.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildPackages } from '#fixtures/project-builder.ts'
import {
  dependencySpecOf,
  packageSourceFromManifest,
  parseDependencySpec,
  serializePackageManifest,
} from './package-manifest.ts'

const npm = { kind: 'npm', packageName: '@studio/gems' } as const
const github = { kind: 'github', owner: 'studio', repo: 'gems' } as const

// The third column is the spec when writing succeeds and the error message when it is refused, so
// one table covers both outcomes.
test.each<[PackageSource, string | undefined, string]>([
  [{ kind: 'project' }, undefined, '*'],
  [{ kind: 'project' }, '^1.2.0', '^1.2.0'],
  [npm, undefined, 'npm:@studio/gems@*'],
  [npm, '^1.2.0', 'npm:@studio/gems@^1.2.0'],
  [github, undefined, 'github:studio/gems'],
  [github, '', 'github:studio/gems'],
  [github, '^1.2.0', 'github:studio/gems@^1.2.0'],
  [{ kind: 'localFile', path: 'gems' }, undefined, 'file:../gems'],
  [{ kind: 'localFile', path: ' ' }, undefined, 'Local file dependency "gems" resolved to an empty path'],
  [{ kind: 'bundled' }, undefined, 'Bundled package dependency "gems" must resolve as a local project sibling'],
])('%o with the range %s is written as "%s"', (source, versionRange, expected) => {
  const declared = PackageDependency.unranged(PackageId.trusted('gems'), source)
  // The mapper changes only `gems`, so the path made of one blank comes through as it is and
  // reaches the check for an empty path.
  const spec = dependencySpecOf({ ...declared, ...(versionRange !== undefined && { versionRange }) }, (path) =>
    path === 'gems' ? '../gems' : path,
  )
  const { kind } = spec
  expect(kind === 'success' ? spec.value : spec.error).toEqual(
    kind === 'success' ? { key: 'gems', value: expected } : { kind: 'serializationError', message: expected },
  )
})

test('a manifest names only what differs from a new package', () => {
  const [game, gems] = buildPackages({
    game: { on: ['gems'], display: { en: { label: 'The game' } } },
    gems: { from: 'github' },
  }).map((pkg) => Result.unwrap(serializePackageManifest(pkg, (path) => path)))
  // Comparing the JSON text instead of the object also fixes the order of the members, which
  // `toEqual` would ignore.
  expect(JSON.stringify(gems)).toBe(
    '{"id":"gems","name":"gems","version":"1.0.0","varn2":{"source":{"kind":"github","owner":"studio","repo":"gems"}}}',
  )
  expect(game).toMatchObject({ dependencies: { gems: 'github:studio/gems' }, display: { en: { label: 'The game' } } })
  // `game` is written without a `varn2` member, and that absence is what reads back as a project
  // source.
  expect(game && packageSourceFromManifest(game)).toEqual(Result.success({ kind: 'project' }))
  expect(gems && packageSourceFromManifest(gems)).toEqual(Result.success(github))
})

test('the source in a foreign manifest is checked', () => {
  // Only the owner is malformed, so the error has to name that field.
  const source = { ...github, owner: '../etc' }
  expect(packageSourceFromManifest({ varn2: { source } })).toMatchObject({ error: { field: 'gitHubOwner' } })
})

test.each<[string, PackageSource, string?]>([
  ['*', { kind: 'project' }],
  ['^1.2.0', { kind: 'project' }, '^1.2.0'],
  ['npm:@studio/gems', npm],
  ['npm:@studio/gems@*', npm],
  ['npm:@studio/gems@>=1 <3', npm, '>=1 <3'],
  ['github:studio/gems', github],
  ['github:studio/gems@*', github, '*'],
  ['file:../with @ sign', { kind: 'localFile', path: '../with @ sign' }],
])('"%s" is read as %o with the range %s', (spec, source, versionRange) => {
  const dependency = { packageId: 'gems', source, ...(versionRange !== undefined && { versionRange }) }
  expect(parseDependencySpec(PackageId.trusted('gems'), spec)).toEqual(Result.success(dependency))
})

// `npm:` and `file:` leave nothing after the prefix, `github:gems` lacks a repository, and
// `github:studio/gems/inner` has one part too many.
test.each(['npm:', 'npm:Gems and more', 'github:gems', 'github:studio/gems/inner', 'file:'])(
  '"%s" names no source',
  (spec) => {
    expect(parseDependencySpec(PackageId.trusted('gems'), spec).kind).toBe('failure')
  },
)
