import type { StackUpsertOutcome } from '#core/contract/backend.ts'
import type { BackendReply } from './backend-reply.ts'
import type { DeployRestClient } from './deploy-rest-client.ts'
import { createStackFromTemplate, type StackStepObserver, updateStackTemplate } from './stack-access.ts'

/**
 * Sends a template as a stack without asking first whether the stack exists. Another party may create the stack between
 * the failed update and the creation, so a conflict leads to one more update, and its answer is final.
 */
export async function upsertStack(
  client: Pick<DeployRestClient, 'updateStack' | 'createStack'>,
  stackName: string,
  template: string,
  observe: StackStepObserver = () => {},
): Promise<BackendReply<StackUpsertOutcome>> {
  const update = await updateStackTemplate(client, stackName, template, observe)
  if (update.success) return done('updated', stackName)
  if (update.error.code !== 'NOT_FOUND') return update
  const creation = await createStackFromTemplate(client, stackName, template, observe)
  if (creation.success) return done('created', stackName)
  if (creation.error.code !== 'CONFLICT') return creation
  const secondUpdate = await updateStackTemplate(client, stackName, template, observe)
  return secondUpdate.success ? done('updated', stackName) : secondUpdate
}

function done(action: StackUpsertOutcome['action'], stackName: string): BackendReply<StackUpsertOutcome> {
  return { success: true, data: { action, stackName } }
}
