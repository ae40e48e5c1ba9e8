/*
 * Follows features from the catalog document to the project: reading and refusing documents,
 * finding what a feature needs, ordering an installation and planning an update. Most tests share
 * a catalog of three features, in which `guild` needs `shop` and `chat`, and `shop` needs `chat`.
 * Each of the three has another kind of install source: bundled, GitHub and npm.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { FeatureCatalog } from './feature-catalog.ts'
import { planFeatureInstall } from './feature-install-plan.ts'
import { planUpdate, readGitHubTreeInstallSource } from './feature-sources.ts'

const commitSha = 'c'.repeat(40)
/**
 * Has to agree with `url` in owner, repository and ref. The address has only the branch, while the
 * commit comes from here.
 */
const location = { owner: 'studio', repo: 'features', ref: 'main', commitSha }
const url = 'https://github.com/studio/features/tree/main/packages/shop'

/**
 * `more` is spread last, so a test can replace any of the defaults, the install source included.
 */
const stored = (id: string, more: object = {}) => ({
  id,
  role: 'core',
  label: { en: id },
  description: { en: id },
  install: { kind: 'bundled' },
  ...more,
})

const read = (...features: readonly object[]) => FeatureCatalog.parseDocument({ features }, 'r1')

const catalog = Result.unwrap(
  read(
    stored('guild', { dependsOn: ['shop', 'chat'] }),
    stored('shop', { install: { url }, location, dependsOn: ['chat'], requiredVarn: '2027.1.0' }),
    stored('chat', { role: 'social', install: { kind: 'npm', packageName: '@studio/chat', versionRange: '^1.0.0' } }),
  ),
)
const guild = PackageId.trusted('guild')
const shop = PackageId.trusted('shop')
const chat = PackageId.trusted('chat')

// `guild` states no release of its own; 2027.1.0 comes from `shop`, which it needs, and is later
// than the given 2026.11.20. `chat` needs nothing and states nothing, so there is no shortfall.
test('features tell where they are installed from and what they need', () => {
  const { features } = catalog
  const shopSource = { kind: 'github', owner: 'studio', repo: 'features', subdirectory: 'packages/shop', commitSha }
  expect(features.get(shop)?.installSource).toEqual({ kind: 'remote', source: shopSource })
  expect([...FeatureCatalog.groupByRole(catalog).keys()]).toEqual(['core', 'social'])
  expect(FeatureCatalog.resolveDependencyClosure(features, guild)).toEqual(['shop', 'chat'])
  expect(FeatureCatalog.varnShortfall(features, guild, '2026.11.20')).toBe('2027.1.0')
  expect(FeatureCatalog.varnShortfall(features, chat, '2026.11.20')).toBeUndefined()
})

// These records are sound up to their install source, which is why the failure names the feature
// by its id and not by its position.
test.each([
  ['a range for what ships along', [stored('a', { install: { kind: 'bundled', versionRange: '*' } })]],
  ['an address that is not on GitHub', [stored('a', { install: { url, kind: 'npm' }, location })]],
  ['a malformed range', [stored('a', { install: { kind: 'npm', packageName: 'a', versionRange: 'new' } })]],
])('an install source with %s cannot be used', (_, features) => {
  expect(read(...features)).toEqual(Result.failure({ kind: 'unusableInstallSource', featureId: 'a' }))
})

// Two cases differ only in the order of "gone" and "a": the first faulty dependency in the list
// decides which failure is told. In the case before them, the address says `main` and the location
// `next`.
test.each([
  [[stored('a', { install: { url }, location: { ...location, ref: 'next' } })], 'installUrlMismatch'],
  [[stored('a', { dependsOn: ['gone', 'a'] })], 'unknownDependency'],
  [[stored('a', { dependsOn: ['a', 'gone'] })], 'selfDependency'],
  [[stored('a', { dependsOn: ['b', 'b'] }), stored('b')], 'duplicateDependency'],
  [[stored('a'), stored('a')], 'duplicateFeature'],
  [[stored('a', { requiredVarn: 'soon' })], 'invalidFeature'],
])('a catalog with faults is refused: %#', (features, kind) => {
  expect(read(...features)).toMatchObject({ kind: 'failure', error: { kind } })
})

// An empty list of features is a valid catalog. The text "{" is no JSON, which is told apart from
// JSON of the wrong shape.
test('the catalog comes as text from the host', () => {
  const reply = { kind: 'success', document: '{"features": []}', revision: 'r1' } as const
  expect(FeatureCatalog.read(reply)).toEqual(Result.success({ features: new Map(), revision: 'r1' }))
  expect(FeatureCatalog.read({ ...reply, document: '{' })).toEqual(Result.failure({ kind: 'invalidJson' }))
})

// In turn: an empty part in the path, `blob` in place of `tree`, GitHub as the user name of
// another host, a user name before the right host, and http in place of https.
test.each([
  'https://github.com/studio/features/tree/main//shop',
  'https://github.com/studio/features/blob/main/shop',
  'https://github.com@example.com/studio/features/tree/main',
  'https://me@github.com/studio/features/tree/main',
  'http://github.com/studio/features/tree/main',
])('%s names no folder of a repository', (text) => {
  expect(readGitHubTreeInstallSource(text)).toBeUndefined()
})

test('features are installed behind those that they need', () => {
  const features = [...catalog.features.values()]
  const planned = Result.unwrap(planFeatureInstall(features, [guild]))
  // The catalog lists `guild` first, yet it comes last here. `chat` is needed twice and planned
  // once.
  expect(planned.map(({ id }) => id)).toEqual(['chat', 'shop', 'guild'])
  expect(Result.unwrap(planFeatureInstall(features, [chat])).map(({ id }) => id)).toEqual(['chat'])

  // `shop` and `chat` need each other, while `guild` only leads to them. It is told as the root
  // from which the circle was found. `slice(0, 1)` leaves `guild` alone, so that its dependency is
  // unknown.
  const circle = [
    { id: guild, dependsOn: [shop] },
    { id: shop, dependsOn: [chat] },
    { id: chat, dependsOn: [shop] },
  ]
  const cyclePath = expect.arrayContaining(['shop', 'chat'])
  expect(planFeatureInstall(circle, [guild])).toMatchObject({
    error: { kind: 'cycle', rootPackageId: guild, cyclePath },
  })
  expect(planFeatureInstall(circle.slice(0, 1), [guild])).toEqual(
    Result.failure({ kind: 'unknownDependency', packageId: shop, sourcePackageId: guild }),
  )
  expect(planFeatureInstall([], [guild])).toEqual(Result.failure({ kind: 'unknownSelectedPackage', packageId: guild }))
})

// The plan aims at `game`, the package that declares the dependency, not at `shop` itself. There
// is no plan when nobody depends on `shop`, or when the project has it from npm and the feature
// comes from GitHub.
test('a feature from GitHub is updated where a package of the project depends on it', () => {
  const feature = catalog.features.get(shop) ?? expect.fail()
  const project = buildProject({ game: { on: ['shop'] }, shop: { from: 'github' } })
  const knownDefaultBranchHead = { owner: 'studio', commitSha }
  expect(planUpdate(feature, project)).toMatchObject({ targetPackageId: 'game', knownDefaultBranchHead })
  expect(planUpdate(feature, buildProject({ game: {}, shop: { from: 'github' } }))).toBeUndefined()
  expect(planUpdate(feature, buildProject({ game: { on: ['shop'] }, shop: { from: 'npm' } }))).toBeUndefined()
})
