import { z } from 'zod'
import { type ChangeSetItem, STACK_OPERATIONS, type StackChangeSet } from '#core/contract/deploy-channels.ts'
import { classifyStackStatus } from '#core/deploy/sending/stack-status.ts'
import { changedRowsOf } from '#core/deploy/template/changed-rows.ts'
import { resourceTextsIn, resourceTypesIn } from '#core/deploy/template/template-yaml.ts'
import { backendFailure } from '#host/backend/backend-failure.ts'
import { type BackendReply, replyOf } from '#host/backend/backend-reply.ts'
import type { DeployRestClient } from '#host/backend/deploy-rest-client.ts'

/**
 * No document of the backend gives this answer. Whatever else it may be is a failed comparison, never "no changes":
 * nobody would hear of a deletion.
 */
const ANSWER = z.object({
  items: z.array(
    z.object({
      resourceName: z.string().min(1),
      resourceType: z.string().min(1),
      operation: z.enum(STACK_OPERATIONS),
    }),
  ),
  nextPageToken: z.null().optional(),
})

/** What a template would change in a stack. One that does not exist yet gets all that the template has. */
export async function previewChangeSet(
  client: Pick<DeployRestClient, 'changeSet' | 'getStack'>,
  stackName: string,
  template: string,
): Promise<BackendReply<StackChangeSet>> {
  const compared = await replyOf('deploy', async () => {
    const answer = ANSWER.safeParse(await client.changeSet({ stackName, template }))
    if (!answer.success) throw backendFailure('ANSWER_UNREADABLE')
    return { isNewStack: false, items: answer.data.items }
  })
  if (compared.success) {
    const items = await withChangedRows(client, { stackName, template, items: compared.data.items })
    return { success: true, data: { ...compared.data, items } }
  }
  if (compared.error.code !== 'NOT_FOUND') return compared
  const items = Array.from(
    resourceTypesIn(template),
    ([resourceName, resourceType]): ChangeSetItem => ({ operation: 'create', resourceName, resourceType }),
  )
  return { success: true, data: { isNewStack: true, items } }
}

type ComparedTemplate = {
  readonly stackName: string
  readonly template: string
  readonly items: readonly ChangeSetItem[]
}

/** The backend says of master data only that it changes: which rows, tells the template that the stack has now. */
async function withChangedRows(
  client: Pick<DeployRestClient, 'getStack'>,
  { stackName, template, items }: ComparedTemplate,
): Promise<readonly ChangeSetItem[]> {
  if (items.every(({ operation }) => operation !== 'update')) return items
  const held = await replyOf('deploy', async () => (await client.getStack({ stackName })).item)
  // After a failure the stack lists a template that it doesn't have. Without this answer the comparison still counts.
  if (!held.success || classifyStackStatus(held.data?.status ?? '') !== 'succeeded') return items
  const heldTexts = resourceTextsIn(held.data?.template ?? '')
  const nextTexts = resourceTextsIn(template)
  return items.map((item) => {
    const heldText = heldTexts.get(item.resourceName)
    const nextText = nextTexts.get(item.resourceName)
    const isKnown = item.operation === 'update' && heldText !== undefined && nextText !== undefined
    return isKnown ? { ...item, rows: changedRowsOf(heldText, nextText) } : item
  })
}
