/*
 * Opens a connection to one region of a project in a fixed order: sign in, check the project and
 * region, fetch a project token, create a context and make a client from it. Each step that
 * succeeds adds something to undo, and a later failure undoes it before the failure is returned.
 * On success that duty passes to the caller, who must call `close`. Errors that are thrown become
 * failures that a command can report.
 */
import { CliFailure } from '#cli/frame/cli-result.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { Result } from '#core/values/result.ts'
import { type AccountSession, createAccountSession } from '#host/backend/account-session.ts'
import { classifySignInFailure, isBackendFailure } from '#host/backend/backend-failure.ts'
import { createContextManager, type DeployContext, type DeployContextManager } from '#host/backend/deploy-context.ts'
import type { DeployRestClient } from '#host/backend/deploy-rest-client.ts'
import type { KvxConstant } from '#host/backend/service-client.ts'
import { checkProjectRegion } from '#host/backend/sessions/project-access.ts'
import { backendCommandFailure } from './backend-command-failure.ts'
import type { CredentialSource } from './credential-remedies.ts'
import type { Credentials } from './credentials.ts'

export type DeployConnection = {
  readonly client: DeployRestClient
  readonly projectName: string
  readonly region: string
  readonly projectId: string | undefined
  /** Releases the deploy context, then signs out, the second also when the first throws. */
  close(): Promise<void>
}

type ConnectionRequest = {
  readonly credentials: Credentials
  readonly projectName: string
  readonly region: string
  /** Where the credentials came from, for the remedy of a refused sign-in. */
  readonly credentialStep?: CredentialSource
}

/** A command is told its project. */
type ProjectSession = Omit<AccountSession, 'listProjects'>

/**
 * Each factory is called at most once per connection, the second only after a project token was
 * obtained.
 */
export type ConnectionFactories = {
  createAccountSession(): ProjectSession
  createContextManager(): DeployContextManager
}

/** The signal ends the requests that are under way. */
export const backendFactories = (constant: KvxConstant, region: string, signal: AbortSignal): ConnectionFactories => ({
  createAccountSession: () => createAccountSession({ constant, region, signal }),
  createContextManager: () => createContextManager(constant, signal),
})

/** Signs in and opens a client for one region of a project. A failure leaves nothing open. */
export async function connectDeployClient(
  request: ConnectionRequest,
  factories: ConnectionFactories,
): Promise<Result<DeployConnection, CliFailure>> {
  const { credentials, projectName, region, credentialStep } = request
  const { email, password, otp } = credentials
  const session = factories.createAccountSession()
  try {
    // Has a `try` of its own because a refused sign-in leaves no session to end. It is also the
    // only step whose failure concerns the credentials, so only here does the context carry their
    // source.
    await session.signIn(email, password, otp)
  } catch (error) {
    const context = { kind: 'connecting', credentialStep, codeGiven: otp !== undefined } as const
    return Result.failure(backendCommandFailure(classifySignInFailure(error), context))
  }

  try {
    const project = await checkProject(session, projectName, region)
    if (project.kind === 'failure') {
      // This failure is returned and not thrown, so the `catch` below does not run and the session
      // must be ended here.
      await signOut(session)
      return project
    }
    const projectToken = await session.getProjectToken(projectName)
    const manager = factories.createContextManager()
    // From here on there is a context to release as well. `createClient` does so if it fails, so
    // the `catch` below only has to sign out.
    const context = manager.create(projectToken, region, projectName)
    const client = await createClient(manager, context)
    return Result.success({
      client,
      projectName,
      region,
      projectId: project.value.projectId,
      // A failed release still rejects after the sign-out. If the sign-out rejects too, its error
      // is the one that the caller sees.
      close: () => manager.release(context).finally(() => session.logout()),
    })
  } catch (error) {
    await signOut(session)
    // Leaves out `credentialStep`, since the sign-in was accepted: the message speaks of the
    // connection, and NOT_FOUND points to the project.
    if (isBackendFailure(error)) return Result.failure(backendCommandFailure(error, { kind: 'connecting' }))
    const text = errorText(error)
    const message = `The KVX project token could not be obtained: ${text}`
    return Result.failure(CliFailure.operation('CLI_PROJECT_TOKEN_FAILED', message, text))
  }
}

/** The account must have the project, and the project the region. */
async function checkProject(
  session: ProjectSession,
  projectName: string,
  region: string,
): Promise<Result<{ readonly projectId: string | undefined }, CliFailure>> {
  const checked = await checkProjectRegion(session, projectName, region)
  if (checked.kind === 'success') return checked
  const { regions } = checked.error
  // For a project that uses region-2 and region-3, the remedy ends in "region-2, region-3". The
  // same list goes along as detail.
  const remedy =
    regions.length === 0 ? 'it uses none yet' : `pass --region with one that it uses: ${regions.join(', ')}`
  const message = `The KVX project ${projectName} does not use the region ${region}; ${remedy}`
  return Result.failure(CliFailure.usage('CLI_REGION_NOT_IN_PROJECT', message, regions))
}

async function createClient(manager: DeployContextManager, context: DeployContext): Promise<DeployRestClient> {
  try {
    // Only an error thrown by the call itself is caught here. Without an `await`, the rejection of
    // a returned promise would pass by the release below.
    return manager.createDeployClient(context)
  } catch (error) {
    // A failed release is only logged, so that the caller gets the error that explains why there
    // is no client.
    await manager.release(context).catch((failure) => {
      console.error('[deploy] Failed to release an unused deploy context', failure)
    })
    throw error
  }
}

/** Never takes the place of the failure that led here. */
async function signOut(session: ProjectSession): Promise<void> {
  // Waits for the sign-out to end but never rejects when `logout` does, so callers can go on to
  // return their own failure.
  await session.logout().catch((failure) => {
    console.error('[deploy] Failed to sign out', failure)
  })
}
