/*
 * Prepares a host package so that it can change rows of another package, and remembers the outcome
 * per project. The command names the host and the route to the source; the host is validated, then
 * gets the dependencies it needs. Both the direct call and the package command go through the same
 * cache, so asking first and editing later on the same project does the work once. Failures of the
 * hosting step are translated into application errors.
 */
import { projectCanonicalTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import { type EditablePackage, validateEditableTargetPackage } from '#core/model/packages/editable-package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { ensureHostingDependencies, type HostingFailure } from './hosting-dependencies.ts'
import type { SourceRoute } from './hosting-route.ts'

/** Lets a package change rows of another one. Plain data, for the journal keeps it. */
export type EnsureCommand = {
  readonly hostPackageId: PackageId
  readonly sourceRoute: SourceRoute
  /** Whose rows are changed. */
  readonly rowPackageId?: PackageId
}

type EnsuredHost = Result<EditablePackage, ApplicationError>

/**
 * Keyed weakly by the project revision, so entries can go when the revision does. The inner key is
 * the command as JSON: an absent and an undefined row package give the same text, while fields in
 * another order merely cause a second computation. Failures are remembered too, so the result must
 * depend on nothing but project and command.
 */
const hostsOfProject = new WeakMap<Project, Map<string, EnsuredHost>>()

/**
 * The host with all that it needs; the same revision when it has that already. What is remembered for the project that
 * a page shows counts for the edit too.
 */
export const ensureMasterDataEditing = ({
  command,
  project,
}: {
  readonly command: EnsureCommand
  readonly project: Project
}): EnsuredHost =>
  cachedComputeTwoLevel(hostsOfProject, project, JSON.stringify(command), () => ensuredHost(command, project))

function ensuredHost(command: EnsureCommand, project: Project): EnsuredHost {
  const { hostPackageId, sourceRoute: route, rowPackageId } = command
  // Must come before the dependencies, which are added to the validated, editable form of the
  // host.
  const host = validateEditableTargetPackage(project, hostPackageId)
  if (host.kind === 'failure') return Result.failure(toApplicationError(host.error))
  return Result.mapError(ensureHostingDependencies({ project, host: host.value, route, rowPackageId }), (failure) =>
    hostingError(failure, command, project),
  )
}

/** The same as an edit of the host. */
export const ensureEditing =
  (command: EnsureCommand): PackageCommand<undefined, ApplicationError> =>
  ({ project }) =>
    Result.map(ensureMasterDataEditing({ command, project }), (edit) => ({ edit, result: undefined }))

function hostingError(
  failure: HostingFailure,
  { hostPackageId, sourceRoute: { direct: source, canonical: expected } }: EnsureCommand,
  project: Project,
): ApplicationError {
  switch (failure.kind) {
    case 'routeRefused': {
      const { failure: refusal } = failure
      // Only a mismatch has an actual identity to show beside the expected one, hence an error of
      // its own.
      if (refusal.kind === 'sourceMismatch') {
        const code = 'directSourceIdentityMismatch'
        return typedValidationError({ code, cause: { kind: code, source, expected, actual: refusal.actual } })
      }
      // A missing source is named by the type that the route points to directly; other refusals
      // name the canonical type.
      const { domainTypeId } = refusal.kind === 'sourceMissing' ? source : expected
      return ApplicationError.unresolvedImport({ typeLabel: projectCanonicalTypeLabel(project, domainTypeId) })
    }
    // The kind of the failure doubles as the error code, so renaming a kind here changes the code
    // as well.
    case 'rowPackageMissing':
    case 'dependencyDependsOnHost':
      return typedValidationError({ code: failure.kind, cause: { ...failure, hostPackageId, source } })
    default:
      return assertNever(failure)
  }
}
