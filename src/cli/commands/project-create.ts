/*
 * Carries out project create, from the parsed words to a saved project on disk. The input is read
 * into a NewProject, judged by checks that write nothing, and then used to make the directory and
 * save one package into it. The order matters: once the directory exists, a failure has something
 * to clean up. Expected failures come back as a Result; bad input and a directory that cannot be
 * made count as usage failures, and a failed save as an operation failure.
 */
import { rmdirSync } from 'node:fs'
import type { ParsedOptions } from '#cli/frame/cli-command.ts'
import { CliFailure, type CliOutcome, cliDiagnostics } from '#cli/frame/cli-result.ts'
import { DEFAULT_PACKAGE_ID, readPackageId } from '#cli/frame/project/project-options.ts'
import { optionText } from '#cli/frame/shell-word.ts'
import { createAndSaveProject } from '#core/editing/packages/project-commands.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { unlocalizedApplicationErrorText } from '#core/messages/errors/unlocalized-error.ts'
import { directoryNameOf } from '#core/model/persistence/package-directory-name.ts'
import { packageFileStem } from '#core/model/persistence/persistence-naming.ts'
import { NAME_MAX_LENGTH, PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { createProjectDirectoryAt } from '#host/project-store/create-project-directory.ts'
import { createProjectFolderRepository } from '#host/project-store/load/project-folder-repository.ts'
import { projectIdentityOf } from '#host/project-store/project-identity.ts'
import {
  checkOutsideProjects,
  checkProjectPathLength,
  directoryRefusalRemedy,
  type NewProject,
} from './project-create-remedies.ts'

/** Makes a directory with a project that has one package, named as the project. Prints its path alone, for scripts. */
export async function projectCreateCommand(parsed: Pick<ParsedOptions, 'positional' | 'options'>): Promise<CliOutcome> {
  const named = readNewProject(parsed)
  if (named.kind === 'failure') return named
  const project = named.value
  const { parentDir, projectName, packageId } = project
  // All names are judged before the directory is made: a refusal leaves nothing behind.
  const refusal =
    (await checkProjectPathLength(project, packageFileStem(packageId))) ??
    unusableName(project) ??
    (await checkOutsideProjects(project))
  // The first refusal wins, and the later checks are not run. A name that is too long for the disk
  // and for a project is therefore reported as a path that is too long.
  if (refusal !== undefined) return Result.failure(refusal)

  const created = createProjectDirectoryAt(parentDir, projectName)
  if (created.kind === 'failure') {
    const { code, message } = created.error
    // Reads the disk again to explain the refusal, so it describes the state just after the
    // attempt.
    const remedy = await directoryRefusalRemedy(created.error, project)
    return Result.failure(CliFailure.usage(code, remedy === undefined ? message : `${message}. ${remedy}`))
  }
  const projectDir = created.path
  // The repository finds the project by an identity derived from the path that the creation
  // returned, not from the path as typed.
  const saved = await createAndSaveProject({
    repository: createProjectFolderRepository(),
    id: projectIdentityOf(projectDir),
    command: { id: packageId, name: projectName },
  })
  if (saved.kind === 'failure') {
    // The directory is already there, and an empty one left behind would serve no one. The save
    // error is reported whether or not the removal works.
    removeIfEmpty(projectDir)
    const message = unlocalizedApplicationErrorText(saved.error.error)
    return Result.failure(CliFailure.operation('CLI_PROJECT_SAVE_FAILED', message))
  }
  const diagnostics = cliDiagnostics(saved.value.diagnostics)
  // The path is the single line of output, while diagnostics travel apart from it and the package
  // id is found in the data.
  return Result.success({ data: { projectDir, packageId }, lines: [projectDir], diagnostics, verbatim: true })
}

function readNewProject({
  positional,
  options,
}: Pick<ParsedOptions, 'positional' | 'options'>): Result<NewProject, CliFailure> {
  const [parentDir, ...others] = positional
  // An empty argument counts as missing too.
  if (!parentDir) {
    const message = 'No parent directory is given: run project create <parent-dir> --name <projectName>'
    return Result.failure(CliFailure.usage('CLI_PARENT_DIR_REQUIRED', message))
  }
  const [unexpected] = others
  if (unexpected !== undefined) {
    // A second word has two likely causes. With --name present, a path such as My Games was
    // probably split at its blank; without it, the word itself is taken for the name, so an extra
    // 'my duel' gives the advice --name 'my duel'.
    const remedy = options.has('name')
      ? 'Put a path that holds blanks between quotes'
      : `Pass the name of the project as ${optionText('name', unexpected)}`
    const message = `Unexpected argument: ${unexpected}. ${remedy}`
    return Result.failure(CliFailure.usage('CLI_UNEXPECTED_ARGUMENT', message))
  }
  const projectName = options.get('name')
  if (!projectName) {
    const message = 'No name is given: pass --name with the name of the project, which its directory gets too'
    return Result.failure(CliFailure.usage('CLI_OPTION_REQUIRED', message, 'name'))
  }
  // The default stands in for an absent option only. An empty --package-id is passed on and judged
  // by readPackageId.
  const packageId = readPackageId('package-id', options.get('package-id') ?? DEFAULT_PACKAGE_ID)
  return Result.map(packageId, (id) => ({ parentDir, projectName, packageId: id }))
}

function unusableName({ projectName, packageId }: NewProject): CliFailure | undefined {
  // The name becomes the name of the first package as well, so it has to meet the rules for
  // package names.
  if (PackageName.create(projectName).kind === 'failure') {
    const message =
      `${JSON.stringify(projectName)} cannot name a project: pass --name with at most ${NAME_MAX_LENGTH} characters, ` +
      'not only blanks and no control characters'
    return CliFailure.usage('CLI_PROJECT_NAME_INVALID', message)
  }
  // An id can be well formed and still give no usable folder: -.- has no letters to build one
  // from, and con is a device name on Windows.
  const folder = directoryNameOf(packageId)
  if (folder.kind === 'success') return undefined
  const reason = errorWordingIn({ translations: translateEnglish }).errorLine(folder.error)
  return CliFailure.usage('CLI_PACKAGE_ID_INVALID', `${reason} Pass another --package-id`)
}

/** So that the command can run again with the same name. */
function removeIfEmpty(projectDir: string): void {
  try {
    // Without the recursive option, rmdirSync refuses a directory that holds anything, so files of
    // a partial save are kept. That refusal is swallowed, since the save error matters more.
    rmdirSync(projectDir)
  } catch {}
}
