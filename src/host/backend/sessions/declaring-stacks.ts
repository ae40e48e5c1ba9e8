import type { ChangeSetItem, StackChangeSet } from '#core/contract/deploy-channels.ts'
import { DELETED_STACK_STATUS } from '#core/deploy/sending/stack-status.ts'
import { resourceIdentityOfName } from '#core/deploy/template/resource-identities.ts'
import { resourceTypesIn } from '#core/deploy/template/template-yaml.ts'
import { classifyBackendFailure } from '#host/backend/backend-failure.ts'
import type { DeployRestClient } from '#host/backend/deploy-rest-client.ts'
import { readAllPages } from '#host/backend/read-pages.ts'
import { stackPages } from '#host/backend/stack-access.ts'
import { parseTemplateResources, type TemplateResource } from './template-resources.ts'

type StackReader = Pick<DeployRestClient, 'describeStacks' | 'getStack' | 'describeResources'>

/** What one stack has. */
type Declaration = {
  readonly stackName: string
  has(resource: WantedResource): boolean
}

type WantedResource = Pick<ChangeSetItem, 'resourceName' | 'resourceType'>

/** Finds the stack that has what another one is to create. */
export type StackHolders = {
  holderOf(resource: WantedResource, besides: string): string | undefined
}

/** Says of what a stack would get anew which other one has it: its creation fails as long as that one does. */
export const withHolders = (
  { items, isNewStack }: StackChangeSet,
  holders: StackHolders,
  stackName: string,
): StackChangeSet => ({
  isNewStack,
  items: items.map((item) => {
    const heldBy = item.operation === 'create' ? holders.holderOf(item, stackName) : undefined
    return heldBy === undefined ? item : { ...item, heldBy }
  }),
})

/** The listed template of such a stack may be the one that was refused. */
const ROLLED_BACK = /^ROLLBACK_/

/** Reads all stacks of the project and region; throws what a request threw. */
export async function readStackHolders(client: StackReader): Promise<StackHolders> {
  const stacks = await readAllPages(stackPages(client))
  const declarations: Declaration[] = []
  for (const { name: stackName, status, template } of stacks) {
    if (stackName === undefined || status === DELETED_STACK_STATUS) continue
    const text = template ?? (await readTemplate(client, stackName))
    const held =
      status !== undefined && ROLLED_BACK.test(status) ? await readResourceNames(client, stackName) : undefined
    declarations.push(declarationOf(stackName, text, held))
  }
  return {
    holderOf: (resource, besides) =>
      declarations.find((each) => each.stackName !== besides && each.has(resource))?.stackName,
  }
}

/** `held` has what the stack got in truth, by the names of its templates, where that is not the listed template. */
function declarationOf(
  stackName: string,
  template: string,
  held: ReadonlyMap<string, string | undefined> | undefined,
): Declaration {
  const types = held ?? resourceTypesIn(template)
  let parsed: readonly TemplateResource[] | undefined
  return {
    stackName,
    has(resource) {
      const { resourceName, resourceType } = resource
      if (types.get(resourceName) === resourceType) return true
      // A template of another tool has names of its own. Large ones take seconds to read, so that few are.
      const identity = resourceIdentityOfName(resourceName)
      const name = identity?.names.at(-1)
      if (identity === undefined || name === undefined) return false
      if (!template.includes(resourceType) || !template.includes(name)) return false
      parsed ??= Array.from(parseTemplateResources(template) ?? []).flatMap(([key, each]) =>
        held === undefined || held.has(key) ? [each] : [],
      )
      const namespaceName = identity.names.length > 1 ? identity.names[0] : undefined
      return parsed.some(
        (each) => each.type === resourceType && each.name === name && each.namespaceName === namespaceName,
      )
    },
  }
}

async function readTemplate(client: StackReader, stackName: string): Promise<string> {
  return unlessDeleted(async () => (await client.getStack({ stackName })).item?.template ?? '', '')
}

const readResourceNames = (client: StackReader, stackName: string) =>
  unlessDeleted(async () => {
    const resources = await readAllPages((pageToken) => client.describeResources({ stackName, pageToken }))
    return new Map(resources.flatMap(({ name, type }) => (name === undefined ? [] : [[name, type] as const])))
  }, new Map<string, string | undefined>())

/** Somebody may delete a stack after it was listed. */
async function unlessDeleted<Value>(read: () => Promise<Value>, otherwise: Value): Promise<Value> {
  try {
    return await read()
  } catch (error) {
    if (classifyBackendFailure(error, 'deploy').code === 'NOT_FOUND') return otherwise
    throw error
  }
}
