import type { CliFailure } from '#cli/frame/cli-result.ts'
import { backendCommandFailure } from '#cli/frame/connection/backend-command-failure.ts'
import { Result } from '#core/values/result.ts'
import { classifyBackendFailure } from '#host/backend/backend-failure.ts'
import type { DeployRestClient } from '#host/backend/deploy-rest-client.ts'
import { readPages } from '#host/backend/read-pages.ts'

export type ListedStack = {
  readonly name: string
  /** Empty when the backend gives none. */
  readonly status: string
  readonly template?: string
}

export type StackListing = {
  readonly stacks: readonly ListedStack[]
  /** The backend has more pages of stacks than are read. */
  readonly truncated: boolean
}

export const STACK_PAGE_CAP = 50

/** The stacks of a project and region in the backend's order. */
export async function describeAllStacks(
  client: Pick<DeployRestClient, 'describeStacks'>,
): Promise<Result<StackListing, CliFailure>> {
  try {
    const { items, truncated } = await readPages((pageToken) => client.describeStacks({ pageToken }), STACK_PAGE_CAP)
    const stacks = items.flatMap(({ name, status = '', template }) =>
      name === undefined ? [] : [{ name, status, template }],
    )
    return Result.success({ stacks, truncated })
  } catch (error) {
    const failure = classifyBackendFailure(error, 'deploy')
    return Result.failure(backendCommandFailure(failure, { kind: 'listingStacks' }))
  }
}
