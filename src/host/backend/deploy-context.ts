import { backendFailure } from './backend-failure.ts'
import { DeployRestClient } from './deploy-rest-client.ts'
import { AUTHORIZATION_SCHEME } from './redaction.ts'
import type { KvxConstant } from './service-client.ts'

/** Right to deploy to one region of a project, until it is released. The token stays with its manager. */
export type DeployContext = {
  readonly projectName: string
  readonly region: string
}

export type DeployContextManager = {
  create(projectToken: string, region: string, projectName: string): DeployContext
  /** The signal ends the client's requests in place of that of the manager. */
  createDeployClient(context: DeployContext, signal?: AbortSignal): DeployRestClient
  /** Forgets the token; later requests of the context's clients fail as with an expired one. */
  release(context: DeployContext): Promise<void>
}

/** Long enough for a large template on a slow line. */
const TIMEOUT_MS = 60_000
/** A page of stacks holds their templates. */
const MAX_ANSWER_BYTES = 32 * 1024 * 1024

/** The signal ends the requests that are under way. */
export function createContextManager(constant: KvxConstant, signal?: AbortSignal): DeployContextManager {
  const tokens = new WeakMap<DeployContext, string>()
  return {
    create(projectToken, region, projectName) {
      const context = { projectName, region }
      tokens.set(context, projectToken)
      return context
    },

    createDeployClient: (context, ownSignal = signal) =>
      new DeployRestClient({
        constant,
        region: context.region,
        transport: { acceptGzipResponse: true, compressRequest: true },
        limits: { timeoutMs: TIMEOUT_MS, signal: ownSignal },
        maxAnswerBytes: MAX_ANSWER_BYTES,
        createAuthorizedHeaders() {
          const token = tokens.get(context)
          if (token === undefined) throw backendFailure('PROJECT_TOKEN_EXPIRED')
          return { Authorization: AUTHORIZATION_SCHEME + token }
        },
      }),

    async release(context) {
      tokens.delete(context)
    },
  }
}
