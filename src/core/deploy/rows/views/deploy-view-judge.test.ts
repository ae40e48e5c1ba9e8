import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { writerViewsOf } from '#core/rows/composition/writer-views.ts'
import { DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { compositionOf, ITEM } from '#fixtures/composed-rows.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { deployRefusalOfCandidateRows } from './candidate-row-refusal.ts'
import { type DeployViewJudge, deployViewJudge } from './deploy-view-judge.ts'

const property = (name: string) => PropertyId.trusted(`prop_${name}`)
const row = (id: string) => DomainTypeInstanceId.trusted(id)

const overlayWith = (name: string) => ({ Item: { of: 'a.Item', properties: { [name]: 'int32' } } })

/** The overlays b and c compete, so that d, which writes rows on top of both, sends neither bonus nor malus. */
const COMPETING: ShortProject = {
  a: { types: { Item: { properties: { price: 'int32' } } }, rows: { Item: { r: { price: 1 } } } },
  b: {
    on: ['a'],
    overlays: overlayWith('bonus'),
    changes: { 'a.Item': { r: { bonus: 7 } } },
    masterData: { Items: { model: 'shop/ItemModel', mount: 'Item', bindings: { name: 'Item.bonus' } } },
  },
  c: { on: ['a'], overlays: overlayWith('malus') },
}
const NARROW = { on: ['a', 'b', 'c'], overlays: { Item: { of: 'a.Item', properties: {} } } }
const NARROWED: ShortProject = { ...COMPETING, d: { ...NARROW, rows: { 'a.Item': { s: {} } } } }

function judgeOf(project: Project, name: string): DeployViewJudge {
  const packageId = PackageId.trusted(name)
  const view = writerViewsOf(project, ITEM).resolutionOf(packageId)
  if (view.kind !== 'resolved') throw new Error(view.kind)
  const ownProperties = view.resolution.resolved.effectiveProperties
  return deployViewJudge({ project, canonicalType: ITEM, packageId, ownProperties })
}

test.each<[string, ShortProject, string, string, object]>([
  [
    'refused for the package that wrote it',
    NARROWED,
    'b',
    'bonus',
    {
      kind: 'outsideDeployView',
      propertyName: 'bonus',
      viewPackage: { packageId: 'd' },
      causedBy: [{ packageId: 'd' }],
    },
  ],
  [
    'not refused for the author of the row',
    NARROWED,
    'a',
    'bonus',
    { kind: 'notRefused', property: { name: 'bonus' } },
  ],
  ['not refused as long as it is sent', COMPETING, 'b', 'bonus', { kind: 'notRefused' }],
  [
    'not refused when no master data reads it',
    { ...NARROWED, b: { ...COMPETING.b, masterData: {} } },
    'b',
    'bonus',
    { kind: 'notRefused' },
  ],
  ['never sent when nobody declares the property', NARROWED, 'b', 'gone', { kind: 'notSent' }],
])('a value is %s', (_, packages, packageId, name, judgement) => {
  expect(judgeOf(buildProject(packages), packageId).value(row('r'), property(name))).toMatchObject(judgement)
})

test('a package that writes rows is told which values of others it keeps from being sent', () => {
  const project = buildProject(NARROWED)
  expect(judgeOf(project, 'b').movedValues()).toEqual([])
  expect(judgeOf(project, 'd').movedValues()).toMatchObject([
    { kind: 'packageMovesDeployView', rowId: 'r', propertyName: 'bonus', writer: { packageId: 'b' } },
  ])
})

test('an edit is refused that keeps values of others from being sent, by the rows that it adds', () => {
  const before = buildProject({ ...COMPETING, d: NARROW })
  const refusal = deployRefusalOfCandidateRows({
    project: before,
    packageId: PackageId.trusted('d'),
    type: ITEM,
    candidate: compositionOf(buildProject(NARROWED)),
    selected: [
      { rowId: row('other'), changes: 'value', propertyId: property('price') },
      { rowId: row('s'), changes: 'row' },
    ],
  })
  expect(refusal).toMatchObject({
    refusal: { kind: 'movesDeployView', moved: { rowId: 'r', propertyName: 'bonus' } },
    indices: [1],
  })
})

test('an edit is refused that makes packages disagree on a row, but not for a disagreement that stands', () => {
  const sibling = (price: number) => ({ on: ['a'], rows: { 'a.Item': { s: { price } } } })
  const a = COMPETING.a ?? {}
  const clash = buildProject({ a, b: sibling(1), c: sibling(2) })
  const edit = {
    packageId: PackageId.trusted('c'),
    type: ITEM,
    candidate: compositionOf(clash),
    selected: [{ rowId: row('s'), changes: 'row' as const }],
  }
  const before = buildProject({ a, b: sibling(1), c: { on: ['a'] } })
  expect(deployRefusalOfCandidateRows({ ...edit, project: before })).toMatchObject({
    refusal: { kind: 'rowConflicts', conflicts: [{ rowId: 's' }] },
    indices: [0],
  })
  expect(deployRefusalOfCandidateRows({ ...edit, project: clash })).toBeUndefined()
})
