/*
 * Checks two sides of the canonical context: how little of it an edit renews, and how it deals
 * with types that are in conflict or have lost their source. The first test compares objects by
 * identity before and after edits to a large project. The others use small projects and look at
 * the registry and the index.
 */
import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { largeProject, largeProjectType, withPriceInFirstRow, withPriceRenamed } from '#fixtures/large-project.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { getProjectCanonicalContext } from './canonical-context.ts'

/** What follows for each declaration of a project. */
const answersOf = (project: Project) => {
  const { registry, snapshotReader } = getProjectCanonicalContext(project, catalog)
  return project.packages.toArray().flatMap((pkg) =>
    Array.from(project.typeIndex.resolvedTypesInPackage(pkg), ([typeId, resolution]) => {
      const snapshot = snapshotReader.getCompiledSnapshotById(pkg, typeId)
      return { typeId, resolution, snapshot, composed: snapshot && registry.composedEmitSnapshot(snapshot) }
    }),
  )
}

test('in a large project an edit renews only what builds on it', () => {
  const project = largeProject({ packages: 40, types: 400, rows: 1200 })
  expect(getProjectCanonicalContext(project, catalog)).toBe(getProjectCanonicalContext(project, catalog))
  const before = answersOf(project)
  // Answers are paired by position, so an edited project must have the same declarations in the
  // same order. A changed cell or a renamed property keeps them so.
  const renewedBy = (edited: Project, answer: 'resolution' | 'snapshot' | 'composed') =>
    answersOf(edited).filter((after, index) => after[answer] !== before[index]?.[answer])

  const cellEdited = withPriceInFirstRow(project, largeProjectType(4, 1), 7)
  expect(renewedBy(cellEdited, 'resolution')).toEqual([])
  expect(renewedBy(cellEdited, 'snapshot')).toEqual([])
  expect(renewedBy(cellEdited, 'composed')).toEqual([])

  const typeEdited = withPriceRenamed(project, largeProjectType(4, 1), 'cost')
  // The second id is that of an overlay on the edited type, whose resolution has to be renewed
  // along with it.
  const typeAndItsOverlay = [largeProjectType(4, 1).domainTypeId, largeProjectType(8, 10).domainTypeId]
  expect(renewedBy(typeEdited, 'resolution').map(({ typeId }) => typeId)).toEqual(typeAndItsOverlay)
  for (const answer of ['snapshot', 'composed'] as const) {
    // Types with delegated actions are left out, so their renewal is neither required nor ruled
    // out here. Among the others, no snapshot or composed type may be a new object.
    const withoutActions = renewedBy(typeEdited, answer).filter(
      ({ resolution }) => resolution.resolved.delegatedActions.length === 0,
    )
    expect(withoutActions).toEqual([])
  }
})

const overlay = (of: string, key: readonly string[]): ShortPackage => ({
  on: ['base'],
  overlays: { [of]: { of: `base.${of}`, key } },
})

/**
 * `Note` has no overlay in these tests and shows that the rest of the project goes on working.
 */
const types = { Item: { key: ['x'], properties: { x: 'string', y: 'string', z: 'string' } }, Note: {} }

test('a contested key disables one type, not the project', () => {
  // `base` keys `Item` by x, while `a` asks for y and `b` for z. The two overlays disagree, so
  // neither key is elected, and the warning names them and not `base`.
  const project = buildProject({ base: { types }, a: overlay('Item', ['y']), b: overlay('Item', ['z']) })
  const { registry } = getProjectCanonicalContext(project, catalog)
  const { disabledIdentities, warnings, emitterByIdentity, nameByIdentity } = registry.types
  expect([...disabledIdentities.keys()]).toEqual(['base/Item'])
  expect(warnings).toMatchObject([{ kind: 'compositeKeyContested', causes: [{ packageId: 'a' }, { packageId: 'b' }] }])
  // Both maps are spread into one list, so `base/Note` appears once for each map and `base/Item`
  // in neither.
  expect([...emitterByIdentity.keys(), ...nameByIdentity.keys()]).toEqual(['base/Note', 'base/Note'])
})

test('an overlay whose source is gone is no fault of the classes', () => {
  const project = buildProject({ base: { types }, a: { on: ['base'], overlays: { Gone: { of: 'base.Gone' } } } })
  const { index, registry } = getProjectCanonicalContext(project, catalog)
  // The last entry is package `a`. Its only overlay has no usable resolution and is therefore left
  // out of the lineage map.
  expect(index.entries.at(-1)?.lineageByTypeName.size).toBe(0)
  expect(registry.types.disabledIdentities.size).toBe(0)
})
