import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import type { RowView } from './key-targets.ts'
import { createPackageRowSource, type TargetRowOptions } from './package-row-source.ts'

const ITEM = DomainTypeId.trusted('dt_Item')
const GAME = PackageId.trusted('game')
const BASE = PackageId.trusted('base')

const base: ShortPackage = {
  types: { Item: { key: ['code'], properties: { code: 'string' } } },
  rows: { Item: { sword: { code: 'sword' } } },
}
const overlay = { Item: { of: 'base.Item' } }
const packages: ShortProject = {
  base,
  library: { on: ['base'], overlays: overlay },
  event: { on: ['base'], overlays: overlay, rows: { 'base.Item': { bow: { code: 'bow' } } } },
  game: { on: ['library'] },
}

/** What `game` reads, for references that `base` declares. */
function sourceOf(view: RowView, project = buildProject(packages), options?: TargetRowOptions) {
  const source = createPackageRowSource(requirePackage(project, GAME).pkg, project, view, options).forDeclaration(BASE)
  if (source === undefined) throw new Error('The project holds the package')
  return source
}

test.each<[RowView, readonly string[], readonly (readonly [string, boolean])[]]>([
  ['package', ['library'], [['sword', true]]],
  [
    'deploy',
    ['library', 'event'],
    [
      ['sword', true],
      ['bow', false],
    ],
  ],
])('in the view "%s" a package reads the rows that count there', (view, extenders, rows) => {
  const source = sourceOf(view)
  expect(source.extendableIn(ITEM).map(({ packageId }) => packageId)).toEqual(extenders)
  const read = source.getTargetRowsById(ITEM).read()
  expect(read.rows.map(({ composed, inside }) => [composed.instance.id, inside])).toEqual(rows)
})

test('rows of an edit under review stand in the place of the stored ones, withheld or not', () => {
  const candidate = requirePackage(buildProject({ ...packages, base: { ...base, rows: {} } }), BASE).pkg
  const source = sourceOf('deploy', buildProject(packages), { candidateRows: new Map([[BASE, candidate]]) })
  const { rows } = source.getTargetRowsById(ITEM).read()
  expect(rows.map(({ composed }) => composed.instance.id)).toEqual(['bow'])
  expect(source.getWithheldTargetRowsById(ITEM)).toEqual([])
})

test('a deployment follows the key that the project elects, and none while several compete', () => {
  const keyed = (key: readonly string[]): ShortPackage => ({
    on: ['base'],
    overlays: { Item: { of: 'base.Item', key } },
  })
  const keyOf = (view: RowView, project: ShortProject) =>
    sourceOf(view, buildProject(project)).getTargetResolutionById(ITEM)?.resolved.identity.compositeKey
  const elected = { base, event: keyed(['other']), game: { on: ['base'] } }
  expect(keyOf('package', elected)).toEqual(['prop_code'])
  expect(keyOf('deploy', elected)).toEqual(['prop_other'])
  expect(keyOf('deploy', { ...elected, rival: keyed(['third']) })).toBeUndefined()
})
