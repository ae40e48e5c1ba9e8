import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { compositionOf, ITEM } from '#fixtures/composed-rows.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import {
  readRows,
  typesWrittenBySeveralPackages,
  withheldRowsOf,
  withholdersIn,
  withholdingPackages,
} from './withheld-rows.ts'

const PRICE = PropertyId.trusted('prop_price')

const a: ShortPackage = {
  types: { Item: { key: ['price'], properties: { price: 'int32' } }, Shop: {} },
  rows: { Item: { r: { price: 1 }, s: { price: 2 } } },
}
const viewer = { on: ['a'] }
const r = (price: number) => ({ 'a.Item': { r: { price } } })

function viewOf(packages: ShortProject) {
  const project = buildProject(packages)
  const { pkg } = requirePackage(project, PackageId.trusted('viewer'))
  const isInClosure = (packageId: PackageId) => project.dependencyGraph.closureIncludes(pkg, packageId)
  return { project, pkg, isInClosure, composition: compositionOf(project) }
}

test.each<[string, ShortPackage, object, readonly string[]]>([
  ['hides', { on: ['a'], changes: { 'a.Item': { r: 'hidden' } } }, { hiddenBy: [{ packageId: 'event' }] }, ['hides']],
  ['replaces', { on: ['a'], rows: r(1) }, { replacedBy: [{ packageId: 'event' }] }, ['replaces']],
  [
    'changes',
    { on: ['a'], changes: r(3) },
    { overriddenBy: new Map([['prop_price', [{ packageId: 'event', packageName: 'event', editable: true }]]]) },
    ['overridesKey'],
  ],
])('a row that a package outside the dependencies %s is not sent as it is seen', (_, event, withheld, withholds) => {
  const { composition, isInClosure, ...rowViewer } = viewOf({ a, viewer, event })
  const rows = withheldRowsOf(rowViewer, composition, isInClosure)
  expect(rows).toHaveLength(1)
  expect(rows).toMatchObject([{ instance: { id: 'r' }, ...withheld }])
  expect(withholdingPackages(rows, [PRICE])).toEqual([{ packageId: 'event', packageName: 'event', withholds }])
  expect(withholdersIn(rowViewer.project, composition)).toContain('event')
})

test('rows that only dependencies write are sent as they are seen', () => {
  const { composition, isInClosure, ...rowViewer } = viewOf({ a, viewer: { on: ['a'], changes: r(3) } })
  expect(withheldRowsOf(rowViewer, composition, isInClosure)).toEqual([])
  expect(withholdersIn(buildProject({ a }), compositionOf(buildProject({ a })))).toBeUndefined()
})

test('own rows are read first, then those that replace rows of dependencies, then all others', () => {
  const { composition, isInClosure, ...rowViewer } = viewOf({
    a,
    event: { on: ['a'], rows: { 'a.Item': { other: {}, r: {} } } },
    viewer: { on: ['a'], rows: { 'a.Item': { mine: {} } } },
  })
  const { rows } = readRows({ viewer: rowViewer, composition, isInside: isInClosure, isDependency: isInClosure })
  expect(rows.map(({ composed, inside }) => [composed.instance.id, inside])).toEqual([
    ['mine', true],
    ['s', true],
    ['r', true],
    ['other', false],
  ])
})

test('a row with a conflict is no row, but names its writers', () => {
  const { composition, isInClosure, ...rowViewer } = viewOf({
    a,
    viewer,
    b: { on: ['a'], rows: r(1) },
    c: { on: ['a'], rows: r(2), from: 'github' },
  })
  const read = readRows({ viewer: rowViewer, composition, isInside: isInClosure, isDependency: isInClosure })
  expect(read.rows.map(({ composed }) => composed.instance.id)).toEqual(['s'])
  expect(read.conflicted.get(DomainTypeInstanceId.trusted('r'))).toEqual({
    inside: true,
    writers: ['a', 'b', 'c'].map((packageId) => ({ packageId, packageName: packageId })),
    writersOutsideDependencies: [
      { packageId: 'b', packageName: 'b', editable: true },
      { packageId: 'c', packageName: 'c', editable: false },
    ],
    authorIds: ['a', 'b', 'c'],
  })
})

test('a package that writes rows of a type and changes others counts once', () => {
  const both = { on: ['a'], rows: { 'a.Shop': { main: {} } }, changes: { 'a.Shop': { other: {} }, ...r(1) } }
  expect(typesWrittenBySeveralPackages(buildProject({ a, both }))).toEqual([ITEM])
})
