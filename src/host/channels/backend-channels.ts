/*
 * Joins the channels for accounts and deployments to state that is kept for each window. Account
 * requests go to one shared WindowAccounts. Acquiring a deploy session starts from the window's
 * account, checks the project's region, and stores a DeploySession whose id goes back to the
 * window; the later deploy requests find it again by window and id. Expected failures come back as
 * replies with success false, while a page that has gone makes the handler throw.
 */
import { join } from 'node:path'
import { DeployUiErrorCode } from '#core/contract/backend.ts'
import type { ChannelName } from '#core/contract/channels.ts'
import { type BackendFailure, backendFailure } from '#host/backend/backend-failure.ts'
import { type BackendReply, flattenBackendResult, replyOf } from '#host/backend/backend-reply.ts'
import { deployRefusal } from '#host/backend/sessions/deploy-refusal.ts'
import { DeploySession } from '#host/backend/sessions/deploy-session.ts'
import { DeploySessions } from '#host/backend/sessions/deploy-sessions.ts'
import { checkProjectRegion } from '#host/backend/sessions/project-access.ts'
import { WindowAccounts } from '#host/backend/sessions/window-account.ts'
import type { ShellWindow } from '#host/shell/desktop-shell.ts'
import type { ChannelHandler, ChannelRegistry } from './channel-registry.ts'

/**
 * Only the folder is required. Without the other two, the process environment is read and a new
 * session store is made; a caller that passes its own store shares it with these channels.
 */
type BackendChannelServices = {
  readonly appDataFolder: string
  readonly variables?: Readonly<Record<string, string | undefined>>
  readonly sessions?: DeploySessions
}

type Sessions = { readonly accounts: WindowAccounts; readonly sessions: DeploySessions }

/** The channels through which a window signs in to the backend and deploys. Gives what ends with a window. */
export function registerBackendChannels(
  channels: ChannelRegistry,
  { appDataFolder, variables = process.env, sessions = new DeploySessions() }: BackendChannelServices,
): { onWindowClosed(window: ShellWindow): void } {
  // Made once per registration, so that what one channel changes about an account is seen by the
  // handlers of the others.
  const accounts = new WindowAccounts({ variables, settingsFile: join(appDataFolder, 'settings.json') })
  const open = { accounts, sessions }
  /** Nobody tells of a page that has crashed or was loaded anew, so that each request looks for what it has left. */
  const register = <Channel extends ChannelName>(channel: Channel, handler: ChannelHandler<Channel>) =>
    channels.register(channel, (payload, context) => {
      // Comes before the handler, so that a session lookup in the same request already works on
      // the tidied store.
      sessions.releaseLeft(context.window)
      return handler(payload, context)
    })
  register('accountSignIn', (credentials, { window }) => accounts.signIn(window, credentials))
  register('accountSignOut', (_, { window }) => {
    accounts.signOut(window)
    return DONE
  })
  // The check is handed on, because the wait happens inside setAddress and only there can the
  // document be checked after it.
  register('backendSetAddress', ({ address }, { assertCurrent }) => accounts.setAddress(address, assertCurrent))
  // This factory and acquireSession are constants defined further down, so registerBackendChannels
  // may be called only after this module has finished loading. A call during loading would throw a
  // ReferenceError.
  register('accountListProjects', listProjects(open))
  register('deployAcquireSession', acquireSession(open))
  register('deployReleaseSession', ({ sessionId }, { window }) => {
    sessions.release(window, sessionId)
    return DONE
  })

  // Runs a step on the session that belongs to this window and id. When there is none, ask is
  // never called and SESSION_ENDED takes the place of its reply, so both cases leave through the
  // same flattening and the window sees one form of failure.
  const withSession = async <Data>(
    { sessionId }: { readonly sessionId: string },
    window: ShellWindow,
    ask: (session: DeploySession) => Promise<BackendReply<Data>>,
  ) => {
    const session = sessions.find(window, sessionId)
    return flattenBackendResult(session === undefined ? SESSION_ENDED : await ask(session))
  }
  register('deployPreviewChangeSet', (payload, { window }) =>
    withSession(payload, window, (session) => session.compare(payload)),
  )
  register('deploySendTemplate', (payload, { window }) =>
    withSession(payload, window, (session) => session.send(payload)),
  )
  register('deployGetStackStatus', (payload, { window }) =>
    withSession(payload, window, async (session) => {
      // The session gives the bare status as its data, but the channel replies with an object, so
      // a success is wrapped once more. A failure passes through unchanged and is flattened by
      // withSession.
      const status = await session.readStatus(payload.stackName)
      return status.success ? { success: true, data: { status: status.data } } : status
    }),
  )
  register('deployListStackEvents', (payload, { window }) =>
    withSession(payload, window, (session) => session.listEvents(payload.stackName)),
  )
  return {
    // A closed window sends no further request that could trigger the tidying in register, so its
    // sessions and its account have to be dropped here.
    onWindowClosed(window) {
      sessions.releaseLeft(window)
      accounts.forget(window)
    },
  }
}

const DONE = { success: true, data: null } as const

/**
 * Has the form of a failed backend reply. A session id that is not found therefore reaches the
 * window under the same code as an expired project token.
 */
export const SESSION_ENDED: { readonly success: false; readonly error: BackendFailure } = {
  success: false,
  error: backendFailure('PROJECT_TOKEN_EXPIRED'),
}

const listProjects =
  ({ accounts }: Sessions): ChannelHandler<'accountListProjects'> =>
  async (_, { window }) => {
    const account = await accounts.accountOf(window)
    if (!account.success) return account
    const { email, region, session } = account.data
    const projects = await replyOf('account', () => session.listProjects())
    if (!projects.success) return flattenBackendResult(projects)
    // A project without regions gets the account's own: with the account in eu-west-1, { name: 'a'
    // } becomes { name: 'a', regions: ['eu-west-1'] }. An empty list stays empty, since the
    // default replaces only undefined. Entries without a name are left out.
    const named = projects.data.flatMap(({ name, regions = [region] }) =>
      name === undefined ? [] : [{ name, regions }],
    )
    return { success: true, data: { email, projects: named } }
  }

const acquireSession =
  ({ accounts, sessions }: Sessions): ChannelHandler<'deployAcquireSession'> =>
  async (target, context) => {
    const { window, assertCurrent } = context
    const account = await accounts.accountOf(window)
    if (!account.success) return account
    const { projectName, region } = target
    // Both backend calls sit in one replyOf and share one failure branch. The token is requested
    // only after the region check has succeeded; undefined as the data of a success means that the
    // check did not pass.
    const access = await replyOf('account', async () => {
      const project = await checkProjectRegion(account.data.session, projectName, region)
      return project.kind === 'success' ? account.data.session.getProjectToken(projectName) : undefined
    })
    // Stands after the last wait and before the session is stored, so that a page that left
    // meanwhile leaves no session behind.
    assertCurrent()
    if (!access.success) return flattenBackendResult(access)
    if (access.data === undefined) {
      return deployRefusal(DeployUiErrorCode.RegionNotInProject, { project: projectName, region })
    }
    const session = new DeploySession(account.data, target, access.data)
    // The window receives only the id. The project token stays in the session object on the host's
    // side.
    return { success: true, data: { sessionId: sessions.add(context, session) } }
  }
