/*
 * Installs a remote package as a dependency of one package in the project and saves the result.
 * Options are checked before the project is loaded, and the target package before the new one is
 * asked for, so that wrong input ends the command early. The change yields an edited project with
 * its lock entries, which a separate step saves. Warnings come from comparing the project before
 * and after the change, and they do not stop the installation.
 */
import { type CliDiagnostic, CliFailure, type CliOutcome, cliDiagnostics } from '#cli/frame/cli-result.ts'
import { type CommandProject, loadProjectForCommand } from '#cli/frame/project/load-project.ts'
import { projectLabel } from '#cli/frame/project/project-dir.ts'
import type { ProjectCommandInput } from '#cli/frame/project/project-options.ts'
import { saveProjectForCommand } from '#cli/frame/project/save-project.ts'
import { broughtCodeBetween } from '#core/editing/packages/brought-code.ts'
import { changeRemotePackage, type RemoteInstallRequest } from '#core/editing/packages/remote-change.ts'
import { foreignCodeLine } from '#core/messages/packages/foreign-code.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { detectNewDependenciesNotInProject } from '#core/model/project/edits/dependency-changes.ts'
import { declaredRangesNotMet } from '#core/model/project/installation/declared-ranges.ts'
import type { Project } from '#core/model/project/project.ts'
import { Result } from '#core/values/result.ts'
import { type PackageAddRequest, parsePackageAddOptions } from './package-options.ts'
import { installRefusalText, refuseMissingTargetPackage } from './package-refusals.ts'

/** Installs a package from the registry or from GitHub and lets a package of the project depend on it. */
export async function packageAddCommand(input: ProjectCommandInput): Promise<CliOutcome> {
  const { parsed, allowedExternalRoots, host, signal } = input
  const [argument] = parsed.positional
  // This comes before the options are parsed, so that `package add items` is answered with the two
  // options that name a source, and not with the complaint that none was passed.
  if (argument !== undefined) {
    const message = `Unexpected argument: ${argument}. Pass a package of the registry with --npm, or one on GitHub with --github`
    return Result.failure(CliFailure.usage('CLI_UNEXPECTED_ARGUMENT', message))
  }
  const request = parsePackageAddOptions(parsed, allowedExternalRoots, host)
  if (request.kind === 'failure') return request
  const loaded = await loadProjectForCommand(request.value, { host, signal })
  if (loaded.kind === 'failure') return loaded
  // Whether the target exists can be told only from the loaded project. Checking it here spares
  // the request for a package that nothing could depend on.
  const refusal = refuseMissingTargetPackage(loaded.value.data.project, request.value.targetPackageId)
  return refusal === undefined ? installRemoteForCommand(loaded.value, request.value, 'add') : Result.failure(refusal)
}

async function installRemoteForCommand(
  loaded: CommandProject,
  { source, versionRange, targetPackageId, pinOnly, projectDir }: PackageAddRequest,
  kind: RemoteInstallRequest['kind'],
): Promise<CliOutcome> {
  const { project, lockEntries } = loaded.data
  // Progress goes to stderr, which keeps it apart from a result that a script reads from stdout.
  console.error(`Adding a dependency to ${targetPackageId} in ${projectLabel(projectDir)}`)
  // With `pinOnly` the dependencies of the package are not fetched along with it, so it is pinned
  // alone.
  const changed = await changeRemotePackage({
    kind,
    project,
    registry: loaded.registry,
    source,
    versionRange,
    targetPackageId,
    lockEntries,
    dependencyClosure: pinOnly ? 'unchanged' : 'fetch',
  })
  if (changed.kind === 'failure') {
    // The project has not been saved at this point. Diagnostics gathered before the failure go
    // along with it, as they may help to explain it.
    const { error, diagnostics } = changed.error
    const message = installRefusalText({ error, project, projectDir })
    const failure = CliFailure.operation('CLI_PACKAGE_INSTALL_FAILED', message)
    return Result.failure({ ...failure, diagnostics: cliDiagnostics(diagnostics) })
  }
  const { project: edited, installedPackageId, lockEntry, dependencyLockEntries } = changed.value.data
  // The entries of the package and of its dependencies go into the same save as the edited
  // project, since a dependency without its pin would not say which version to load.
  const saved = await saveProjectForCommand({
    loaded,
    edited,
    newLockEntries: [lockEntry, ...dependencyLockEntries],
    failureMessage: `Installed ${installedPackageId} but could not save the project`,
  })
  // Both are awaited here because the callback below is synchronous and cannot wait for them.
  const rangeWarnings = await unmetRangeWarnings(project, edited)
  const codeWarnings = await broughtCodeWarnings(project, edited)
  // A failed save passes through without a report. With `pinOnly` the warning about dependencies
  // that were not fetched is left out, as leaving them out is what that option asks for.
  return Result.map(saved, ({ diagnostics, writtenPins }) => {
    // The installed package has its own two lines, so it must not show up again among the others.
    // If `items` brings `base`, `base` alone is listed as also pinned.
    const otherPins = writtenPins.filter(({ packageId }) => packageId !== installedPackageId)
    const pinnedTo = pinText(lockEntry)
    return {
      data: {
        installedPackageId,
        resolvedVersion: lockEntry.version,
        pinnedTo,
        alsoPinned: otherPins.map((pin) => ({
          packageId: pin.packageId,
          resolvedVersion: pin.version,
          pinnedTo: pinText(pin),
        })),
      },
      lines: [
        `${installedPackageId}@${lockEntry.version}`,
        `  pinned to ${pinnedTo}`,
        ...otherPins.map((pin) => `  also pinned ${pin.packageId}@${pin.version} to ${pinText(pin)}`),
      ],
      diagnostics: [
        ...cliDiagnostics(changed.value.diagnostics),
        ...(pinOnly ? [] : unfetchedDependencyWarnings(project, edited)),
        ...rangeWarnings,
        ...codeWarnings,
        ...diagnostics,
      ],
    }
  })
}

/** A package may name others that only its author has: those of a project, or of a folder. */
const unfetchedDependencyWarnings = (before: Project, after: Project): readonly CliDiagnostic[] =>
  detectNewDependenciesNotInProject(before, after).map(({ dependentName, dependencies }) => ({
    severity: 'warning',
    message:
      `"${dependentName}" needs ${dependencies.map(({ packageId }) => packageId).join(', ')}, which the project lacks, and ` +
      'does not say where to fetch that: install it with package add as well, or ask the author where it is',
  }))

/** What the project has already stays as it is, also for new packages that ask for another version of it. */
async function unmetRangeWarnings(before: Project, after: Project): Promise<readonly CliDiagnostic[]> {
  // Only packages that were absent before are examined. If a new `market` asks for `chests` ^1.0.0
  // and the project has 2.0.0, `market` gets the warning and `chests` stays at 2.0.0.
  const faults = after.packages
    .toArray()
    .filter(({ id }) => !before.packages.has(id))
    .flatMap(({ id }) => declaredRangesNotMet(after, id).map((range) => ({ id, range })))
  // Most installations have none of these, and need no words for them.
  return faults.length === 0 ? [] : (await import('./range-warnings.ts')).rangeWarnings(faults, after)
}

/** Who adds a package should know before others open the Unity project. */
async function broughtCodeWarnings(before: Project, after: Project): Promise<readonly CliDiagnostic[]> {
  const brought = broughtCodeBetween(before, after)
  // Adding a package that is there already brings no further code, so the messages need not be
  // imported.
  if (brought.length === 0) return []
  const { translateFindings } = await import('#core/messages/findings/english-findings.ts')
  return brought.map((one) => ({ severity: 'warning', message: foreignCodeLine(one, translateFindings) }))
}

/** What exactly a pin fetches. */
const pinText = (pin: ProjectLockEntry): string =>
  pin.sourceKind === 'npm' ? `${pin.packageName}@${pin.version}` : `${pin.owner}/${pin.repo}@${pin.commitSha}`
