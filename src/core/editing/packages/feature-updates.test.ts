import { expect, test } from 'vitest'
import { packageToSnapshotDto, restorePackage } from '#core/model/packages/package-snapshot.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { FIRST_ROWS, gameWithFeatures, loadShippedFeature } from '#fixtures/shipped-features.ts'
import { planUpdatable, withUpdatedFeature } from './feature-updates.ts'

const items = PackageId.trusted('items')
const game = PackageId.trusted('game')
const features = [PackageId.trusted('shop'), items].map((id) => ({ id, installSource: { kind: 'bundled' } as const }))

/** "Items" as a later release ships it. */
async function loadNewerItems(id: PackageId) {
  const loaded = Result.unwrap(await loadShippedFeature(id))
  const packages = loaded.packages.map((pkg) => {
    if (pkg.id !== items) return pkg
    const stored = structuredClone(packageToSnapshotDto(pkg))
    return Result.unwrap(restorePackage({ ...stored, version: '1.1.0' }))
  })
  return Result.success({ ...loaded, packages })
}

test('a feature is offered again only when it ships in another form, and rows stay', async () => {
  const project = await gameWithFeatures({ rows: FIRST_ROWS })
  const source = { project, lockEntries: [] }
  expect(await planUpdatable(features, { ...source, load: loadShippedFeature })).toEqual([])
  const newer = { ...source, load: loadNewerItems }
  expect(await planUpdatable(features, newer)).toEqual([items])
  const updated = Result.unwrap(await withUpdatedFeature(items, newer))
  expect(Array.from(updated, ({ id, version }) => `${id} ${version}`)).toEqual([
    'game 1.0.0',
    'items 1.1.0',
    'shop 1.0.0',
  ])
  expect(updated.getPackage(game)).toBe(project.getPackage(game))
  expect(await planUpdatable(features, { ...newer, project: updated })).toEqual([])
})

test.each([
  ['at the commit of the catalog', 'a', []],
  ['at an earlier one', 'b', [items]],
])('a feature from GitHub %s', async (_, digit, expected) => {
  const pinned = {
    sourceKind: 'github',
    packageId: items,
    owner: 'studio',
    repo: 'features',
    version: '1.0.0',
  } as const
  const source = { kind: 'github', owner: 'studio', repo: 'features', commitSha: 'a'.repeat(40) } as const
  const found = await planUpdatable([{ id: items, installSource: { kind: 'remote', source } }], {
    project: buildProject({ game: { on: ['items'] }, items: { from: 'github' } }),
    lockEntries: [{ ...pinned, integrity: '', commitSha: digit.repeat(40) }],
    load: loadShippedFeature,
  })
  expect(found).toEqual(expected)
})
