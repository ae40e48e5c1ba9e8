/*
 * Runs the stack helpers against fake clients that hold just the methods under test, so no backend
 * is needed. The upsert table scripts what the updates and creations answer, then compares the
 * reply and the order of the observed steps. The two paging tests hand out prepared pages and
 * check how they are joined, where reading stops, and that missing texts come back empty.
 */
import { expect, test, vi } from 'vitest'
import type { BackendFailureCode } from '#core/contract/backend.ts'
import { backendFailure } from './backend-failure.ts'
import { readStackOutputs } from './stack-access.ts'
import { collectStackEvents } from './stack-events.ts'
import { upsertStack } from './stack-upsert.ts'

type Step = BackendFailureCode | 'done'

test.each<[string, Step[], Step[], string, string]>([
  ['an existing stack is updated', ['done'], [], 'updated', 'update'],
  ['a new stack is created', ['NOT_FOUND'], ['done'], 'created', 'update create'],
  ['a stack created meanwhile is updated', ['NOT_FOUND', 'done'], ['CONFLICT'], 'updated', 'update create update'],
  ['the second update is final', ['NOT_FOUND', 'NOT_FOUND'], ['CONFLICT'], 'NOT_FOUND', 'update create update'],
  ['a refused update creates nothing', ['TIMEOUT'], [], 'TIMEOUT', 'update'],
  ['a refused creation updates nothing', ['NOT_FOUND'], ['PERMISSION_DENIED'], 'PERMISSION_DENIED', 'update create'],
])('%s', async (_, updates, creations, outcome, steps) => {
  // Takes one answer per call from the row's own list, and a list that has run dry means success.
  // For the stack created meanwhile, the first update throws NOT_FOUND, the creation throws
  // CONFLICT and the second update takes 'done', which gives 'updated'.
  const next = (answers: Step[]) => async () => {
    const answer = answers.shift() ?? 'done'
    if (answer !== 'done') throw backendFailure(answer)
    return {}
  }
  const seen: string[] = []
  const client = { updateStack: next(updates), createStack: next(creations) }
  const reply = await upsertStack(client, 'harbour', 'Resources: {}', (step) => seen.push(step))
  // The outcome column holds an action or an error code, so the reply decides which form is
  // expected. A reply of the wrong kind still fails, since no action is spelled like a code.
  expect(reply.success ? reply.data : reply.error.code).toEqual(
    reply.success ? { action: outcome, stackName: 'harbour' } : outcome,
  )
  expect(seen.join(' ')).toBe(steps)
})

test.each([
  ['no page', 0, 1, true],
  ['one page', 1, 1, true],
  ['all pages', 2, 2, false],
])('with a cap of %s, events are read up to it and at least once', async (_, cap, pages, truncated) => {
  const describeEvents = vi
    .fn()
    .mockResolvedValueOnce({ items: [{ type: 'CREATE_FAILED' }], nextPageToken: 't2' })
    .mockResolvedValueOnce({})
  expect(await collectStackEvents({ describeEvents }, 'harbour', cap)).toEqual({
    events: [{ type: 'CREATE_FAILED', resourceName: '', message: '' }],
    truncated,
  })
  // With a cap of 0 or 1 the token t2 is received but never sent.
  expect(describeEvents.mock.calls.map(([request]) => request.pageToken)).toEqual([undefined, 't2'].slice(0, pages))
})

test('outputs are read from every page', async () => {
  const describeOutputs = vi
    .fn()
    .mockResolvedValueOnce({ items: [{ name: 'A', value: '1' }], nextPageToken: 't2' })
    .mockResolvedValueOnce({ items: [{ name: 'B' }] })
  expect(await readStackOutputs({ describeOutputs }, 'harbour')).toEqual([
    { name: 'A', value: '1' },
    { name: 'B', value: '' },
  ])
})
