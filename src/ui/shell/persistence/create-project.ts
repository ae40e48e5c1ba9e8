import type { DirectoryCapability } from '#core/contract/project-channels.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { hostFailure } from '#ui/shell/host-reply.ts'
import { directoryCreationFailure, readCreateDirectoryReply } from './directory-creation-failure.ts'
import { runProjectDiskOperation } from './disk-operations.ts'
import { projectAdapter } from './project-adapter.ts'

/** Where a new project is to stand. Somebody whose name was refused should not have to choose it again. */
export type ChosenFolder =
  | { readonly kind: 'parent'; readonly directory: DirectoryCapability }
  /** The project's own folder exists already, but nothing could be saved in it. */
  | { readonly kind: 'created'; readonly directory: DirectoryCapability }

export type NewProject = {
  /** Of the project, its folder and its first package. */
  readonly name: string
  /** From an earlier try; else the user is asked. */
  readonly folder?: ChosenFolder | undefined
}

type CreationRefusal = { readonly error: DisplayError; readonly folder?: ChosenFolder | undefined }

/** As the terminal names it. */
export const FIRST_PACKAGE_ID = PackageId.trusted('game')

/** Makes the folder of a new project and saves the project in it. Null when the user chose no place. */
export async function createProjectFolder({
  name: typed,
  folder,
}: NewProject): Promise<Result<DirectoryCapability, CreationRefusal> | null> {
  const name = typed.trim()
  if (name === '') return Result.failure({ error: NAME_MISSING, folder })
  // Refused later, the name would leave an empty folder behind.
  const packageName = PackageName.create(name)
  if (packageName.kind === 'failure') return Result.failure({ error: toApplicationError(packageName.error), folder })
  const isCreated = folder?.kind === 'created' && folder.directory.name === name
  const made = isCreated ? Result.success(folder.directory) : await makeFolder(name, folder)
  if (made === null || made.kind === 'failure') return made
  const project = made.value
  const { capabilityId } = project
  const saved = await runProjectDiskOperation(capabilityId, () =>
    projectAdapter.createAndSaveProject({ id: FIRST_PACKAGE_ID, name }, capabilityId),
  )
  return saved.kind === 'success'
    ? Result.success(project)
    : Result.failure({ error: saved.error, folder: { kind: 'created', directory: project } })
}

const NAME_MISSING = directoryCreationFailure(
  { code: 'DIRECTORY_INVALID_NAME', message: 'Directory name must not be empty', reason: 'empty' },
  '',
  '',
  '',
)

async function makeFolder(
  dirName: string,
  folder: ChosenFolder | undefined,
): Promise<Result<DirectoryCapability, CreationRefusal> | null> {
  let parent = folder?.kind === 'parent' ? folder.directory : null
  try {
    // The right to the parent of a folder that was made is used up.
    parent ??= await requireHostBridge().selectDirectory()
    if (parent === null) return null
    const request = { parentCapabilityId: parent.capabilityId, dirName }
    const created = readCreateDirectoryReply(
      await requireHostBridge().createProjectDirectory(request),
      dirName,
      parent.path,
    )
    const chosen: ChosenFolder = { kind: 'parent', directory: parent }
    return Result.mapError(created, (error) => ({ error, folder: chosen }))
  } catch (thrown) {
    // A place that is gone or was moved has to be chosen again.
    return Result.failure({ error: hostFailure(thrown, 'parent') })
  }
}
