/*
 * Turns a loaded project into one template file for each package with resources, in the directory
 * that --out names. The command checks its arguments, loads the project and builds all templates
 * in memory before it writes, so one refused package ends the run with no file written.
 * buildTemplates splits the prepared entries into templates, packages without resources and notes:
 * the command writes the first, has the old files of the second removed and reports the third.
 * Failures travel as values, either in a Result or as an optional CliFailure, and the first one
 * ends the command.
 */
import { join } from 'node:path'
import type { CliHost, ParsedOptions } from '#cli/frame/cli-command.ts'
import { type CliDiagnostic, CliFailure, type CliOutcome } from '#cli/frame/cli-result.ts'
import { unexpectedArgument } from '#cli/frame/unexpected-argument.ts'
import {
  buildProjectDeployTemplates,
  DeployTemplateExportEntry,
  type ExportFileName,
} from '#core/deploy/template/preparation/export-entries.ts'
import { resolveDeployTemplateFileName } from '#core/deploy/template/preparation/template-file-name.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { packageFileNameFault } from '#core/model/persistence/package-directory-name.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type TemplateRefusal, templateBuildRefusal } from './deploy-refusal.ts'
import {
  loadProjectToDeploy,
  type ProjectToDeploy,
  stackNameNotes,
  templateNotes,
  templateRefusalOf,
} from './package-template.ts'
import {
  checkOutsidePackages,
  checkTemplateTargets,
  removeOldTemplates,
  type TemplateFileEntry,
  writeTemplates,
} from './template-targets.ts'

/** Writes the deploy template of each package that has resources, or none at all. */
export async function deployGenerateCommand(parsed: ParsedOptions, host: CliHost): Promise<CliOutcome> {
  const unexpected = unexpectedArgument(parsed, 'dir', 'out')
  if (unexpected !== undefined) return Result.failure(unexpected)
  const outDir = parsed.options.get('out')
  // An empty value fails like a missing one, because join('', name) would put the templates into
  // the current directory.
  if (!outDir) {
    const message = 'No directory is given: pass --out with the directory that takes the templates'
    return Result.failure(CliFailure.usage('CLI_OPTION_REQUIRED', message, 'out'))
  }
  const loaded = await loadProjectToDeploy(parsed, host)
  if (loaded.kind === 'failure') return loaded
  const misplaced = await checkOutsidePackages(outDir)
  if (misplaced !== undefined) return Result.failure(misplaced)
  const built = buildTemplates(loaded.value)
  if (built.kind === 'failure') return built
  const { templates, packagesWithout, notes } = built.value

  // Ctrl+C waits for the last file: some new templates among old ones would be no state of the project.
  const write = () => writeTemplates(outDir, templates)
  // The write starts only when the target check returns undefined. A failure of either one returns
  // before the removal below, so that old templates are not removed when the new ones could not be
  // written.
  const failure = (await checkTemplateTargets(outDir, templates)) ?? (await host.interruptible(write))
  if (failure !== undefined) return Result.failure(failure)
  const removed = await removeOldTemplates(outDir, templates, packagesWithout.flatMap(fileOfPackage))
  return Result.success({
    data: {
      files: templates.map(({ fileName, packageId, resourceCount }) => ({ fileName, packageId, resourceCount })),
    },
    lines: templates.map(
      ({ fileName, resourceCount }) =>
        `${join(outDir, fileName)}: ${resourceCount} ${resourceCount === 1 ? 'resource' : 'resources'}`,
    ),
    diagnostics: [...loaded.value.diagnostics, ...notes, ...removed],
  })
}

/**
 * Exists only when no package was refused. An entry goes into templates or into packagesWithout,
 * not into both, because each list takes a different kind of preparation.
 */
type BuiltTemplates = {
  readonly templates: readonly (TemplateFileEntry & { readonly yaml: string; readonly resourceCount: number })[]
  readonly packagesWithout: readonly PackageId[]
  readonly notes: readonly CliDiagnostic[]
}

function buildTemplates(deployed: ProjectToDeploy): Result<BuiltTemplates, CliFailure> {
  const entries = buildProjectDeployTemplates(deployed.project, deployed.catalog)
  // All refusals are gathered before the return, so that one run tells each package that needs a
  // repair. The empty list drops the packages that have none.
  const refusals = entries.flatMap((entry) => refusalOf(entry, deployed) ?? [])
  if (refusals.length > 0) return Result.failure(templateBuildRefusal(refusals))

  const packagesWithout = entries.flatMap(({ packageId, preparation }) =>
    preparation.kind === 'noResources' ? [packageId] : [],
  )
  // Several packages can give the same note, so the Map below keeps one for each message. Messages
  // a, b, a become two notes in the order a, b, where the object kept for a is the last one.
  const notesOfPackages = entries.flatMap(({ packageId, preparation }) => {
    const pkg = deployed.project.getPackage(packageId)
    const isBuilt = preparation.kind === 'ready' || preparation.kind === 'noResources'
    return pkg !== undefined && isBuilt ? templateNotes(pkg, preparation, deployed) : []
  })
  // What is wrong with a row is a note on each package that sends it or has written it.
  const notes = [...stackNameNotes(deployed), ...new Map(notesOfPackages.map((note) => [note.message, note])).values()]
  return Result.success({
    templates: entries.flatMap((entry) => {
      const { packageId, preparation } = entry
      const file = DeployTemplateExportEntry.fileOf(entry)
      // The test of the kind also narrows the type, without which the template and its resource
      // count could not be read.
      if (file === undefined || preparation.kind !== 'ready') return []
      const { resourceCount } = preparation.template
      return [{ packageId, fileName: file.fileName, yaml: file.content, resourceCount }]
    }),
    packagesWithout,
    notes:
      packagesWithout.length > 0 || entries.length === 0
        ? [...notes, { severity: 'info', message: withoutText(packagesWithout) }]
        : notes,
  })
}

/**
 * An empty list stands for a project without packages. That holds because buildTemplates uses this
 * text only when a package has no resources or there are no entries at all.
 */
const withoutText = (packageIds: readonly PackageId[]): string =>
  packageIds.length === 0
    ? 'No template was written: the project has no packages'
    : `No template for ${packageIds.join(', ')}, without resources. A stack that was made for such a package stays as it ` +
      'is; stack delete removes it'

/**
 * Tells one cause for each package: what templateRefusalOf finds comes first, and the file name is
 * judged only when that finds nothing.
 */
function refusalOf(entry: DeployTemplateExportEntry, deployed: ProjectToDeploy): TemplateRefusal | undefined {
  const { packageId, preparation, fileName } = entry
  const pkg = deployed.project.getPackage(packageId)
  const refusal = pkg && templateRefusalOf(pkg, preparation, deployed)
  if (refusal !== undefined) return refusal
  if (pkg === undefined || fileName === undefined || fileName.kind === 'named') return undefined
  // Only a package that is not editable is asked for a fault of its file name. If there is one,
  // its wording replaces the advice of fileNameRefusal to change the package id.
  const fault = pkg.isEditable ? undefined : packageFileNameFault(deployed.project, pkg)
  const text = fault ? errorWordingIn({ translations: translateEnglish }).errorLine(fault) : fileNameRefusal(fileName)
  // Without mendedIn, templateBuildRefusal groups this reason by its text alone and begins the
  // line with the refused packages.
  return { packageId, reasons: [{ text }] }
}

/**
 * Each text continues a line that already begins with the package id and a colon, hence the lower
 * case. A new kind of ExportFileName without a case here fails the type check at assertNever.
 */
function fileNameRefusal(fileName: Exclude<ExportFileName, { readonly kind: 'named' }>): string {
  switch (fileName.kind) {
    case 'filenameCollision': {
      const others = fileName.collidingPackages.map(({ packageId }) => packageId).join(', ')
      return `its template would be the file ${fileName.fileName}, as that of ${others}; change one of the package ids`
    }
    case 'noFileNameCharacters':
      return 'no file can be named after its package id; change the id'
    case 'nameTooLong':
      return `the file name ${fileName.name} is too long; choose a shorter package id`
    default:
      return assertNever(fileName)
  }
}

/**
 * Gives a list of one or none, so that flatMap in the command skips an id from which no file name
 * can be made.
 */
function fileOfPackage(packageId: PackageId): readonly TemplateFileEntry[] {
  const named = resolveDeployTemplateFileName(packageId)
  return named.kind === 'named' ? [{ packageId, fileName: named.fileName }] : []
}
