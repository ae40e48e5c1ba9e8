import { z } from 'zod'
import { type ChangeSetItem, STACK_OPERATIONS, type StackChangeSet } from '#core/contract/deploy-channels.ts'
import { resourceTypesIn } from '#core/deploy/template/template-yaml.ts'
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
  client: Pick<DeployRestClient, 'changeSet'>,
  stackName: string,
  template: string,
): Promise<BackendReply<StackChangeSet>> {
  const compared = await replyOf('deploy', async () => {
    const answer = ANSWER.safeParse(await client.changeSet({ stackName, template }))
    if (!answer.success) throw backendFailure('ANSWER_UNREADABLE')
    return { isNewStack: false, items: answer.data.items }
  })
  if (compared.success || compared.error.code !== 'NOT_FOUND') return compared
  const items = Array.from(
    resourceTypesIn(template),
    ([resourceName, resourceType]): ChangeSetItem => ({ operation: 'create', resourceName, resourceType }),
  )
  return { success: true, data: { isNewStack: true, items } }
}
