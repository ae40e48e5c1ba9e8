import { type BackendReply, replyOf } from './backend-reply.ts'
import type { DeployRestClient } from './deploy-rest-client.ts'
import { readAllPages } from './read-pages.ts'
import type { DescribeStacksResult, StackOutput } from './service-results.ts'
import { isTransportFailure } from './transport-failure.ts'

/** Told which step of sending a template begins. */
export type StackStepObserver = (step: 'update' | 'create') => void

/** A page holds the templates of its stacks. Where these are too much for one answer, each stack gets a page. */
export function stackPages(
  client: Pick<DeployRestClient, 'describeStacks'>,
): (pageToken: string | undefined) => Promise<DescribeStacksResult> {
  let limit: number | undefined
  const readPage = async (pageToken: string | undefined): Promise<DescribeStacksResult> => {
    try {
      return await client.describeStacks({ pageToken, limit })
    } catch (error) {
      const isTooLarge = isTransportFailure(error) && error.kind === 'unreadable' && error.fault === 'tooLarge'
      if (!isTooLarge || limit !== undefined) throw error
      limit = 1
      return readPage(pageToken)
    }
  }
  return readPage
}

/** Status text of a stack; empty when the backend gives none. */
export function readStackStatus(
  client: Pick<DeployRestClient, 'getStackStatus'>,
  stackName: string,
): Promise<BackendReply<string>> {
  return replyOf('deploy', async () => (await client.getStackStatus({ stackName })).status ?? '')
}

/** All outputs of a stack, in the backend's order; throws what the request threw. */
export async function readStackOutputs(
  client: Pick<DeployRestClient, 'describeOutputs'>,
  stackName: string,
): Promise<readonly Required<StackOutput>[]> {
  const outputs = await readAllPages((pageToken) => client.describeOutputs({ stackName, pageToken }))
  return outputs.map(({ name = '', value = '' }) => ({ name, value }))
}

export function updateStackTemplate(
  client: Pick<DeployRestClient, 'updateStack'>,
  stackName: string,
  template: string,
  observe: StackStepObserver,
): Promise<BackendReply<unknown>> {
  observe('update')
  return replyOf('deploy', () => client.updateStack({ stackName, template }))
}

export function createStackFromTemplate(
  client: Pick<DeployRestClient, 'createStack'>,
  stackName: string,
  template: string,
  observe: StackStepObserver,
): Promise<BackendReply<unknown>> {
  observe('create')
  return replyOf('deploy', () => client.createStack({ name: stackName, template }))
}
