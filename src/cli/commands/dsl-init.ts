import { existsSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { defaultEntryOf } from '#cli/dsl/dsl-paths.ts'
import { DSL_FOLDER, DSL_MODULE_NAME, firstScript, SCAFFOLD_FILES } from '#cli/dsl/package-scaffold.ts'
import type { ParsedOptions } from '#cli/frame/cli-command.ts'
import { type CliDiagnostic, CliFailure, type CliOutcome } from '#cli/frame/cli-result.ts'
import { loadProjectForCommand, type ProjectLoadRequest } from '#cli/frame/project/load-project.ts'
import { projectDirHint, projectLabel } from '#cli/frame/project/project-dir.ts'
import { type ProjectCommandInput, readPackageId, readProjectLoadRequest } from '#cli/frame/project/project-options.ts'
import { unexpectedArgument } from '#cli/frame/unexpected-argument.ts'
import { writeFileAtomically } from '#cli/frame/write-file-atomically.ts'
import { withNewPackage } from '#core/editing/packages/package-commands.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { Package } from '#core/model/packages/package.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { isInsidePackages } from '#host/files/inside-packages.ts'

/** Makes what a script needs around it, and a first script. Only the types of the module are written over. */
export async function dslInitCommand({
  parsed,
  allowedExternalRoots,
  host,
  signal,
}: ProjectCommandInput): Promise<CliOutcome> {
  const unexpected = unexpectedArgument(parsed, 'dir', 'package')
  if (unexpected !== undefined) return Result.failure(unexpected)
  const request = readProjectLoadRequest(parsed, allowedExternalRoots, host)
  if (request.kind === 'failure') return request
  const { projectDir } = request.value
  const hint = await projectDirHint(projectDir)
  if (hint !== undefined) return Result.failure(CliFailure.operation('CLI_PROJECT_LOAD_FAILED', hint))

  const folder = resolve(projectDir, DSL_FOLDER)
  if (await isInsidePackages(folder, projectDir)) {
    const message =
      `${folder} leads into the packages of the project, where the next save would delete the script. Remove the link, ` +
      'and run dsl init again'
    return Result.failure(CliFailure.operation('CLI_DSL_INSIDE_PACKAGES', message, DSL_FOLDER))
  }
  const files = new Map<string, string>()
  const entry = defaultEntryOf(projectDir)
  const isEntryKept = existsSync(entry)
  if (!isEntryKept) {
    const packageId = await readNewPackageId(parsed, request.value, { host, signal })
    if (packageId.kind === 'failure') return packageId
    files.set(entry, firstScript(packageId.value))
  }
  for (const [name, text] of SCAFFOLD_FILES) {
    if (!existsSync(join(folder, name))) files.set(join(folder, name), text)
  }
  const types = join(host.applicationRoot, DSL_MODULE_NAME)
  for (const name of await readdir(types)) {
    const path = join(folder, DSL_MODULE_NAME, name)
    const text = await readFile(join(types, name), 'utf8')
    if (!existsSync(path) || (await readFile(path, 'utf8')) !== text) files.set(path, text)
  }
  for (const [path, text] of files) {
    const written = await writeFileAtomically(path, text, 'the file')
    if (written.kind === 'failure') return written
  }
  const written = [...files.keys()].map(projectLabel)
  const nothing = `${projectLabel(folder)}: nothing to change`
  return Result.success({
    data: { files: written },
    lines: written.length === 0 ? [nothing] : written,
    diagnostics: isEntryKept && parsed.options.has('package') ? [entryKept(entry)] : [],
  })
}

/** Whoever names a package may expect a script for it. */
const entryKept = (entry: string): CliDiagnostic => ({
  severity: 'info',
  message:
    `${projectLabel(entry)} is there already and stays as it is. For another package, write a script beside it and pass ` +
    'that to dsl build with --entry',
})

/** The first build replaces a package that has the id already. */
async function readNewPackageId(
  { options }: Pick<ParsedOptions, 'options'>,
  request: ProjectLoadRequest,
  context: Parameters<typeof loadProjectForCommand>[1],
): Promise<Result<PackageId, CliFailure>> {
  const given = options.get('package')
  if (!given) {
    const message = 'No package is given: pass --package with the id of the package that the script is to build'
    return Result.failure(CliFailure.usage('CLI_OPTION_REQUIRED', message, 'package'))
  }
  const packageId = readPackageId('package', given)
  if (packageId.kind === 'failure') return packageId
  const loaded = await loadProjectForCommand(request, context)
  if (loaded.kind === 'failure') return loaded
  const { project } = loaded.value.data
  const added = withNewPackage(project, Package.createLocal(packageId.value, PackageName.trusted(packageId.value)))
  if (added.kind === 'success') return packageId
  const reason = project.packages.has(packageId.value)
    ? `The project has a package "${packageId.value}", which the first build would replace.`
    : errorWordingIn({ translations: translateEnglish }).errorLine(added.error)
  return Result.failure(CliFailure.usage('CLI_PACKAGE_ID_INVALID', `${reason} Pass another --package`))
}
