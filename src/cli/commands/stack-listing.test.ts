/*
 * Lists stacks through a fake client and checks that templates appear only on request and that an
 * item without a name is dropped.
 */
import { expect, test } from 'vitest'
import { describeAllStacks } from './stack-listing.ts'

test.each([
  [true, { name: 'harbour', status: '', template: 'Resources: {}' }],
  [false, { name: 'harbour', status: '' }],
])('a listing holds the templates of its stacks only when it is to keep them: %s', async (keepsTemplates, stack) => {
  const client = {
    describeStacks: async () => ({ items: [{ name: 'harbour', template: 'Resources: {}' }, { template: 'nameless' }] }),
  }
  const listing = await describeAllStacks(client, { keepsTemplates })
  // Strict equality also fails on a `template` key that is present but undefined.
  expect(listing).toStrictEqual({ kind: 'success', value: { stacks: [stack], truncated: false } })
})
