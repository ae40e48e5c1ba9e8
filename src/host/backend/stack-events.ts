import type { StackEventListing } from '#core/contract/backend.ts'
import type { DeployRestClient } from './deploy-rest-client.ts'
import { readPages } from './read-pages.ts'

/** More events than this many pages hold say nothing more to a reader. */
export const EVENT_PAGE_CAP = 10

/** Events of a stack from its first pages; one page is read whatever the cap. Throws what the request threw. */
export async function collectStackEvents(
  client: Pick<DeployRestClient, 'describeEvents'>,
  stackName: string,
  pageCap: number,
): Promise<StackEventListing> {
  const { items, truncated } = await readPages((pageToken) => client.describeEvents({ stackName, pageToken }), pageCap)
  const events = items.map(({ type = '', resourceName = '', message = '' }) => ({ type, resourceName, message }))
  return { events, truncated }
}
