/*
 * Adapts a pair of resolve and fetch handlers to the PackageRegistry interface, in two steps.
 * Resolving stores the artifact under a random id and hands out that id with the version;
 * fetchPackage looks the artifact up again, so the id must come from the same registry. Entries
 * are not removed, so one resolution can be fetched repeatedly. Failures of either handler become
 * registry errors.
 */
import { randomUUID } from 'node:crypto'
import type { ResolvedVersion } from '#core/contract/package-channels.ts'
import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import type { PackageRegistry } from '#core/editing/packages/package-registry.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { type Diagnostic, DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { joinMessages } from '#core/values/errors/diagnostic-texts.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import type { ProjectLoadDiagnostic } from '#host/packages/load-diagnostics.ts'
import type { WantedRelease } from './range-resolver.ts'
import type { RemoteArtifact } from './remote/remote-artifact.ts'
import type { RemotePackageHandlers } from './remote-package-access.ts'

/** The registry of a command, which asks the package sources itself. */
export function createDirectPackageRegistry(
  { resolve, fetch }: RemotePackageHandlers,
  signal: AbortSignal = new AbortController().signal,
): PackageRegistry {
  // Keeps the whole artifact by resolution id, as the caller gets only a part of it back.
  const resolutions = new Map<string, RemoteArtifact>()

  // Makes a new id on each call, so resolving one release twice leaves two entries.
  function keep(artifact: RemoteArtifact): ResolvedVersion {
    const resolution = resolvedVersionOf(randomUUID(), artifact)
    resolutions.set(resolution.resolutionId, artifact)
    return resolution
  }
  const resolveWanted = async (wanted: WantedRelease) =>
    Result.mapError(Result.map(await resolve(wanted, signal), keep), registryError)

  return {
    resolveVersion: (source, range) => resolveWanted({ source, range }),
    // A blank range counts as none: "  " trims to an empty string, which || turns into undefined.
    resolveDeclared: ({ packageId, source, versionRange }) =>
      resolveWanted({ source, packageId, range: versionRange?.trim() || undefined }),
    // A lock entry already names its release, so no source is asked and the result is a success.
    resolveLocked: async (lockEntry) => Result.success(keep(lockEntry)),

    async fetchPackage({ resolutionId }, keepPinned) {
      const artifact = resolutions.get(resolutionId)
      // An unknown id is a mistake of the calling code, not a failure of the registry, and is
      // treated as such.
      if (artifact === undefined) return invariantViolation('Invariant violation: only a resolved package is fetched')
      const fetched = await fetch(artifact, { signal, keepPinned })
      if (fetched.kind === 'success') {
        const { warnings, ...found } = fetched.value
        return DiagnosticResult.success(found, warnings.map(warningOf))
      }
      const { errors, warnings } = fetched.error
      const message = joinMessages(errors.map((error) => error.message))
      // The joined message comes after the spread so that it replaces the first error's own, while
      // the reason of the first error stands for them all.
      return DiagnosticResult.failure(registryError({ ...errors[0], message }), warnings.map(warningOf))
    },
  }
}

/** What planning needs to know of a release before it is fetched. */
export const resolvedVersionOf = (resolutionId: string, artifact: RemoteArtifact): ResolvedVersion => ({
  resolutionId,
  version: artifact.version,
  ...(artifact.sourceKind === 'github' && { commitSha: artifact.commitSha }),
})

const registryError = ({ message, reason }: RegistryFailure): ApplicationError =>
  ApplicationError.registryError(message, reason)

/**
 * Without a localization both keys are left out, not set to undefined.
 */
const warningOf = (problem: ProjectLoadDiagnostic): Diagnostic => ({
  ...DiagnosticResult.warning(problem.kind, problem.message),
  ...(problem.localization && {
    messageKey: problem.localization.messageKey,
    metadata: problem.localization.params,
  }),
})
