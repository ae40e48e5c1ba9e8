import type { StackEvent } from '#core/contract/backend.ts'
import { DELETED_STACK_STATUS } from '#core/deploy/sending/stack-status.ts'
import { APP_NAME } from '#core/values/app-identity.ts'
import { classifyBackendFailure } from '#host/backend/backend-failure.ts'
import type { DeployRestClient } from '#host/backend/deploy-rest-client.ts'
import { parseTemplateResources, type TemplateResource } from '#host/backend/sessions/template-resources.ts'
import { describeAllStacks, type ListedStack, type StackListing } from './stack-listing.ts'

type StackReader = Pick<DeployRestClient, 'getStack'>

type FailedDeployment = {
  readonly stackName: string
  readonly template: string
  readonly failureEvents: readonly StackEvent[]
}

/** Lines about the resources of a failed deployment that exist already; none when that is not what failed. */
export async function explainFailedDeployment(
  client: StackReader & Pick<DeployRestClient, 'describeStacks'>,
  { stackName, template, failureEvents }: FailedDeployment,
): Promise<readonly string[]> {
  const declared = parseTemplateResources(template)
  const existing = new Set(
    failureEvents
      .filter(({ message }) => /already exist/i.test(message))
      .map(({ resourceName }) => declared?.get(resourceName))
      .filter((resource) => resource !== undefined),
  )
  if (existing.size === 0) return []
  const listing = await describeAllStacks(client)
  if (listing.kind === 'failure') return []
  return explainExistingResources([...existing], await findDeclaringStacks(client, listing.value, stackName))
}

/** What the templates of a project's other stacks say about their resources. */
type DeclaringStackSearch = {
  readonly stacks: readonly (Pick<ListedStack, 'name' | 'status'> & {
    readonly declared: readonly TemplateResource[]
  })[]
  /** One text for each stack whose template could not be used. */
  readonly unread: readonly string[]
  /** How many stacks were read, when that was not all of them. */
  readonly searchedOnly?: number
}

type DeclaredResources =
  | { readonly kind: 'declared'; readonly resources: readonly TemplateResource[] }
  /** When the backend did not answer, asking it about the next stack is no use. */
  | { readonly kind: 'gap'; readonly text: string; readonly stopsSearch: boolean }

const SEARCH_CAP = 20

export async function findDeclaringStacks(
  client: StackReader,
  { stacks, truncated }: StackListing,
  deployedStack: string,
): Promise<DeclaringStackSearch> {
  const candidates = stacks.filter(({ name, status }) => name !== deployedStack && status !== DELETED_STACK_STATUS)
  const read: DeclaringStackSearch['stacks'][number][] = []
  const unread: string[] = []
  let searched = 0
  for (const { name, status, template } of candidates.slice(0, SEARCH_CAP)) {
    const found = await readDeclaredResources(client, name, template)
    if (found.kind === 'gap') unread.push(found.text)
    else read.push({ name, status, declared: found.resources })
    if (found.kind === 'gap' && found.stopsSearch) break
    searched += 1
  }
  const isPartial = truncated || searched < candidates.length
  return { stacks: read, unread, ...(isPartial && { searchedOnly: read.length }) }
}

/** The listing may carry templates; the stack itself is asked only when its entry gives nothing. */
async function readDeclaredResources(
  client: StackReader,
  stackName: string,
  listedTemplate = '',
): Promise<DeclaredResources> {
  const listed = parseTemplateResources(listedTemplate)
  if (listed !== undefined && listed.size > 0) return { kind: 'declared', resources: [...listed.values()] }
  let template: string
  try {
    template = (await client.getStack({ stackName })).item?.template ?? ''
  } catch (error) {
    const { code } = classifyBackendFailure(error, 'deploy')
    if (code === 'NOT_FOUND') return { kind: 'declared', resources: [] }
    return { kind: 'gap', text: `the template of ${stackName} could not be read (KVX_${code})`, stopsSearch: true }
  }
  const resources = parseTemplateResources(template)
  return resources === undefined
    ? { kind: 'gap', text: `the template of ${stackName} does not parse as YAML`, stopsSearch: false }
    : { kind: 'declared', resources: [...resources.values()] }
}

/** One line for each resource, saying which stack holds it or why that is not known. */
export function explainExistingResources(
  resources: readonly TemplateResource[],
  { stacks, unread, searchedOnly }: DeclaringStackSearch,
): readonly string[] {
  const gaps =
    searchedOnly === undefined ? unread : [...unread, `${APP_NAME} searched only ${searchedOnly} of the stacks`]
  return resources.map(({ name, type }) => {
    const holders = stacks
      .filter(({ declared }) => declared.some((each) => each.type === type && each.name === name))
      .map((stack) => `${stack.name} (${stack.status})`)
    const subject = `  ${name} (${type})`
    if (holders.length > 0) return `${subject} is declared by ${holders.join(', ')}`
    if (gaps.length === 0) {
      return (
        `${subject} is in the KVX project already, but no template of the stacks declares it: another tool created ` +
        'it, or the stack that did no longer declares it.'
      )
    }
    return (
      `${subject} is in the KVX project already, and no template ${APP_NAME} read declares it, but ` +
      `${gaps.join(', and ')}.`
    )
  })
}
