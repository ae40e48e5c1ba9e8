/*
 * Completes an edited project with the remote packages that it lacks, one package at a time. Each
 * round asks for the next missing dependency, resolves it by its pin or its declaration, fetches
 * it, compares the result with what was asked for and puts it into the project. The next round
 * looks at that larger project and so finds what the new package needs. Pins and diagnostics pile
 * up beside it until nothing is missing, or the first failure ends the work.
 */
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { versionRangeAdmits } from '#core/model/package-sources/version-requirement.ts'
import { packagesOpeningReaches } from '#core/model/project/installation/opening-reach.ts'
import { ProjectLock } from '#core/model/project/installation/project-lock.ts'
import {
  type FetchableDependency,
  nextFetchableRemoteDependency,
  type RemoteDependency,
  requestedRemoteLocatorFor,
} from '#core/model/project/installation/remote-fetch-order.ts'
import type { Project } from '#core/model/project/project.ts'
import {
  type ApplicationError,
  type TaggedRecord,
  type TypedValidationError,
  typedValidationError,
} from '#core/values/errors/application-error.ts'
import { type Diagnostic, DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { withInstalledCopy } from './installed-copy.ts'
import type { FetchedPackage, PackageRegistry } from './package-registry.ts'
import { validateRemotePackageFetchConsistency } from './reconcile-remote.ts'

/** "unchanged" fetches nothing that the edit asks for. */
export type DependencyClosurePolicy = 'fetch' | 'unchanged'

type ClosureRequest<Refusal> = {
  readonly before: Project
  /** As the edit left it. */
  readonly project: Project
  readonly registry: PackageRegistry<Refusal>
  /**
   * The pins from before the edit. They choose versions but are not part of the result, which has
   * only pins of packages fetched here.
   */
  readonly lockEntries: readonly ProjectLockEntry[]
  readonly policy?: DependencyClosurePolicy | undefined
}

/** A project with the pins of what was fetched for it. */
type CompletedProject = { readonly project: Project; readonly lockEntries: readonly ProjectLockEntry[] }

/** Fetches what an edit made the project depend on, and all that this needs. What was missing before stays missing. */
export async function fetchDependencyClosure<Refusal extends TaggedRecord = ApplicationError>({
  before,
  project: edited,
  registry,
  lockEntries,
  policy = 'fetch',
}: ClosureRequest<Refusal>): Promise<DiagnosticResult<CompletedProject, Refusal | ApplicationError>> {
  const diagnostics: Diagnostic[] = []
  const recorded: ProjectLockEntry[] = []
  // The edit still goes through, with its dependencies missing and no new pins.
  if (policy === 'unchanged') return DiagnosticResult.success({ project: edited, lockEntries: recorded })
  // Worked out once from the state before the edit and left alone during the loop. It is the
  // measure for what was missing already, so it must not follow the growing project.
  const earlier = { before, reachedBefore: packagesOpeningReaches(before) }
  const lockByPackageId = ProjectLock.entriesByPackageId(lockEntries)
  let project = edited
  // If the edit needs A and A needs B, the first round adds A, the second finds B through it, and
  // the third finds nothing and returns both pins. The project must be replaced before the next
  // round, or the same dependency would be found again.
  for (;;) {
    const missing = nextFetchableRemoteDependency(project, earlier, lockByPackageId)
    if (missing === undefined) return DiagnosticResult.success({ project, lockEntries: recorded }, diagnostics)
    const fetched = await fetchDependency(missing, registry, lockEntries)
    // The diagnostics of earlier rounds go along with the failure. The packages and pins that they
    // fetched do not: the caller gets a whole closure or none.
    if (fetched.kind === 'failure') return DiagnosticResult.withEarlier(fetched, diagnostics)
    diagnostics.push(...fetched.value.diagnostics)
    const { package: pkg, lockEntry } = fetched.value.data
    const added = withInstalledCopy(project, pkg)
    if (added.kind === 'failure') return DiagnosticResult.failure(added.error, diagnostics)
    project = added.value
    recorded.push(lockEntry)
  }
}

async function fetchDependency<Refusal extends TaggedRecord>(
  missing: FetchableDependency,
  registry: PackageRegistry<Refusal>,
  lockEntries: readonly ProjectLockEntry[],
): Promise<DiagnosticResult<FetchedPackage, Refusal | ApplicationError>> {
  const { dependency } = missing
  const pin = pinFor(dependency, lockEntries)
  const resolved = await (pin === undefined ? registry.resolveDeclared(dependency) : registry.resolveLocked(pin))
  if (resolved.kind === 'failure') return DiagnosticResult.failure(notFetched(missing, resolved.error))
  const { version } = resolved.value
  // With a pin that counts, that one alone is handed to the fetch. Otherwise the version has just
  // been resolved, and existing pins of this source at that version are looked up, so that the
  // fetch can be held to them.
  const keepPinned = pin === undefined ? ProjectLock.pinsOfVersionAt(lockEntries, dependency.source, version) : [pin]
  const fetched = await registry.fetchPackage(resolved.value, keepPinned)
  if (fetched.kind === 'failure') {
    // A failed fetch has diagnostics beside its error, unlike a failed resolution, and they are
    // passed on.
    return DiagnosticResult.failure(notFetched(missing, fetched.error.error), fetched.error.diagnostics)
  }
  const { data, diagnostics } = fetched.value
  // What arrived is compared with the requested locator, the resolved version and the id that the
  // dependency declares. This has to come before the package gets into the project.
  const consistent = validateRemotePackageFetchConsistency({
    requested: requestedRemoteLocatorFor(dependency, pin, data.lockEntry),
    version,
    fetched: data,
    expectedId: dependency.packageId,
  })
  return consistent.kind === 'success'
    ? DiagnosticResult.success(data, diagnostics)
    : DiagnosticResult.failure(consistent.error, diagnostics)
}

/** A pin from before the declaration named another source or range does not count. */
const pinFor = (
  { packageId, source, versionRange }: RemoteDependency,
  lockEntries: readonly ProjectLockEntry[],
): ProjectLockEntry | undefined => {
  // A pin 1.4.0 counts for the range ^1.0.0. Once the declaration says ^2.0.0 it no longer does,
  // and the dependency is resolved anew from its declaration. Without a range, a pin of any
  // version from the same source counts.
  const pin = ProjectLock.entryOf(lockEntries, packageId)
  const isMeant =
    pin !== undefined &&
    ProjectLockEntry.matchesRemoteSource(pin, source) &&
    (versionRange === undefined || versionRangeAdmits(versionRange, pin.version))
  return isMeant ? pin : undefined
}

/** Names the dependency, which the user may never have heard of. Other refusals, as a cancellation, concern it less. */
const notFetched = <Refusal extends TaggedRecord>(
  { dependentId, dependency: { packageId } }: FetchableDependency,
  failure: Refusal,
): Refusal | TypedValidationError =>
  failure.kind === 'registryError'
    ? typedValidationError({
        field: 'dependency',
        code: 'packageInstall.dependencyNotFetched',
        context: { dependencyPackageId: packageId, dependedBy: dependentId },
        cause: failure,
      })
    : failure
