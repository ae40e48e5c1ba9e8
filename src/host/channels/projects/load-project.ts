/*
 * Loads a project for a window, or fetches the packages it lacks. Both paths turn the capability
 * into a folder, settle which outside folders may be read, compose remote access from the catalog,
 * and shape the result into a reply. Opening may ask the user and is remembered as recent;
 * rereading does neither. The request is checked once more after the long work, before anything is
 * remembered or returned.
 */
import { basename } from 'node:path'
import type { HostLockEntry } from '#core/contract/remote-package.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { ProjectSnapshotCodec } from '#core/model/project/project-snapshot-codec.ts'
import { Result } from '#core/values/result.ts'
import type { ChannelHandler } from '#host/channels/channel-registry.ts'
import { describeThrown } from '#host/channels/describe-thrown.ts'
import type { HandlerContext } from '#host/channels/handler-context.ts'
import { ProjectLoadDiagnostics } from '#host/packages/load-diagnostics.ts'
import { failedWith, fetchDependencies, loadProjectFolder } from '#host/project-store/load/load-project-folder.ts'
import { loadQuietProject } from '#host/project-store/load/load-quiet-project.ts'
import { toLoadProjectReply } from '#host/project-store/load/load-reply.ts'
import { localFolderLocators } from '#host/project-store/load/local-dependencies.ts'
import { authorizeLocalDependencies, type LocalAuthorizationOutcome } from './authorize-local-dependencies.ts'
import { authorizedProject, type OpenProjects, type ProjectServices } from './project-services.ts'

export const loadProject =
  (services: ProjectServices, openProjects: OpenProjects): ChannelHandler<'loadProject'> =>
  async ({ projectCapabilityId, reread }, context) => {
    const { projectDir, assertAuthorized } = authorizedProject(projectCapabilityId, context)
    // A request without reread data is an opening, and only that may show dialogs.
    const { authorization, refused } = await authorizeReading(services, context, projectDir, reread === undefined)
    // Set only when the user cancelled the opening. Choosing to open without the packages goes on
    // with whatever is authorized.
    if (refused !== undefined) {
      const problem = ProjectLoadDiagnostics.localDependencyRefused(refused.path, refused.packageId)
      return toLoadProjectReply(failedWith({ errors: [problem], warnings: [] }), projectDir)
    }
    const catalog = await services.catalog()
    // The cache root is split off because both ways of loading need it, while the remaining
    // operations go only to an opening. A reread gets its known pins instead.
    const { cacheRoot: remoteCacheRoot, ...operations } = services.remoteAccess(catalog)
    const options = {
      remoteCacheRoot,
      authorizedExternalPackages: authorization.authorizedPackages,
      assertAuthorized,
      knownState: openProjects.knownStateOf(context.window, projectCapabilityId),
    }
    // Deployments send what is read again. A project that opens is shown at once, and follows what others change.
    const result =
      reread === undefined
        ? await loadProjectFolder(projectDir, catalog, { ...operations, ...options })
        : (await loadQuietProject(projectDir, catalog, { knownPins: restoredPins(reread.lockEntries), ...options }))
            .result
    context.assertCurrent()
    // A failed load must not enter the list, and a reread is of a project that is already open.
    if (result.kind === 'success' && reread === undefined) await rememberProject(services, context, projectDir)
    return toLoadProjectReply(result, projectDir)
  }

/**
 * If the entries cannot be restored, the list is empty, so the reread goes on without known pins
 * instead of failing.
 */
const restoredPins = (lockEntries: readonly HostLockEntry[]): readonly ProjectLockEntry[] =>
  Result.valueOrUndefined(ProjectSnapshotCodec.restoreHostLockEntries(lockEntries)) ?? []

/** Asks for folders and fetches, as opening the project does. The window then reads the project again. */
export const fetchMissingPackages =
  (services: ProjectServices): ChannelHandler<'fetchMissingPackages'> =>
  async ({ projectCapabilityId }, context) => {
    const { projectDir, assertAuthorized } = authorizedProject(projectCapabilityId, context)
    // A cancelled question does not stop the fetch here; it goes on with the folders that may be
    // read.
    const { authorization } = await authorizeReading(services, context, projectDir, true)
    const catalog = await services.catalog()
    const { cacheRoot: remoteCacheRoot, ...operations } = services.remoteAccess(catalog)
    const result = await fetchDependencies(projectDir, catalog, {
      ...operations,
      remoteCacheRoot,
      authorizedExternalPackages: authorization.authorizedPackages,
      assertAuthorized,
    })
    context.assertCurrent()
    const reply = toLoadProjectReply(result, projectDir)
    // A project that did not load gives two empty lists. The reread that follows is what reports
    // its problems.
    return reply.kind === 'loaded'
      ? { lockEntries: reply.lockEntries, errors: reply.errors }
      : { lockEntries: [], errors: [] }
  }

type ReadAuthorization = Pick<LocalAuthorizationOutcome, 'authorization'> & {
  /** The user rather has the project closed. */
  readonly refused?: { readonly packageId: string; readonly path: string }
}

/**
 * Translates the dialog's three answers into two facts: what may be read, and whether the opening
 * should stop. The second is reported only when asking was allowed and the user cancelled.
 */
async function authorizeReading(
  services: ProjectServices,
  context: HandlerContext,
  projectDir: string,
  mayAsk: boolean,
): Promise<ReadAuthorization> {
  // Starts as true when no one may be asked, so missing grants then never count as a refusal by
  // the user.
  let opensWithout = !mayAsk
  const outcome = await authorizeLocalDependencies({
    grants: services.localDependencies,
    owner: context.window,
    projectRoot: projectDir,
    assertCurrent: context.assertCurrent,
    // Called again with each new set of authorized packages, since a folder that became readable
    // can name further ones.
    findLocators: (authorized) => localFolderLocators(projectDir, authorized),
    async prompt(_, missing) {
      // False ends the asking but not the authorization, so folders granted earlier are still
      // found.
      if (!mayAsk) return false
      const answer = await services.folderQuestions.requestReadGrants(context, projectDir, missing)
      // Must be noted here, because the loop only learns false both for opening without and for
      // cancelling.
      opensWithout = answer === 'openWithout'
      return answer === 'granted'
    },
  })
  const { authorization } = outcome
  // Three cases: all authorized gives no refusal, opening without gives none either, and
  // cancelling names the package that was missing first.
  return outcome.kind === 'cancelled' && !opensWithout ? { authorization, refused: outcome.missing } : { authorization }
}

/** The project is open by now, so a list that cannot be written is no failure. */
async function rememberProject(
  { recentProjects, log }: ProjectServices,
  { assertCurrent }: HandlerContext,
  canonicalPath: string,
): Promise<void> {
  try {
    await recentProjects.remember({ canonicalPath, name: basename(canonicalPath) }, assertCurrent)
  } catch (error) {
    // An error from a request that has ended is thrown on; only a real failure to write the list
    // is logged and swallowed.
    assertCurrent()
    log(`[Projects] ${canonicalPath} could not be added to the recent projects: ${describeThrown(error)}`)
  }
}
