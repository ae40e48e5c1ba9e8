/*
 * Handles a window's request to save: restores the project from the sent data, makes sure that the
 * folders it needs outside its own may be read, and only then writes. What the user can act on
 * comes back as a failure reply, while a few kinds of error are passed on as rejections. Anything
 * else is logged for developers and reported in general terms.
 */
import type { LocalDependencyRefusal, SaveError, SaveReply } from '#core/contract/project-channels.ts'
import type { Project } from '#core/model/project/project.ts'
import { restoreProjectSnapshot } from '#core/model/project/project-snapshot-codec.ts'
import type { RestorePath } from '#core/values/errors/restore-error.ts'
import type { ChannelHandler } from '#host/channels/channel-registry.ts'
import { describeThrown } from '#host/channels/describe-thrown.ts'
import { DocumentGoneError, type HandlerContext } from '#host/channels/handler-context.ts'
import { DirectoryCapabilityError } from '#host/files/directory-capability-error.ts'
import { fileFailureKindOf } from '#host/files/file-failure-kind.ts'
import { ObstacleError } from '#host/files/obstacle-error.ts'
import { localDependencyRefusalOf } from '#host/packages/local-dependency-grants.ts'
import { localFileLocatorsOf } from '#host/packages/local-file-locators.ts'
import { saveProjectFromIpc } from '#host/project-store/save/save-reply.ts'
import { authorizeLocalDependencies } from './authorize-local-dependencies.ts'
import { authorizedProject, type OpenProjects, type ProjectServices } from './project-services.ts'

export const saveProject =
  (services: ProjectServices, openProjects: OpenProjects): ChannelHandler<'saveProject'> =>
  async ({ projectDto, projectCapabilityId, lockEntries }, context) => {
    // Stands outside the try block, so a capability that is not valid rejects the request directly
    // and is not logged as a failed save.
    const { projectDir, assertAuthorized } = authorizedProject(projectCapabilityId, context)
    try {
      const restored = restoreProjectSnapshot(projectDto)
      if (restored.kind === 'failure') return unrestorable(restored.error.frame.path)
      // A restore can succeed and still have left parts out. One such part is enough to refuse the
      // save, and the first is the one reported.
      const [rejection] = restored.rejections
      // It would be missing from the folder afterwards.
      if (rejection !== undefined) return unrestorable(rejection.path)
      const refusal = await refusalOfFolders(services, context, projectDir, restored.value)
      if (refusal !== undefined) return failed(refusal)
      // Without "await" here, a rejected save would leave the function past the catch block below.
      return await saveProjectFromIpc({
        project: restored.value,
        projectDir,
        hostLockEntries: lockEntries,
        assertAuthorized,
        knownState: openProjects.knownStateOf(context.window, projectCapabilityId),
      })
    } catch (error) {
      if (EXPLAINED_ERRORS.some((kind) => error instanceof kind)) throw error
      services.log(`[Projects] Saving ${projectDir} failed: ${describeThrown(error)}`)
      // The window gets the kind of the file failure, while the path and the full description stay
      // in the log.
      const reason = { code: 'failedUnexpectedly', params: {}, failureKind: fileFailureKindOf(error) } as const
      return failed({ kind: 'reason', message: 'The project could not be saved', reason })
    }
  }

/** Their rejections tell the window what is wrong. */
const EXPLAINED_ERRORS = [DocumentGoneError, DirectoryCapabilityError, ObstacleError]

const failed = (error: SaveError): SaveReply => ({ kind: 'failure', error, diagnostics: [] })

/**
 * The parts of the path are joined with dots: "packages", 0 and "id" would read "packages.0.id".
 */
const unrestorable = (path: RestorePath): SaveReply =>
  failed({ kind: 'message', message: `The project in the request cannot be restored: ${path.join('.')}` })

/** Nothing when the project may read all that it needs from other folders, so that it opens again. */
async function refusalOfFolders(
  services: ProjectServices,
  context: HandlerContext,
  projectDir: string,
  project: Project,
): Promise<SaveError | undefined> {
  const locators = localFileLocatorsOf(project)
  // The prompt can answer only true or false, so the reason for a refusal is carried out of it
  // through this variable.
  let refusal: LocalDependencyRefusal | undefined
  const outcome = await authorizeLocalDependencies({
    grants: services.localDependencies,
    owner: context.window,
    projectRoot: projectDir,
    assertCurrent: context.assertCurrent,
    bindPending: true,
    findLocators: () => locators,
    async prompt(missing) {
      try {
        return await services.folderQuestions.pickDependencyForSave(context, projectDir, missing)
      } catch (error) {
        // Undefined means that the error does not concern the chosen folder, such as a missing
        // dialog program. It then goes on to saveProject, which decides between a rejection and a
        // general failure.
        refusal = localDependencyRefusalOf(missing.packageId, error)
        if (refusal === undefined) throw error
        return false
      }
    },
  })
  // Has to be tested before the outcome. The prompt returned false after a refusal as well, which
  // would otherwise read as a cancelled choice.
  if (refusal !== undefined) return { kind: 'refusal', refusal }
  if (outcome.kind === 'authorized') return undefined
  const { packageId, path } = outcome.missing
  const reason = { code: 'localDependencyPickCancelled', params: { packageId, path } } as const
  const message = `The project was not saved, because the folder of the package "${packageId}" was not chosen`
  return { kind: 'reason', message, reason }
}
