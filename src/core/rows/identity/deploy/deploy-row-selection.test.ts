/*
 * Runs small projects through the selection of rows for deployment and checks which rows are sent,
 * under which ids and with which issues. Most cases use one type `Item` whose key is the string
 * `x`, so the id of a row can be read off its value. Others let packages compete over the key or
 * over a row, which leaves nothing to send.
 */
import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { DomainTypeName } from '#core/values/names/names.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { resolveElectedIdentitySite } from './deploy-entry-sites.ts'
import { canonicalDeployIdentities, DeployRowSelection, sentDeployRows } from './deploy-row-selection.ts'

const ITEM = {
  packageId: PackageId.trusted('game'),
  domainTypeId: DomainTypeId.trusted('dt_Item'),
  typeName: DomainTypeName.trusted('Item'),
}

const KEYED = { key: ['x'], properties: { x: 'string' } }

const withItems = (rows: NonNullable<ShortPackage['rows']>[string], type = KEYED): Project =>
  buildProject({ game: { types: { Item: type }, rows: { Item: rows } } })

/** What a deployment sends for the items, seen from one of the packages. */
function sentItems(project: Project, packageId = 'game') {
  const selection = sentDeployRows(requirePackage(project, PackageId.trusted(packageId)), ITEM)
  if (selection.kind !== 'selected') return selection.kind
  // The two lists use different ids: `rows` has deploy ids, `issues` has stored ones. In the first
  // case below, `b` among the rows is the row stored as `a`, while `b` among the issues is the row
  // stored as `b`.
  return {
    rows: selection.rows.map(({ id }) => id),
    issues: selection.identityIssues.map(({ issue, authorPackageId }) => [
      issue.kind,
      issue.instanceId,
      authorPackageId,
    ]),
  }
}

// In the first case `a` is sent as `b` and `b` as `q`, so the stored id `b` now names another row;
// `e` and `d` both become `c`, and neither is sent. In the second, `a` has no value for its key,
// and the `a` that is sent is the row stored as `b`.
test.each<[string, Project, object]>([
  [
    'ids that follow from keys, and none that several rows have',
    withItems({ a: { x: 'b' }, b: { x: 'q' }, e: { x: 'c' }, d: { x: 'c' } }),
    {
      rows: ['b', 'q'],
      issues: [
        ['storedIdShadowed', 'b', 'game'],
        ['deployIdCollision', 'e', 'game'],
        ['deployIdCollision', 'd', 'game'],
      ],
    },
  ],
  [
    'no row whose key does not compose, though its stored id still hides that of another one',
    withItems({ a: {}, b: { x: 'a' } }),
    { rows: ['a'], issues: [['compositeKeyValueInvalid', 'a', 'game']] },
  ],
  [
    'stored ids without a key',
    withItems({ a: {}, b: {} }, { key: [], properties: KEYED.properties }),
    {
      rows: ['a', 'b'],
      issues: [],
    },
  ],
])('a deployment sends %s', (_, project, expected) => {
  expect(sentItems(project)).toEqual(expected)
})

test('a row answers to its stored id unless that names another row', () => {
  const project = withItems({ a: { x: 'b' }, b: { x: 'q' }, e: { x: 'c' }, d: { x: 'c' } })
  const selection = DeployRowSelection.forCanonicalWithDeployIds(
    project,
    requirePackage(project, ITEM.packageId).pkg,
    ITEM,
  )
  const composed = selection.kind === 'selected' ? selection.composition.rows : []
  const { identities } = canonicalDeployIdentities(project, requirePackage(project, ITEM.packageId).pkg, ITEM, composed)
  // Rows that are not sent are listed too, in composed order. The second has no alias because its
  // stored id `b` is the deploy id of the first; `e` and `d` keep theirs although they collide on
  // `c`.
  expect(identities.rows.map(({ instance, aliasIds }) => [instance.id, aliasIds])).toEqual([
    ['b', ['a']],
    ['q', []],
    ['c', ['e']],
    ['c', ['d']],
  ])
  // The first issue belongs to the second row, as the first row has none. The shadowing row is
  // given by its stored id `a`, not by its deploy id `b`.
  expect(identities.issueOrigins[0]?.issue).toMatchObject({ deployId: 'q', shadowingInstanceIds: ['a'] })
})

test('rows have no deploy ids while several keys compete for them', () => {
  const overlay = (name: string) => ({
    on: ['game'],
    overlays: { Item: { of: 'game.Item', key: [name], properties: {} } },
  })
  // The base type has no key, and each overlay claims one on another property. Row `a` could
  // become `b` by `x` or `c` by `y`, and nothing decides between them.
  const project = buildProject({
    game: { types: { Item: { properties: { x: 'string', y: 'string' } } }, rows: { Item: { a: { x: 'b', y: 'c' } } } },
    summer: overlay('x'),
    spring: overlay('y'),
  })
  const { pkg } = requirePackage(project, ITEM.packageId)
  expect(sentItems(project)).toBe('contested')
  expect(resolveElectedIdentitySite(project, { pkg, domainTypeId: ITEM.domainTypeId })).toMatchObject({
    kind: 'contested',
    packageNames: ['spring', 'summer'],
  })
})

test('a row on which packages disagree leaves a type without rows to send', () => {
  // Both packages write row `a` with equal values, and neither depends on the other. Equal content
  // does not settle the matter: the type still counts as conflicted.
  const rows = { 'game.Item': { a: { x: 'b' } } }
  const project = buildProject({
    game: { types: { Item: KEYED } },
    summer: { on: ['game'], rows },
    spring: { on: ['game'], rows },
  })
  expect(sentItems(project)).toBe('conflicted')
})

test('the same deploy ids stand until the rows change', () => {
  const project = withItems({ a: { x: 'b' } })
  const rows = () => {
    const selection = sentDeployRows(requirePackage(project, ITEM.packageId), ITEM)
    return selection.kind === 'selected' ? selection.rows : []
  }
  // The deploy id `b` differs from the stored `a`, so the sent row is an object made for the
  // deployment. `toBe` asks for that same object from two separate selections, where equal content
  // would not be enough.
  expect(rows()[0]).toBe(rows()[0])
})
