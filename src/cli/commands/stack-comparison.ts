import { type CliDiagnostic, CliFailure } from '#cli/frame/cli-result.ts'
import type { StackChangeSet } from '#core/contract/deploy-channels.ts'
import { addsAll, earlierStackOf } from '#core/deploy/sending/earlier-stack.ts'
import { PLACE_SEPARATOR } from '#core/messages/name-list.ts'
import { DeployStackName } from '#core/model/package-sources/stack-name.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { replyOf } from '#host/backend/backend-reply.ts'
import type { DeployRestClient } from '#host/backend/deploy-rest-client.ts'
import { previewChangeSet } from '#host/backend/sessions/change-set.ts'
import { readStackHolders, withHolders } from '#host/backend/sessions/declaring-stacks.ts'

/** A package that is sent to the stack of its name. */
export type SentByName = {
  readonly pkg: Package
  readonly project: Project
  readonly stackName: string
  readonly yaml: string
  readonly resourceCount: number
}

type StackComparison = {
  /** Why the package goes to another stack. */
  readonly refusal?: CliFailure
  readonly losses: readonly CliDiagnostic[]
}

/** What must be known before a package is sent. Without an answer nothing is refused, and nothing is known. */
export async function compareWithStack(client: DeployRestClient, sent: SentByName): Promise<StackComparison> {
  const compared = await previewChangeSet(client, sent.stackName, sent.yaml)
  if (!compared.success) return { losses: [] }
  const refusal = await earlierStackRefusal(client, sent, compared.data)
  return { ...(refusal && { refusal }), losses: lossesOf(sent.stackName, compared.data) }
}

const MAX_NAMED = 20

/** What gets another name is another thing: whoever renames a namespace or a row must hear what happens to the old one. */
function lossesOf(stackName: string, { items }: StackChangeSet): readonly CliDiagnostic[] {
  const deleted = items.flatMap(({ operation, resourceName, rows = [] }) => {
    const deletedRows = rows.filter((row) => row.operation === 'delete')
    if (operation === 'delete' && deletedRows.length === 0) return resourceName
    return deletedRows.map(({ path }) => [resourceName, ...path].join(PLACE_SEPARATOR))
  })
  if (deleted.length === 0) return []
  const more = deleted.length - MAX_NAMED
  const message =
    `KVX deletes from the stack ${stackName} what the package no longer has, and players lose what they have of it: ` +
    `${deleted.slice(0, MAX_NAMED).join(', ')}${more > 0 ? ` and ${more.toLocaleString('en-US')} more` : ''}`
  return [{ severity: 'warning', message }]
}

/**
 * After a package got another name its resources still belong to the stack of the old one, and a new one fails. The
 * command does not go on there by itself, since nobody would see what it deletes.
 */
async function earlierStackRefusal(
  client: DeployRestClient,
  { pkg, project, stackName, resourceCount }: SentByName,
  compared: StackChangeSet,
): Promise<CliFailure | undefined> {
  if (!addsAll(compared.items, resourceCount)) return undefined
  const holders = await replyOf('deploy', () => readStackHolders(client))
  if (!holders.success) return undefined
  const earlier = earlierStackOf(withHolders(compared, holders.data, stackName).items, resourceCount)
  if (earlier === undefined) return undefined
  const owner = project.packages
    .toArray()
    .find((other) => other !== pkg && DeployStackName.normalize(other.name) === earlier.stackName)
  const remedy =
    owner === undefined
      ? `Pass --stack ${earlier.stackName} to update that one, where players keep their data. Deleting it deletes the data`
      : `The package ${owner.id} is sent to ${earlier.stackName} by its name. If ${pkg.id} was sent there before, pass ` +
        `--stack ${earlier.stackName}, and send ${owner.id} to another stack. Else remove from one of the two packages ` +
        'what both have'
  const message = `The stack ${earlier.stackName} has what ${pkg.id} would make anew in ${stackName}, so that nothing was sent. ${remedy}`
  return CliFailure.usage('CLI_STACK_ELSEWHERE', message, { stackName: earlier.stackName })
}
