import type { StackEvent, StackEventListing } from '#core/contract/backend.ts'
import type { DeployRestClient } from './deploy-rest-client.ts'

/** Events of a stack from its first pages; one page is read whatever the cap. Throws what the request threw. */
export async function collectStackEvents(
  client: Pick<DeployRestClient, 'describeEvents'>,
  stackName: string,
  pageCap: number,
): Promise<StackEventListing> {
  const events: StackEvent[] = []
  let pageToken: string | undefined
  let pages = 0
  do {
    const answer = await client.describeEvents({ stackName, pageToken })
    for (const { type = '', resourceName = '', message = '' } of answer.items ?? []) {
      events.push({ type, resourceName, message })
    }
    pageToken = answer.nextPageToken
    pages += 1
  } while (pageToken !== undefined && pages < pageCap)
  return { events, truncated: pageToken !== undefined }
}
