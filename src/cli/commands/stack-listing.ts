import type { CliFailure } from '#cli/frame/cli-result.ts'
import { backendCommandFailure } from '#cli/frame/connection/backend-command-failure.ts'
import { Result } from '#core/values/result.ts'
import { classifyBackendFailure } from '#host/backend/backend-failure.ts'
import type { DeployRestClient } from '#host/backend/deploy-rest-client.ts'
import { readPages } from '#host/backend/read-pages.ts'
import type { Page } from '#host/backend/service-results.ts'
import { stackPages } from '#host/backend/stack-access.ts'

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

type ListingOptions = {
  /** Templates are large: a listing that needs none lets them go page by page. */
  readonly keepsTemplates: boolean
}

/** The stacks of a project and region in the backend's order. */
export async function describeAllStacks(
  client: Pick<DeployRestClient, 'describeStacks'>,
  { keepsTemplates }: ListingOptions = { keepsTemplates: true },
): Promise<Result<StackListing, CliFailure>> {
  const readStacks = stackPages(client)
  const readPage = async (pageToken: string | undefined): Promise<Page<ListedStack>> => {
    const { items = [], nextPageToken } = await readStacks(pageToken)
    const stacks = items.flatMap(({ name, status = '', template }) =>
      name === undefined ? [] : [{ name, status, ...(keepsTemplates && { template }) }],
    )
    return { items: stacks, nextPageToken }
  }
  try {
    const { items, truncated } = await readPages(readPage, STACK_PAGE_CAP)
    return Result.success({ stacks: items, truncated })
  } catch (error) {
    const failure = classifyBackendFailure(error, 'deploy')
    return Result.failure(backendCommandFailure(failure, { kind: 'listingStacks' }))
  }
}
