/*
 * Checks how the rows of a type are composed from what several packages write, change or hide.
 * Most cases start from package `a`, which defines Item and writes row `r`, and add packages that
 * depend on it in different ways. The composition is reduced to plain facts and compared with the
 * expected authors, values, conflicts and outcomes. Later cases compare object identity to see
 * what an edit reuses, and the last one generates random projects to show that package order has
 * no influence.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { DomainTypeId, DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { compositionOf, ITEM } from '#fixtures/composed-rows.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { composeProjectRows } from './project-rows.ts'
import { composeCanonicalRows, type RowComposition } from './row-composition.ts'

const R = DomainTypeInstanceId.trusted('r')

const a = { types: { Item: { properties: { price: 'int32', name: 'string' } } }, rows: { Item: { r: { price: 1 } } } }
/**
 * The place decides the meaning: under `rows` this makes a package an author of `r`, under
 * `changes` it overrides the price of another author's row.
 */
const r = (price: number) => ({ 'a.Item': { r: { price } } })
const hidden = { 'a.Item': { r: 'hidden' } } as const

/** Who wrote the rows, the conflicts, and what became of each record. */
function factsOf({ rows, conflicts, records }: RowComposition) {
  // Outcomes are keyed by package and record kind without the row id, so of several such records
  // in one package the last one stands. A reason, such as `ownRow`, takes the place of the
  // outcome's kind.
  return {
    rows: rows.map(({ instance, authorPackageId, shadowedAuthorPackageIds, overriddenBy }) => ({
      author: authorPackageId,
      shadowed: shadowedAuthorPackageIds,
      values: Object.fromEntries(instance.values),
      overriddenBy: Object.fromEntries(overriddenBy),
    })),
    conflicts,
    outcomes: Object.fromEntries(
      records.map(({ kind, packageId, outcome }) => [
        `${packageId} ${kind}`,
        'reason' in outcome ? outcome.reason : outcome.kind,
      ]),
    ),
  }
}

test('the row of a dependent package replaces that of its dependency', () => {
  const project = buildProject({ a, b: { on: ['a'], rows: r(2) } })
  expect(factsOf(compositionOf(project))).toEqual({
    rows: [{ author: 'b', shadowed: ['a'], values: { prop_price: 2 }, overriddenBy: {} }],
    conflicts: [],
    outcomes: { 'a authored': 'superseded', 'b authored': 'composed' },
  })
})

// In each case b and c build on a but not on each other, so neither has the last word. In the
// first, c knows a's row but not b's replacement. In the third, b hides the row and c, which does
// not build on b, is blind to that: 1 blind package of 2 is a conflict over suppression, while the
// price has a single writer and adds none. In the last, nobody hides the row, but 2 and 3 differ.
test.each<[string, ShortProject, readonly object[]]>([
  [
    'an overlay of a row that another package replaced without its knowledge',
    { a, b: { on: ['a'], rows: r(2) }, c: { on: ['a'], changes: r(3) } },
    [{ kind: 'overlayOnShadowedRow', rowId: 'r', overlayPackageId: 'c', authorPackageId: 'b' }],
  ],
  [
    'two authors that do not know each other',
    { a, b: { on: ['a'], rows: r(2) }, c: { on: ['a'], rows: r(3) } },
    [{ kind: 'siblingAuthored', rowId: 'r', packageIds: ['b', 'c'] }],
  ],
  [
    'one package that hides a row and another that changes it',
    { a, b: { on: ['a'], changes: hidden }, c: { on: ['a'], changes: r(3) } },
    [{ kind: 'siblingOverlay', rowId: 'r', propertyId: 'suppression', packageIds: ['b', 'c'] }],
  ],
  [
    'two values for one property',
    { a, b: { on: ['a'], changes: r(2) }, c: { on: ['a'], changes: r(3) } },
    [{ kind: 'siblingOverlay', rowId: 'r', propertyId: 'prop_price', packageIds: ['b', 'c'] }],
  ],
])('a conflict, and no row: %s', (_, project, conflicts) => {
  const composition = compositionOf(buildProject(project))
  expect(composition.rows).toEqual([])
  expect(composition.conflicts).toEqual(conflicts)
  expect(composition.records.every(({ outcome }) => outcome.kind === 'conflicted')).toBe(true)
  // The writers include `a`, although the conflicts name only the packages that disagree or, for a
  // shadowed row, the overlay and the new author.
  expect(composition.conflictedRowWriterIds(R)).toEqual(Object.keys(project))
})

test('a value comes from the package on which no other writer of it builds', () => {
  const c = { on: ['a'], changes: r(5) }
  const b = { on: ['a'], changes: { 'a.Item': { r: { price: 5, name: 'B' } } } }
  const d = { on: ['b', 'c'], changes: { 'a.Item': { r: { name: 'D' } } } }
  // Listing c before b shows that order does not pick the supplier. Both set the price to 5 and
  // neither builds on the other, so the lower id, b, supplies it. For the name, d builds on b and
  // wins; d writes no price and so has no say in it.
  const { rows, outcomes } = factsOf(compositionOf(buildProject({ a, d, c, b })))
  expect(rows).toEqual([
    {
      author: 'a',
      shadowed: [],
      values: { prop_price: 5, prop_name: 'D' },
      overriddenBy: { prop_price: 'b', prop_name: 'd' },
    },
  ])
  expect(Object.values(outcomes)).toEqual(['composed', 'composed', 'composed', 'composed'])
})

test('a hidden row is kept on request alone, and values above the package that hides it have no effect', () => {
  // Since c builds on b, it knows that the row is hidden. That avoids a suppression conflict, and
  // the price of 3 is reported as having no effect.
  const project = buildProject({ a, b: { on: ['a'], changes: hidden }, c: { on: ['b'], changes: r(3) } })
  const composition = compositionOf(project)
  expect(factsOf(composition)).toMatchObject({
    rows: [],
    conflicts: [],
    outcomes: { 'a authored': 'superseded', 'b overlay': 'superseded', 'c overlay': 'overlayOnSuppressedRow' },
  })
  const kept = composeCanonicalRows({ project, type: ITEM, scope: { kind: 'project' }, includeSuppressed: true })
  expect(kept).toMatchObject({ composition: { rows: [{ instance: { id: 'r' }, suppressorIds: ['b'] }] } })
})

test('an overlay without a row that its package could mean matches nothing', () => {
  const b = { on: ['a'], rows: { 'a.Item': { own: {} } }, changes: { 'a.Item': { own: { price: 2 } } } }
  // The row `own` belongs to b, on which c does not depend. No author was replaced here, so this
  // is an outcome and not a conflict.
  const c = { on: ['a'], changes: { 'a.Item': { own: { price: 3 } } } }
  expect(factsOf(compositionOf(buildProject({ a, b, c }))).outcomes).toMatchObject({
    'b overlay': 'ownRow',
    'c overlay': 'overlayOutsideDependencies',
  })
})

test('a package alone sees what it and its dependencies write', () => {
  const project = buildProject({ a, b: { on: ['a'], rows: r(2) }, c: { on: ['a'] } })
  // The closure of c holds a but not b, so b's replacement of `r`, which would win in the whole
  // project, is not seen.
  const scope = { kind: 'closure', packageId: PackageId.trusted('c') } as const
  const seen = composeCanonicalRows({ project, type: ITEM, scope })
  expect(seen).toMatchObject({ composition: { rows: [{ authorPackageId: 'a' }] } })
})

test.each([
  [
    { ...ITEM, packageId: PackageId.trusted('gone') },
    { kind: 'definerMissing', definerPackageId: 'gone' },
  ],
  [
    { ...ITEM, domainTypeId: DomainTypeId.trusted('dt_Gone') },
    { kind: 'definerDoesNotDefine', definer: { packageId: 'a', packageName: 'a' } },
  ],
  [{ ...ITEM, packageId: PackageId.trusted('b') }, { kind: 'noDefinerInScope' }],
])('rows of %j do not compose', (type, reason) => {
  // Package b defines an Item of its own but is no dependency of a, so the third case asks for a
  // type that exists outside the scope.
  const project = buildProject({ a, b: { types: { Item: {} } } })
  const result = composeCanonicalRows({ project, type, scope: { kind: 'closure', packageId: ITEM.packageId } })
  expect(result).toEqual({ kind: 'unresolved', reason })
})

test('an edit leaves the compositions of other types and all other rows as they are', () => {
  const project = buildProject({
    a: {
      types: { Item: { properties: { price: 'int32' } }, Shop: {} },
      rows: { Item: { r: { price: 1 }, s: { price: 2 } }, Shop: { main: {} } },
    },
    b: { on: ['a'], changes: r(3) },
  })
  const [pkg] = project
  const [edited] = pkg?.authoredInstances.getByType(ITEM) ?? []
  if (pkg === undefined || edited === undefined) throw new Error('the fixture has a row')
  const authoredInstances = pkg.authoredInstances.withUpserted([{ ...edited, values: new Map() }])
  const revision = Result.unwrap(project.withReplacedPackage(pkg.withFields({ authoredInstances })))
  const shop = { ...ITEM, domainTypeId: DomainTypeId.trusted('dt_Shop') }
  // The revision is composed first, so the older project takes over its Shop rows: the cache
  // starts from whichever project of the same structure was composed last.
  expect(composeProjectRows(revision, shop)).toBe(composeProjectRows(project, shop))
  const [before, after] = [compositionOf(project), compositionOf(revision)]
  // The overlay of b gives `r` the price 3 before and after the edit, so only identity can show
  // that this row was composed again.
  expect(after.rows[0]).not.toBe(before.rows[0])
  expect(after.rows[1]).toBe(before.rows[1])
  expect(compositionOf(project)).toBe(before)
})

test('a composition names its type alike, whatever else the first caller knew of it', () => {
  const named = { ...ITEM, typeName: 'Item' }
  // Results are cached by the key string of the type and shared by later callers, so an extra
  // field of the first caller must not stay in them.
  expect(compositionOf(buildProject({ a }), named).type).toEqual(ITEM)
})

test('a new dependency between two packages changes whose value counts', () => {
  const changing = { a, b: { on: ['a'], changes: r(2) } }
  const under = buildProject({ ...changing, c: { on: ['b'], changes: r(3) } })
  const over = buildProject({ ...changing, b: { on: ['c'], changes: r(2) }, c: { on: ['a'], changes: r(3) } })
  const [author] = under
  if (author === undefined) throw new Error('the fixture has packages')
  // Now both projects hold the same package object for a. Rows reused because a is unchanged,
  // without regard to dependencies, would give 3 here as well.
  const shared = Result.unwrap(over.withReplacedPackage(author))
  expect(factsOf(compositionOf(under)).rows).toMatchObject([{ values: { prop_price: 3 } }])
  expect(factsOf(compositionOf(shared)).rows).toMatchObject([{ values: { prop_price: 2 } }])
})

test('the order of the packages changes neither rows nor conflicts', () => {
  const names = ['b', 'c', 'd', 'e'] as const
  const writes = fc.constantFrom('row', 'change', 'hide', 'nothing')
  // Each package gets one action for `r` and one for `s`. Dependencies are drawn freely, so they
  // may form cycles, and `order` is a full permutation because its minimum length is all five
  // names.
  const packages = fc.record({
    writes: fc.array(fc.tuple(writes, writes), { minLength: names.length, maxLength: names.length }),
    dependencies: fc.array(fc.subarray([...names]), { minLength: names.length, maxLength: names.length }),
    order: fc.shuffledSubarray(['a', ...names], { minLength: names.length + 1 }),
  })
  fc.assert(
    fc.property(packages, ({ writes: written, dependencies, order }) => {
      const rows = Object.fromEntries(
        names.map((name, index) => {
          const ids = (kind: string) => ['r', 's'].filter((_, row) => written[index]?.[row] === kind)
          // Authored prices are the index, 0 to 3, but changed prices are the index modulo 2. So b
          // and d agree on 0 while b and c differ, which yields both agreeing and conflicting
          // overlays.
          const valuesOf = (kind: string, value: object | 'hidden') => ids(kind).map((id) => [id, value] as const)
          return [
            name,
            {
              on: ['a', ...(dependencies[index] ?? []).filter((other) => other !== name)],
              rows: { 'a.Item': Object.fromEntries(valuesOf('row', { price: index })) },
              changes: {
                'a.Item': Object.fromEntries([
                  ...valuesOf('change', { price: index % 2 }),
                  ...valuesOf('hide', 'hidden'),
                ]),
              },
            },
          ]
        }),
      )
      const project: ShortProject = { a, ...rows }
      const shuffled = Object.fromEntries(order.map((name) => [name, project[name] ?? {}]))
      // Arrays are compared by position, so the rows, the conflicts and the package ids inside
      // them must also come in the same order.
      expect(factsOf(compositionOf(buildProject(shuffled)))).toEqual(factsOf(compositionOf(buildProject(project))))
    }),
  )
})
