/*
 * Words the refusals of package installation for the command line. A refusal gets its English text
 * first, and then at most one hint that translates the advice into a command or an option.
 * Failures of a registry take a separate path, because their remedy depends on whether the user
 * named the package or it came in as a dependency. The hint functions return undefined when they
 * do not apply, which lets the caller try them in turn.
 */
import { CliFailure } from '#cli/frame/cli-result.ts'
import { DEFAULT_PACKAGE_ID } from '#cli/frame/project/project-options.ts'
import { optionText } from '#cli/frame/shell-word.ts'
import type { InstallField, RegistryFailureReason } from '#core/contract/registry-failure.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import {
  editorRemedy,
  formatRegistryFailureCause,
  isRegistryFailureReason,
} from '#core/messages/packages/registry-failure.ts'
import type { DependencyDeletion } from '#core/model/project/installation/installed-release.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ApplicationError, MessageContext } from '#core/values/errors/application-error.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { updateInWindow } from './read-only-remedy.ts'
import { removalCommand } from './removal-effects.ts'

/** Refuses a package that is to declare a dependency and is not in the project. */
export function refuseMissingTargetPackage(project: Project, targetPackageId: PackageId): CliFailure | undefined {
  if (project.packages.has(targetPackageId)) return undefined
  const message =
    `The project has no package "${targetPackageId}" to add the dependency to (--target-package, default ` +
    `${DEFAULT_PACKAGE_ID}). ${ownPackagesRemedy(project)}`
  return CliFailure.operation('CLI_PACKAGE_INSTALL_FAILED', message)
}

function ownPackagesRemedy(project: Project): string {
  // Read-only packages are left out of the suggestion, since they cannot declare a dependency. The
  // ids come from the loaded project, so what is offered exists there.
  const editable = project.packages.toArray().filter(({ isEditable }) => isEditable)
  return editable.length === 0
    ? 'It has no package of its own that can declare a dependency'
    : `Pass --target-package with one of its own packages: ${editable.map(({ id }) => id).join(', ')}`
}

type Refused = { readonly error: ApplicationError; readonly project: Project; readonly projectDir: string }

/** Why a package was not installed, in English, with the command that does what the refusal advises. */
export function installRefusalText({ error, project, projectDir }: Refused): string {
  // Handled before the general wording because the remedy lists packages of this project, which
  // the error itself does not carry.
  if (error.kind === 'packageNotEditable') {
    return `"${error.packageId}" is read-only and cannot declare a dependency. ${ownPackagesRemedy(project)}`
  }
  // The first hint that is not undefined wins, so a refusal never ends in two pieces of advice.
  const hint =
    installRefusalCliHint(error) ?? dependencyDeletionCliHint(error, projectDir) ?? updateHint(error, project)
  const text = refusalText(error)
  return hint === undefined ? text : `${text} ${hint}`
}

/** What brings in another release than the installed one. */
function updateHint(error: ApplicationError, project: Project): string | undefined {
  // This hint belongs to one validation code; the other errors leave here without one.
  if (error.kind !== 'validationError' || error.code !== 'remotePackage.installedPackageUnsatisfied') return undefined
  // The context value is parsed again rather than assumed to be an id; if that fails, the hint is
  // dropped and the refusal text still stands.
  const installed = PackageId.create(error.context?.dependencyPackageId)
  if (installed.kind === 'failure') return undefined
  const dependencyPackageId = installed.value
  // The update has to be made on a package that declares the dependency directly and can be
  // edited. The first such package is used, even if several qualify.
  const dependent = project.dependencyGraph.getDirectDependents(dependencyPackageId).find((pkg) => pkg.isEditable)
  if (dependent === undefined) return undefined
  return `${updateInWindow({ targetPackageId: dependent.id, dependencyPackageId })} does that`
}

function refusalText(error: ApplicationError): string {
  if (error.kind === 'registryError') return registryFailureText(error, 'named')
  const { headline, details } = errorWordingIn({ translations: translateEnglish }).errorParts(error)
  // A dependency that could not be fetched wraps the registry failure as its cause. The headline
  // is kept, but the usual details give way to the text of that cause, worded as for a dependency.
  const isDependencyLost = error.kind === 'validationError' && error.code === 'packageInstall.dependencyNotFetched'
  return [headline, ...(isDependencyLost ? [registryFailureText({ ...error.cause }, 'dependency')] : details)].join(' ')
}

/** No option says where a dependency comes from, so that none can mend it. */
function registryFailureText({ reason, message }: MessageContext, fetched: 'named' | 'dependency'): string {
  // The host names the setting that is wrong.
  if (!isRegistryFailureReason(reason) || reason.kind === 'registryNotSet') return String(message)
  const cause = formatRegistryFailureCause(translateEnglish, reason)
  // Undefined means that no option can mend this failure, and the remedy shared with the editor is
  // used instead.
  const byOption = optionRemedy(reason)
  if (byOption === undefined) {
    // Which host it was, and whether its name, its certificate or a proxy stands in the way.
    const details = reason.kind === 'unreachable' && typeof message === 'string' ? ` Details: ${message}` : ''
    return `${cause} ${editorRemedy(translateEnglish, reason)}${details}`
  }
  // The option remedy is added only for the package named on the command line. For a dependency
  // the cause stands alone, since changing --npm or --github would not affect where it comes from.
  return fetched === 'named' ? `${cause} ${byOption}` : cause
}

/**
 * Owner, repo and subdirectory share one option because --github takes them as a single value,
 * <owner>/<repo>/<subdirectory>. The Record type makes the compiler demand an entry for a newly
 * added InstallField.
 */
const OPTION_OF_FIELD: Readonly<Record<InstallField, string>> = {
  packageName: 'npm',
  owner: 'github',
  repo: 'github',
  subdirectory: 'github',
  commitSha: 'commit',
  versionRange: 'version-range',
}

/** What to change in the command line, where the window would name a field; nothing for all other failures. */
function optionRemedy(reason: RegistryFailureReason): string | undefined {
  // The kinds without an option are listed one by one instead of falling to the default. A new
  // kind then fails to compile at assertNever until someone decides which group it belongs to.
  switch (reason.kind) {
    case 'invalidInput':
      return `Correct --${OPTION_OF_FIELD[reason.field]}.`
    case 'packageNotFound':
      return `Check --${reason.registry}: it may be misspelled, or the package may be private.`
    case 'noVersionSatisfies':
      return 'Pass another --version-range, or leave it out.'
    case 'commitVersionOutsideRange':
      return `Pass a --version-range that includes ${reason.version}, or leave it out.`
    case 'noPackageJson':
      // With a commit the user named, the folder or an unpushed commit may be at fault. Otherwise
      // the likely gap is the subdirectory, so its full form is shown.
      return reason.commitOrigin === 'named'
        ? 'Check the folder in --github, and that the commit has been pushed.'
        : 'Name the folder that holds the package too: --github <owner>/<repo>/<subdirectory>.'
    case 'cancelled':
    case 'httpStatus':
    case 'packageIdNotInRepository':
    case 'rateLimited':
    case 'registryNotSet':
    case 'timedOut':
    case 'unreachable':
    case 'upstreamInvalid':
    case 'varnVersionUnsupported':
      return undefined
    default:
      return assertNever(reason)
  }
}

/** The command that uses the installed package, as the refusal advises. */
function installRefusalCliHint(refusal: DisplayError): string | undefined {
  // The refusal may be an error made for display, so the application error is taken out of it
  // first. Without a validation error that has a context there are no values to build a command
  // from.
  const error = DisplayError.applicationError(refusal)
  if (error?.kind !== 'validationError' || error.context === undefined) return undefined
  const { lockedVersion, installedLocation, installedOwner, requestedRange } = error.context
  switch (error.code) {
    case 'remotePackage.lockConflict':
      // The hint quotes the locked version, so without one it would have nothing to say.
      if (lockedVersion === undefined) return undefined
      return (
        'In the CLI, using the one the project has is the same package add without --version-range, or with a ' +
        `--version-range that includes ${lockedVersion}`
      )
    case 'remotePackage.reuseSourceConflict':
    case 'localPackage.sourceKindConflict': {
      // The advice to add the installed source holds only when read-only packages keep it. The
      // location must also be a string, because it is put into the command.
      if (error.detail?.kind !== 'keptByReadOnlyPackages' || typeof installedLocation !== 'string') return undefined
      // The owner decides the option: an installed package that has none is named with --npm, one
      // that has an owner with --github.
      const source = optionText(installedOwner === undefined ? 'npm' : 'github', installedLocation)
      // Mentioned only if the refused command asked for a range, since otherwise there is none to
      // leave out.
      const range = requestedRange === undefined ? '' : ' and without --version-range'
      return `In the CLI, that is package add ${source} with the same --target-package${range}`
    }
    default:
      return undefined
  }
}

/** The commands that take back what keeps the installed package in the project. */
function dependencyDeletionCliHint(refusal: DisplayError, projectDir: string): string | undefined {
  const error = DisplayError.applicationError(refusal)
  if (error?.kind !== 'validationError' || error.context === undefined) return undefined
  const { detail } = error
  if (detail?.kind !== 'dependencyDeletions' || !Array.isArray(detail.deletions)) return undefined
  // The list comes from the error's detail with no checked element type, so each entry passes the
  // guard before a command is built from it. One deletion reads "deleting that dependency is A",
  // two read "deleting those dependencies is A and B".
  const commands = detail.deletions.filter(isDependencyDeletion).map((removal) => removalCommand(removal, projectDir))
  const subject = commands.length === 1 ? 'that dependency' : 'those dependencies'
  return `In the CLI, deleting ${subject} is ${commands.join(' and ')}`
}

/**
 * Both ids must parse as package ids, because they end up in a command that the user is told to
 * run.
 */
const isDependencyDeletion = (value: unknown): value is DependencyDeletion =>
  isPlainObject(value) &&
  PackageId.create(value.targetPackageId).kind === 'success' &&
  PackageId.create(value.dependencyPackageId).kind === 'success'
