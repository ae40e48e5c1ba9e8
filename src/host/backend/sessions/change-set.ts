import { z } from 'zod'
import { type ChangeSetItem, STACK_OPERATIONS, type StackChangeSet } from '#core/contract/deploy-channels.ts'
import { classifyStackStatus, DELETED_STACK_STATUS } from '#core/deploy/sending/stack-status.ts'
import { changedRowsOf } from '#core/deploy/template/changed-rows.ts'
import { isMasterData, namespaceKeyOf } from '#core/deploy/template/resource-identities.ts'
import { resourceTextsIn, resourceTypesIn } from '#core/deploy/template/template-yaml.ts'
import { DeployStackName } from '#core/model/package-sources/stack-name.ts'
import { backendFailure } from '#host/backend/backend-failure.ts'
import { type BackendReply, replyOf } from '#host/backend/backend-reply.ts'
import type { DeployRestClient } from '#host/backend/deploy-rest-client.ts'
import { readStackStatus } from '#host/backend/stack-access.ts'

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
  client: Pick<DeployRestClient, 'changeSet' | 'getStack' | 'getStackStatus'>,
  stackName: string,
  template: string,
): Promise<BackendReply<StackChangeSet>> {
  if (DeployStackName.errorOf(stackName) !== undefined) return { success: true, data: newStackOf(template) }
  const compared = await replyOf('deploy', async () => {
    const answer = ANSWER.safeParse(await client.changeSet({ stackName, template }))
    if (!answer.success) throw backendFailure('ANSWER_UNREADABLE')
    return { isNewStack: false, items: answer.data.items }
  })
  if (compared.success) {
    const items = await withHeldTemplate(client, { stackName, template, items: compared.data.items })
    return { success: true, data: { ...compared.data, items } }
  }
  if (compared.error.code !== 'NOT_FOUND') return compared
  // Not the stack, but the comparison may be missing. Nobody would hear what goes from a stack that passes for a new one.
  const status = await readStackStatus(client, stackName)
  if (!status.success && status.error.code !== 'NOT_FOUND') return status
  const isThere = status.success && status.data !== '' && status.data !== DELETED_STACK_STATUS
  if (isThere) return { success: false, error: backendFailure('ANSWER_UNREADABLE') }
  return { success: true, data: newStackOf(template) }
}

const newStackOf = (template: string): StackChangeSet => ({
  isNewStack: true,
  items: Array.from(resourceTypesIn(template), ([resourceName, resourceType]) => ({
    operation: 'create',
    resourceName,
    resourceType,
  })),
})

type ComparedTemplate = {
  readonly stackName: string
  readonly template: string
  readonly items: readonly ChangeSetItem[]
}

/**
 * The template that the stack has now tells what the backend does not: which rows of master data change. And no resource
 * goes unseen that stands in it and not in the next one, whatever the backend has answered.
 */
async function withHeldTemplate(
  client: Pick<DeployRestClient, 'getStack'>,
  { stackName, template, items }: ComparedTemplate,
): Promise<readonly ChangeSetItem[]> {
  const held = await replyOf('deploy', async () => (await client.getStack({ stackName })).item)
  // After a failure the stack lists a template that it doesn't have. Without this answer the comparison still counts.
  if (!held.success || classifyStackStatus(held.data?.status ?? '') !== 'succeeded') return items
  const heldTemplate = held.data?.template ?? ''
  const heldTexts = resourceTextsIn(heldTemplate)
  const nextTexts = resourceTextsIn(template)
  const deleted = new Set(items.flatMap(({ operation, resourceName }) => (operation === 'delete' ? resourceName : [])))
  const unseen = Array.from(resourceTypesIn(heldTemplate)).flatMap(([resourceName, resourceType]): ChangeSetItem[] =>
    nextTexts.has(resourceName) || deleted.has(resourceName)
      ? []
      : [{ operation: 'delete', resourceName, resourceType }],
  )
  const all = [...items, ...unseen]
  const keptNamespaces = new Set(Array.from(nextTexts.keys(), namespaceKeyOf))
  return all.map((item) => {
    const heldText = heldTexts.get(item.resourceName)
    // Rows that go with their namespace are not told one by one.
    const isEmptied =
      item.operation === 'delete' && isMasterData(item) && keptNamespaces.has(namespaceKeyOf(item.resourceName))
    const nextText = isEmptied ? '' : nextTexts.get(item.resourceName)
    const isKnown = item.operation !== 'create' && heldText !== undefined && nextText !== undefined
    return isKnown ? { ...item, rows: changedRowsOf(heldText, nextText) } : item
  })
}
