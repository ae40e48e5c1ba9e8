/*
 * Runs one addition to the open project, from preparing the target package to an outcome that can
 * be committed. The project is first given its target package, then the caller's add function
 * works with a registry that reports progress on each call. What add returns goes through
 * committableOutcome back to the project command. A failure to prepare the target ends the run
 * before the registry is used.
 */
import type { DependencyChange } from '#core/editing/packages/dependency-change.ts'
import type { PackageRegistry } from '#core/editing/packages/package-registry.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { Project } from '#core/model/project/project.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { committableOutcome } from '#ui/shell/registry/dependency-change-result.ts'
import { createIpcPackageRegistry } from '#ui/shell/registry/ipc-package-registry.ts'
import type { Cancelled, OperationFailure } from '#ui/shell/registry/registry-reply.ts'
import { executeAsyncProjectCommand } from '#ui/shell/workspace/async-project-command.ts'
import { type TargetPackage, withTargetPackage } from './target-package.ts'

export type Addition = DependencyChange & { readonly installedPackageId: PackageId }

/** Null when the user has cancelled. */
export type AdditionOutcome = Result<Addition, DisplayError> | null

/** What an addition waits for. */
export type AdditionProgress =
  { readonly kind: 'resolving' } | { readonly kind: 'fetching'; readonly name: string; readonly version: string }

export type AdditionOptions = {
  readonly signal?: AbortSignal
  readonly onProgress?: (progress: AdditionProgress) => void
}

/**
 * What an add function gets to work with. For a new target, project already holds one package more
 * than before does, so that package is part of the measured change.
 */
export type AdditionContext = {
  /** As it was; the change is measured against it. */
  readonly before: Project
  /** With the package that declares the dependency. */
  readonly project: Project
  readonly targetPackageId: PackageId
  readonly lockEntries: readonly ProjectLockEntry[]
  readonly registry: PackageRegistry<OperationFailure>
}

/** Adds packages to the open project in one commit. The caller shows the error. */
export const runAddition = <Added extends Addition>(
  target: TargetPackage,
  { signal: cancelled, onProgress = () => {} }: AdditionOptions,
  add: (context: AdditionContext) => Promise<Result<Added, DisplayError | Cancelled>>,
): Promise<Result<Added, DisplayError> | null> =>
  executeAsyncProjectCommand(async ({ project: before, lockEntries, signal }) => {
    // Nothing is committed here: a new target exists only in the prepared project until the whole
    // addition has succeeded.
    const prepared = withTargetPackage(before, target)
    if (prepared.kind === 'failure') return Result.failure(prepared.error)
    // Listens to the signal that the command hands in, not to the caller's own, which is passed to
    // the command below.
    const outcome = await createIpcPackageRegistry().runOperation(
      (registry) => add({ ...prepared.value, before, lockEntries, registry: reportingRegistry(registry, onProgress) }),
      signal,
    )
    return committableOutcome(outcome)
  }, cancelled && { signal: cancelled })

/**
 * Wraps a registry so that each call is reported and then answered by the wrapped one, with
 * results and refusals unchanged.
 */
function reportingRegistry<Refusal>(
  registry: PackageRegistry<Refusal>,
  onProgress: (progress: AdditionProgress) => void,
): PackageRegistry<Refusal> {
  // The name last resolved, kept for the fetch that follows, which reads just the version number
  // from its argument. Resolve a package and fetch it before resolving the next one, or the
  // progress shows the wrong name.
  let name = ''
  const resolve = <Resolved>(wanted: string, resolving: Promise<Resolved>): Promise<Resolved> => {
    name = wanted
    onProgress({ kind: 'resolving' })
    return resolving
  }
  return {
    // For npm the package name is reported, for other sources the repository without its owner.
    // The request has already been started when the progress is reported, as arguments are
    // evaluated first.
    resolveVersion: (source, range) =>
      resolve(source.kind === 'npm' ? source.packageName : source.repo, registry.resolveVersion(source, range)),
    resolveDeclared: (declaration) => resolve(declaration.packageId, registry.resolveDeclared(declaration)),
    resolveLocked: (lockEntry) => resolve(lockEntry.packageId, registry.resolveLocked(lockEntry)),
    fetchPackage(version, keepPinned) {
      onProgress({ kind: 'fetching', name, version: version.version })
      return registry.fetchPackage(version, keepPinned)
    },
  }
}
