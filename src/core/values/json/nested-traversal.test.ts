import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { MAX_NESTING_DEPTH, NestedTreeTraversal } from './nested-traversal.ts'

test('only a container inside itself is a circle', () => {
  const shared = {}
  const inner = Result.unwrap(new NestedTreeTraversal().enter({}))
  const visitShared = () =>
    inner.visit(
      shared,
      (refusal) => refusal.kind,
      (below) => below.enter(shared),
    )
  const circle = Result.failure({ kind: 'circularReference' })
  expect(visitShared()).toEqual(circle)
  expect(visitShared()).toEqual(circle)
  expect(inner.enter(shared).kind).toBe('success')
  expect(visitShared()).toEqual(Result.failure('circularReference'))
})

test('a path holds as many containers as the depth limit allows, measured subtrees included', () => {
  let traversal = new NestedTreeTraversal()
  for (let depth = 1; depth < MAX_NESTING_DEPTH; depth += 1) traversal = Result.unwrap(traversal.enter({}))
  const tooDeep = Result.failure({ kind: 'depthLimitExceeded' })
  expect(traversal.enter({}, 2)).toEqual(tooDeep)
  expect(Result.unwrap(traversal.enter({}, 1)).enter({})).toEqual(tooDeep)
})
