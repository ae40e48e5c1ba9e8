import { expect, test } from 'vitest'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { ancestorsOf, ParentRef, selfAndAncestors } from './parent-ref.ts'

const id = MasterDataResourceId.trusted
const restore = (json: unknown) => ParentRef.restore(json, MasterDataResourceId)

test('each form of a parent comes back from its stored form', () => {
  const parents = [
    ParentRef.root(),
    ParentRef.direct(id('md_a')),
    ParentRef.arrayElement(id('md_a'), KvxPropertyName.trusted('rewards'), 0),
  ]
  for (const parent of parents) expect(restore(JSON.parse(JSON.stringify(parent)))).toEqual(Result.success(parent))
})

const element = { kind: 'arrayElement', parentId: 'md_a', arrayProperty: 'rewards', index: 0 }

test.each([
  [{ ...element, index: -1 }, ['index'], 'non-negative safe integer'],
  [{ ...element, index: 1.5 }, ['index'], 'non-negative safe integer'],
  [{ ...element, index: '0' }, ['index'], 'non-negative safe integer'],
  [{ ...element, index: 2 ** 53 }, ['index'], 'non-negative safe integer'],
  [{ ...element, arrayProperty: 5, index: -1 }, ['arrayProperty'], 'text'],
  [{ kind: 'root', parentId: 'md_a' }, ['parentId'], 'no such field'],
  [{ kind: 'child' }, ['kind'], 'root, direct or arrayElement'],
])('%j is refused at its first faulty field', (json, path, expected) => {
  expect(restore(json)).toMatchObject({ kind: 'failure', error: { path, problem: { expected } } })
})

test.each([
  ['at the root', { c: 'b', b: 'a', a: undefined }, ['b', 'a'], { kind: 'root' }],
  ['at a missing parent', { c: 'b', b: 'gone' }, ['b'], { kind: 'missingParent', parentId: 'gone' }],
  ['at the resource itself', { c: 'c' }, [], { kind: 'cycle', parentId: 'c' }],
  ['at a circle above the resource', { c: 'b', b: 'a', a: 'b' }, ['b', 'a'], { kind: 'cycle', parentId: 'b' }],
])('the walk up from a resource ends %s', (_, parents, ancestors, end) => {
  const resources = new Map(
    Object.entries(parents).map(([name, parent]) => [
      id(name),
      { id: id(name), parent: parent === undefined ? ParentRef.root() : ParentRef.direct(id(parent)) },
    ]),
  )
  const start = { id: id('c'), parent: ParentRef.direct(id(parents.c)) }
  const walked = ancestorsOf(resources, start)
  expect(walked.ancestors.map((resource) => resource.id)).toEqual(ancestors)
  expect(walked.end).toEqual(end)
  expect(selfAndAncestors(resources, start)).toEqual([start, ...walked.ancestors])
})
