import { backendFailure, classifyBackendFailure, classifySignInFailure } from './backend-failure.ts'
import { ProjectRestClient } from './project-rest-client.ts'
import { readAllPages } from './read-pages.ts'
import { AUTHORIZATION_SCHEME } from './redaction.ts'
import type { KvxConstant } from './service-client.ts'
import type { BackendProject } from './service-results.ts'

/** Sign-in to a backend account. Its token never leaves the session; every refusal is thrown as `BackendFailure`. */
export type AccountSession = {
  signIn(email: string, password: string, otp?: string): Promise<void>
  /** All that the account may deploy to. */
  listProjects(): Promise<readonly BackendProject[]>
  /** For the check of project and region before a token is asked for. */
  getProject(projectName: string): Promise<BackendProject>
  getProjectToken(projectName: string): Promise<string>
  logout(): Promise<void>
}

type AccountConnection = {
  readonly constant: KvxConstant
  /** Whose endpoint answers for the account. */
  readonly region: string
  /** Ends the requests that are under way. */
  readonly signal?: AbortSignal
}

const TIMEOUT_MS = 30_000
/** Thousands of projects, with all that the backend tells of each. */
const MAX_ANSWER_BYTES = 32 * 1024 * 1024

export function createAccountSession({ constant, region, signal }: AccountConnection): AccountSession {
  let accountToken: string | undefined
  /** A token that never worked has not expired, and signing in again would end in the same way. */
  let hasWorked = false
  const client = new ProjectRestClient({
    constant,
    region,
    transport: { acceptGzipResponse: true, compressRequest: false },
    limits: { timeoutMs: TIMEOUT_MS, signal },
    maxAnswerBytes: MAX_ANSWER_BYTES,
    createAuthorizedHeaders: (): Record<string, string> =>
      accountToken === undefined ? {} : { Authorization: AUTHORIZATION_SCHEME + accountToken },
  })

  /** Runs a request that needs the sign-in; an answer without the value asked for is a failure too. */
  async function signedIn<T>(request: (token: string) => Promise<T | undefined>): Promise<T> {
    if (accountToken === undefined) throw backendFailure('AUTH_EXPIRED')
    try {
      const value = await request(accountToken)
      hasWorked = true
      return value ?? missingValue()
    } catch (error) {
      const failure = classifyBackendFailure(error, 'account')
      throw failure.code === 'AUTH_EXPIRED' && !hasWorked ? backendFailure('PERMISSION_DENIED', error) : failure
    }
  }

  return {
    async signIn(email, password, otp) {
      accountToken = undefined
      hasWorked = false
      try {
        accountToken = (await client.signIn({ email, password, otp })).accountToken ?? missingValue()
      } catch (error) {
        throw classifySignInFailure(error)
      }
    },

    listProjects: () =>
      signedIn((accountToken) => readAllPages((pageToken) => client.describeProjects({ accountToken, pageToken }))),

    getProject: (projectName) =>
      signedIn(async (token) => (await client.getProject({ projectName, accountToken: token })).item),

    getProjectToken: (projectName) =>
      signedIn(async (token) => (await client.getProjectToken({ projectName, accountToken: token })).projectToken),

    /** The backend keeps no session that could be ended: signing out forgets the token. */
    async logout() {
      accountToken = undefined
    },
  }
}

function missingValue(): never {
  throw backendFailure('UNKNOWN')
}
