import type { DeployTarget, StackEventListing, StackUpsertOutcome } from '#core/contract/backend.ts'
import type { StackChangeSet } from '#core/contract/deploy-channels.ts'
import { type BackendFailure, backendFailure } from '#host/backend/backend-failure.ts'
import { type BackendReply, replyOf } from '#host/backend/backend-reply.ts'
import { type ClientCredentials, readClientCredentials } from '#host/backend/client-credentials.ts'
import { createContextManager, type DeployContext, type DeployContextManager } from '#host/backend/deploy-context.ts'
import type { DeployRestClient } from '#host/backend/deploy-rest-client.ts'
import { readStackStatus } from '#host/backend/stack-access.ts'
import { collectStackEvents, EVENT_PAGE_CAP } from '#host/backend/stack-events.ts'
import { upsertStack } from '#host/backend/stack-upsert.ts'
import { previewChangeSet } from './change-set.ts'
import { readStackHolders, type StackHolders, withHolders } from './declaring-stacks.ts'
import type { SignedInAccount } from './window-account.ts'

type StackTemplate = { readonly stackName: string; readonly yaml: string }

const deniedAgain = ({ details }: BackendFailure): BackendFailure => ({
  ...backendFailure('PERMISSION_DENIED'),
  ...(details && { details }),
})

type Ask<Data> = (client: DeployRestClient) => Promise<BackendReply<Data>>

/** Right to deploy to one region of a project. An expired token is replaced as long as the account is signed in. */
export class DeploySession {
  readonly #account: SignedInAccount
  readonly target: DeployTarget
  readonly #contexts: DeployContextManager
  readonly #ending = new AbortController()
  readonly #sending = new Set<Promise<unknown>>()
  #context: DeployContext
  #renewal: Promise<BackendReply<DeployContext>> | undefined
  #comparisons = 0
  #holders: Promise<BackendReply<StackHolders>> | undefined

  constructor(account: SignedInAccount, target: DeployTarget, projectToken: string) {
    this.#account = account
    this.target = target
    this.#contexts = createContextManager(account.constant)
    this.#context = this.#contexts.create(projectToken, target.region, target.projectName)
  }

  readStatus = (stackName: string): Promise<BackendReply<string>> =>
    this.#read((client) => readStackStatus(client, stackName))

  readClientCredentials = (): Promise<BackendReply<ClientCredentials | undefined>> =>
    this.#read((client) => replyOf('deploy', () => readClientCredentials(client)))

  listEvents = (stackName: string): Promise<BackendReply<StackEventListing>> =>
    this.#read((client) => replyOf('deploy', () => collectStackEvents(client, stackName, EVENT_PAGE_CAP)))

  /** Comparisons that run side by side read the other stacks once. */
  async compare({ stackName, yaml }: StackTemplate): Promise<BackendReply<StackChangeSet>> {
    this.#comparisons += 1
    try {
      const compared = await this.#read((client) => previewChangeSet(client, stackName, yaml))
      if (!compared.success || compared.data.items.every(({ operation }) => operation !== 'create')) return compared
      this.#holders ??= this.#read((client) => replyOf('deploy', () => readStackHolders(client)))
      const holders = await this.#holders
      if (!holders.success) {
        this.#holders = undefined
        return holders
      }
      return { success: true, data: withHolders(compared.data, holders.data, stackName) }
    } finally {
      this.#comparisons -= 1
      if (this.#comparisons === 0) this.#holders = undefined
    }
  }

  async send({ stackName, yaml }: StackTemplate): Promise<BackendReply<StackUpsertOutcome>> {
    const sent = this.#ask((client) => upsertStack(client, stackName, yaml))
    this.#sending.add(sent)
    return sent.finally(() => this.#sending.delete(sent))
  }

  /** Ends all requests but those that send a template: these are waited for, since they may need the token again. */
  async release(): Promise<void> {
    this.#ending.abort()
    await Promise.allSettled(this.#sending)
    await this.#contexts.release(this.#context)
  }

  #read<Data>(ask: Ask<Data>): Promise<BackendReply<Data>> {
    return this.#ask(ask, this.#ending.signal)
  }

  async #ask<Data>(ask: Ask<Data>, signal?: AbortSignal): Promise<BackendReply<Data>> {
    const context = this.#context
    const reply = await ask(this.#contexts.createDeployClient(context, signal))
    if (reply.success || reply.error.code !== 'PROJECT_TOKEN_EXPIRED' || signal?.aborted) return reply
    const renewed = await this.#renewed(context)
    if (!renewed.success) return renewed
    const repeated = await ask(this.#contexts.createDeployClient(renewed.data, signal))
    const isRefused =
      !repeated.success && repeated.error.code === 'PROJECT_TOKEN_EXPIRED' && !this.#ending.signal.aborted
    // A fresh token has not expired, and signing in again would bring another one like it.
    return isRefused ? { success: false, error: deniedAgain(repeated.error) } : repeated
  }

  async #renewed(expired: DeployContext): Promise<BackendReply<DeployContext>> {
    if (this.#context !== expired) return { success: true, data: this.#context }
    this.#renewal ??= this.#renew(expired).finally(() => {
      this.#renewal = undefined
    })
    return this.#renewal
  }

  async #renew(expired: DeployContext): Promise<BackendReply<DeployContext>> {
    const { projectName, region } = this.target
    const token = await replyOf('account', () => this.#account.session.getProjectToken(projectName))
    if (!token.success) return token
    this.#context = this.#contexts.create(token.data, region, projectName)
    await this.#contexts.release(expired)
    return { success: true, data: this.#context }
  }
}
