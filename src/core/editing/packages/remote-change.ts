/**
 * An installation is planned on the project value, with a `PackageRegistry` that reaches the sources. It takes the
 * package in or refuses it, lets the target declare it, fetches what that newly needs and lets go what nobody needs
 * any more. Nothing is written before the project is saved with the new pins.
 */

import type { ResolvedVersion } from '#core/contract/package-channels.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import {
  type GitHubPackageLocator,
  gitHubLocator,
  type RemotePackageLocator,
} from '#core/model/package-sources/remote-package-locator.ts'
import { versionRangeAdmits } from '#core/model/package-sources/version-requirement.ts'
import { validateEditableTargetPackage } from '#core/model/packages/editable-package.ts'
import { withUnreachedPackagesRemoved } from '#core/model/project/installation/opening-reach.ts'
import { lockRecordsRequestedArtifact, ProjectLock } from '#core/model/project/installation/project-lock.ts'
import {
  type RemoteDependency,
  requestedRemoteLocatorFor,
} from '#core/model/project/installation/remote-fetch-order.ts'
import type { Project } from '#core/model/project/project.ts'
import { ApplicationError, type TaggedRecord, typedValidationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type DependencyClosurePolicy, fetchDependencyClosure } from './dependency-closure.ts'
import { attachDependencyToTargetPackage } from './dependency-declaration.ts'
import { refuseNewDependencyCycle } from './install-refusals.ts'
import type { FetchedPackage, PackageRegistry } from './package-registry.ts'
import {
  checkInstalledPackageSatisfies,
  reconcileRemotePackage,
  validateRemotePackageFetchConsistency,
} from './reconcile-remote.ts'

/**
 * `Refusal` is the registry's own kind of error; it is passed through unchanged beside the
 * application errors raised here.
 */
type RemoteRequest<Refusal> = {
  readonly project: Project
  readonly registry: PackageRegistry<Refusal>
  /**
   * The pins in force before the change. They are read, not altered; new pins come back in the
   * result.
   */
  readonly lockEntries: readonly ProjectLockEntry[]
  /** The package that declares the dependency. */
  readonly targetPackageId: PackageId
  readonly dependencyClosure?: DependencyClosurePolicy | undefined
}

export type RemoteInstallRequest<Refusal = ApplicationError> = RemoteRequest<Refusal> & {
  /** "reinstall" replaces what is installed, also when it came from elsewhere. */
  readonly kind: 'add' | 'reinstall'
  /**
   * For GitHub it may name a commit, in any letter case.
   */
  readonly source: RemotePackageLocator
  /**
   * Blank counts as absent. An absent range leaves the range that the target already declares for
   * this source, if there is one.
   */
  readonly versionRange?: string | undefined
  /** Unknown to somebody who enters a source. */
  readonly packageId?: PackageId | undefined
}

type RangeChangeRequest<Refusal = ApplicationError> = RemoteRequest<Refusal> & {
  readonly kind: 'changeRange'
  readonly packageId: PackageId
  /**
   * Unlike in an installation, an absent range does not keep the declared one: the new declaration
   * then has no range at all.
   */
  readonly versionRange?: string | undefined
}

export type RemoteUpdateRequest<Refusal = ApplicationError> = RemoteRequest<Refusal> & {
  readonly kind: 'update'
  /**
   * The target has to declare this package already, from a remote source.
   */
  readonly packageId: PackageId
  /** Spares the question for the newest commit. */
  readonly knownDefaultBranchHead?: GitHubPackageLocator | undefined
}

/**
 * A plan that has not been saved. The pins come separately from the project, so whoever saves it
 * has to pass them on too, or the new packages end up without lock entries.
 */
export type RemoteChange = {
  readonly project: Project
  readonly installedPackageId: PackageId
  /** Pins the installed package. */
  readonly lockEntry: ProjectLockEntry
  /** Pin what was fetched along with it. */
  readonly dependencyLockEntries: readonly ProjectLockEntry[]
}

/**
 * An update that finds nothing newer carries no project, so callers have to look at `kind` before
 * they take one.
 */
export type RemoteUpdate =
  /** Without a previous version for a package that was missing and had no pin. */
  | (RemoteChange & { readonly kind: 'updated'; readonly previousVersion?: string | undefined })
  | { readonly kind: 'alreadyCurrent'; readonly version: string }

type Outcome<Change, Refusal> = Promise<DiagnosticResult<Change, Refusal | ApplicationError>>

/** Installs a package from the registry or from GitHub, or another version of it. */
export function changeRemotePackage<Refusal extends TaggedRecord = ApplicationError>(
  request: RemoteInstallRequest<Refusal> | RangeChangeRequest<Refusal>,
): Outcome<RemoteChange, Refusal>
/**
 * Separate signatures let those who install or change a range receive a `RemoteChange` directly,
 * while only an update has to tell "updated" from "alreadyCurrent".
 */
export function changeRemotePackage<Refusal extends TaggedRecord = ApplicationError>(
  request: RemoteUpdateRequest<Refusal>,
): Outcome<RemoteUpdate, Refusal>
export async function changeRemotePackage<Refusal extends TaggedRecord>(
  request: RemoteInstallRequest<Refusal> | RangeChangeRequest<Refusal> | RemoteUpdateRequest<Refusal>,
): Outcome<RemoteChange | RemoteUpdate, Refusal> {
  // Comes before any lookup, so a target that cannot be edited costs no request to a source.
  const target = validateEditableTargetPackage(request.project, request.targetPackageId)
  if (target.kind === 'failure') return DiagnosticResult.failure(toApplicationError(target.error))
  switch (request.kind) {
    case 'add':
    case 'reinstall':
      return installRequested(request)
    case 'changeRange':
      return changeRange(request)
    case 'update':
      return update(request)
    default:
      // Keeps the switch complete: a further request kind without a case of its own would not
      // compile.
      return assertNever(request)
  }
}

async function installRequested<Refusal extends TaggedRecord>(
  request: RemoteInstallRequest<Refusal>,
): Outcome<RemoteChange, Refusal> {
  const { registry, lockEntries, kind: mode } = request
  // Later comparisons with pinned commits are exact, so a commit in capitals would otherwise look
  // like a different one.
  const source = withLoweredCommit(request.source)
  const versionRange = normalizedRange(source, request.versionRange)
  // From here on the helpers see the normalized source and range, not the raw ones from the
  // request.
  const wanted = { ...request, source, versionRange }
  // "reinstall" skips the pins on purpose and resolves the source anew, as it is meant to replace
  // what is there.
  const pinned = mode === 'add' ? reusablePin(wanted) : Result.success(undefined)
  if (pinned.kind === 'failure') return DiagnosticResult.failure(pinned.error)
  const pin = pinned.value
  // The requester's id goes before the pin's. If neither exists, the id is known only after the
  // fetch, and no id is expected.
  const expectedId = request.packageId ?? pin?.packageId
  // Finds a conflicting declaration before anything is fetched. Only the failure is used here; the
  // declaration itself is worked out again below, with the id of the fetched package.
  const early = expectedId === undefined ? undefined : declarationForAdd(wanted, expectedId)
  if (early?.kind === 'failure') return DiagnosticResult.failure(early.error)
  // A pin fixes the version, even when a newer one is out. Without a pin, the requested range goes
  // before the declared one.
  const resolved = await (pin === undefined
    ? registry.resolveVersion(source, versionRange ?? declaredRangeOf(wanted))
    : registry.resolveLocked(pin))
  if (resolved.kind === 'failure') return DiagnosticResult.failure(resolved.error)
  // Lets an addition hand the existing pins of the resolved version to the fetch; a reinstallation
  // passes none, so no old pin holds it back.
  const keepPinned = mode === 'add' ? ProjectLock.pinsOfVersionAt(lockEntries, source, resolved.value.version) : []
  const fetched = await fetchRemote({ registry, resolved: resolved.value, keepPinned, expectedId, requested: source })
  if (fetched.kind === 'failure') return fetched
  const { data, diagnostics } = fetched.value
  // Needed even after the early check, because for a request without an id this is the first time
  // that the package is known by id.
  const declaration = declarationForAdd(wanted, data.package.id)
  if (declaration.kind === 'failure') return DiagnosticResult.failure(declaration.error, diagnostics)
  // `requestedRange` is the range of the request alone; a range taken from the declaration for the
  // lookup is not reported as requested.
  const installed = { fetched: data, declaration: declaration.value, mode, requestedRange: versionRange }
  // Puts the warnings of the main fetch ahead of those that the dependencies add, also when
  // finishing fails.
  return DiagnosticResult.withEarlier(await finishRemoteChange(request, installed), diagnostics)
}

/**
 * Leaves out the registry, so the helpers that take it decide from the project and its pins
 * without any lookup.
 */
type WantedPackage = Omit<RemoteInstallRequest<unknown>, 'registry' | 'dependencyClosure'>

/**
 * What the project has of the source, or had and still pins, is not looked up anew: a second package could otherwise
 * not use it once a newer version is out.
 */
function reusablePin(wanted: WantedPackage): Result<ProjectLockEntry | undefined, ApplicationError> {
  const { project, targetPackageId, lockEntries, source, versionRange, packageId } = wanted
  // The commit is set aside to find the pins. Otherwise an installed package at another commit
  // would be overlooked here, instead of being refused by `checkInstalledPackageSatisfies`.
  const anyCommit = source.kind === 'npm' ? source : gitHubLocator({ ...source, commitSha: undefined })
  const pins = lockEntries.filter(
    (entry) =>
      (packageId === undefined || entry.packageId === packageId) && lockRecordsRequestedArtifact(anyCommit, entry),
  )
  // The first pin with an installed package from this source decides: its failure is returned at
  // once, without a look at further pins. Pins whose package is absent or comes from elsewhere are
  // skipped.
  for (const pin of pins) {
    const installed = project.getPackage(pin.packageId)
    if (installed === undefined || !PackageSource.equals(installed.source, source)) continue
    const request = { project, targetPackageId, installed, pin, lockEntries, source, versionRange }
    return Result.map(checkInstalledPackageSatisfies(request), () => pin)
  }
  // For a package that is pinned but not installed, commit and range have to fit now. A misfit is
  // no refusal: with a pin at 1.0.0 and a request for "^2.0.0" nothing is found, and the version
  // is resolved anew.
  const absent = pins.find(
    (pin) =>
      !project.packages.has(pin.packageId) &&
      lockRecordsRequestedArtifact(source, pin) &&
      (versionRange === undefined || versionRangeAdmits(versionRange, pin.version)),
  )
  return Result.success(absent)
}

/** A request that names neither range nor commit leaves the target's declaration, which the package has to meet. */
function declaredRangeOf({ project, targetPackageId, source, packageId }: WantedPackage): string | undefined {
  // A repository can hold several packages, each with a range of its own.
  if (source.kind === 'github' && (source.commitSha !== undefined || packageId === undefined)) return undefined
  // Without a `packageId` the source alone selects the declaration; with one, both have to match.
  // No match gives undefined, which leaves the lookup without a range.
  return project
    .getPackage(targetPackageId)
    ?.dependencies.find(
      (declared) =>
        PackageSource.equals(declared.source, source) && (packageId ?? declared.packageId) === declared.packageId,
    )?.versionRange
}

/** What the target declares after the request. */
function declarationForAdd(
  { kind, project, targetPackageId, source, versionRange }: WantedPackage,
  packageId: PackageId,
): Result<PackageDependency, ApplicationError> {
  const requested = remoteDeclaration(packageId, source, versionRange)
  const declared = project.getPackage(targetPackageId)?.dependencies.get(packageId)
  if (declared === undefined) return Result.success(requested)
  // With the same source, a declared "^1.0.0" survives a request without a range, and a request
  // for "^2.0.0" replaces it.
  if (PackageSource.equals(declared.source, source)) {
    return Result.success(versionRange === undefined ? declared : requested)
  }
  // Only a reinstallation may move the declaration to another source; an addition would otherwise
  // silently redirect a dependency that the target already has.
  return kind === 'reinstall' ? Result.success(requested) : declaredElsewhere(targetPackageId, packageId)
}

const declaredElsewhere = (targetPackageId: PackageId, dependencyPackageId: PackageId) =>
  Result.failure(
    typedValidationError({
      field: 'dependency',
      code: 'remotePackage.dependencyConflict',
      context: { package: targetPackageId, dependencyPackageId },
    }),
  )

function remoteDeclaration(
  packageId: PackageId,
  source: RemotePackageLocator,
  versionRange: string | undefined,
): RemoteDependency {
  // A GitHub declaration names just owner and repository. A requested commit is dropped here and
  // lives on only in the pin.
  const declaredSource: RemoteDependency['source'] =
    source.kind === 'npm' ? source : { kind: 'github', owner: source.owner, repo: source.repo }
  // Without a range the key is left out altogether, instead of being present with an undefined
  // value.
  return { packageId, source: declaredSource, ...(versionRange !== undefined && { versionRange }) }
}

/** The declaration of the target that an update or another range is for. */
function remoteDeclarationOf(
  { project, targetPackageId }: RemoteRequest<unknown>,
  packageId: PackageId,
): Result<RemoteDependency, ApplicationError> {
  const declared = project.getPackage(targetPackageId)?.dependencies.get(packageId)
  // An update or a range change does not create a dependency; it needs one to start from.
  if (declared === undefined) return Result.failure(ApplicationError.notFound('Dependency', packageId))
  // A dependency that is not remote has no versions to look up, so it is refused with the same
  // conflict as one declared elsewhere.
  return PackageSource.isRemote(declared.source)
    ? Result.success(remoteDeclaration(packageId, declared.source, declared.versionRange))
    : declaredElsewhere(targetPackageId, packageId)
}

async function changeRange<Refusal extends TaggedRecord>(
  request: RangeChangeRequest<Refusal>,
): Outcome<RemoteChange, Refusal> {
  const declared = remoteDeclarationOf(request, request.packageId)
  if (declared.kind === 'failure') return DiagnosticResult.failure(declared.error)
  const { packageId, source } = declared.value
  // Replaces the declared range and does not narrow it.
  const declaration = remoteDeclaration(packageId, source, normalizedRange(source, request.versionRange))
  // Looks up the version even if the installed one already lies in the new range, so the result
  // can be newer or older than what is there. With "<1", 0.9.0 takes the place of 1.0.0.
  const resolved = await request.registry.resolveDeclared(declaration)
  if (resolved.kind === 'failure') return DiagnosticResult.failure(resolved.error)
  return installDeclared(request, declaration, resolved.value)
}

async function update<Refusal extends TaggedRecord>(
  request: RemoteUpdateRequest<Refusal>,
): Outcome<RemoteUpdate, Refusal> {
  const { project, registry, lockEntries, packageId, knownDefaultBranchHead: head } = request
  const declared = remoteDeclarationOf(request, packageId)
  if (declared.kind === 'failure') return DiagnosticResult.failure(declared.error)
  const declaration = declared.value
  // The known head can stand in only for a declaration without a range from the same source. With
  // a range, the range has to choose the version, which the head need not meet.
  const isHeadMeant =
    head !== undefined && declaration.versionRange === undefined && PackageSource.equals(head, declaration.source)
  const resolved = await (isHeadMeant ? registry.resolveVersion(head) : registry.resolveDeclared(declaration))
  if (resolved.kind === 'failure') return DiagnosticResult.failure(resolved.error)
  const installed = project.getPackage(packageId)
  const pin = ProjectLock.entryOf(lockEntries, packageId)
  const { version, commitSha } = resolved.value
  // A branch can move without a new version.
  const installedCommit = pin?.sourceKind === 'github' ? pin.commitSha : undefined
  // A commit that is unknown on either side does not count as a difference, so version and source
  // then decide alone. If version 1.0.0 is installed and pinned at one commit and the lookup names
  // another, the package is not current. One that is not installed is never current, even with a
  // pin.
  const isCurrent =
    installed !== undefined &&
    PackageSource.equals(installed.source, declaration.source) &&
    installed.version === version &&
    (commitSha === undefined || installedCommit === undefined || commitSha === installedCommit)
  // Returns before any fetch, so asking for an update that does not exist leaves project and pins
  // alone.
  if (isCurrent) return DiagnosticResult.success({ kind: 'alreadyCurrent', version })
  const changed = await installDeclared(request, declaration, resolved.value)
  if (changed.kind === 'failure') return changed
  const { data, diagnostics } = changed.value
  // For a package that is not installed, the version of its pin is reported instead.
  const previousVersion = installed?.version ?? pin?.version
  return DiagnosticResult.success({ ...data, kind: 'updated', previousVersion }, diagnostics)
}

/**
 * The common end of an update and a range change: both have a declaration and a resolved version,
 * and differ only in how they got them.
 */
async function installDeclared<Refusal extends TaggedRecord>(
  request: RangeChangeRequest<Refusal> | RemoteUpdateRequest<Refusal>,
  declaration: RemoteDependency,
  resolved: ResolvedVersion,
): Outcome<RemoteChange, Refusal> {
  const { registry, packageId } = request
  const fetched = await fetchRemote({
    registry,
    resolved,
    keepPinned: [],
    expectedId: packageId,
    // The declaration lacks the details of the artifact, so the locator to check against is
    // completed from the fetched lock entry.
    requested: ({ lockEntry }) => requestedRemoteLocatorFor(declaration, undefined, lockEntry),
  })
  if (fetched.kind === 'failure') return fetched
  const { data, diagnostics } = fetched.value
  // In the mode "changeVersion" a copy from the same source is replaced, while one from elsewhere
  // leads to a refusal.
  const installed = {
    fetched: data,
    declaration,
    mode: 'changeVersion',
    requestedRange: declaration.versionRange,
  } as const
  return DiagnosticResult.withEarlier(await finishRemoteChange(request, installed), diagnostics)
}

type RemoteFetchRequest<Refusal> = {
  readonly registry: PackageRegistry<Refusal>
  readonly resolved: ResolvedVersion
  readonly keepPinned: readonly ProjectLockEntry[]
  /**
   * Undefined turns off the check of the id; the other checks still apply.
   */
  readonly expectedId: PackageId | undefined
  /** A function where the folder in the repository is known only from what was fetched. */
  readonly requested: RemotePackageLocator | ((fetched: FetchedPackage) => RemotePackageLocator)
}

async function fetchRemote<Refusal extends TaggedRecord>({
  registry,
  resolved,
  keepPinned,
  expectedId,
  requested,
}: RemoteFetchRequest<Refusal>): Outcome<FetchedPackage, Refusal> {
  const result = await registry.fetchPackage(resolved, keepPinned)
  if (result.kind === 'failure') return result
  const { data: fetched, diagnostics } = result.value
  // Every fetch of a requested package passes this check before it touches the project, so
  // reconciliation can rely on package and lock entry belonging together.
  const consistent = validateRemotePackageFetchConsistency({
    requested: typeof requested === 'function' ? requested(fetched) : requested,
    version: resolved.version,
    fetched,
    expectedId,
  })
  // On success the registry's result is returned as it came, warnings included; on failure the
  // warnings go along with the refusal.
  return consistent.kind === 'success' ? result : DiagnosticResult.failure(consistent.error, diagnostics)
}

type FetchedChange = {
  readonly fetched: FetchedPackage
  /** Of the target, from now on. */
  readonly declaration: PackageDependency
  readonly mode: 'add' | 'reinstall' | 'changeVersion'
  /**
   * Has to be given, if only as undefined, so that no caller forgets it.
   */
  readonly requestedRange: string | undefined
}

async function finishRemoteChange<Refusal extends TaggedRecord>(
  { project: before, registry, lockEntries, targetPackageId, dependencyClosure }: RemoteRequest<Refusal>,
  { fetched, declaration, mode, requestedRange }: FetchedChange,
): Outcome<RemoteChange, Refusal> {
  // Takes the package in and then lets the target declare it; a refused package skips the second
  // step. `before` itself is kept, as the later steps compare with it.
  const attached = Result.flatMap(
    reconcileRemotePackage({ project: before, lockEntries, fetched, mode, requestedRange }),
    (installed) => attachDependencyToTargetPackage(installed, targetPackageId, declaration),
  )
  if (attached.kind === 'failure') return DiagnosticResult.failure(attached.error)
  // Receives the project from before and after the change, so that only what became missing
  // through it is fetched. A dependency that the project lacked already stays missing.
  const completed = await fetchDependencyClosure({
    before,
    project: attached.value,
    registry,
    lockEntries,
    policy: dependencyClosure,
  })
  if (completed.kind === 'failure') return completed
  const { data, diagnostics } = completed.value
  // Has to follow the fetch, since only then is it settled what the new release needs. If shop
  // 1.0.0 needed chat and 1.1.0 does not, chat goes here.
  const { project } = withUnreachedPackagesRemoved(before, data.project)
  const { id: installedPackageId } = fetched.package
  const edge = { packageId: targetPackageId, dependencyPackageId: installedPackageId }
  // Checked on the completed project, because the cycle may run through packages that were only
  // just fetched: adding shop to event fails when shop depends on event.
  const accepted = refuseNewDependencyCycle(before, project, edge)
  if (accepted.kind === 'failure') return DiagnosticResult.failure(accepted.error, diagnostics)
  // Drops the pins of fetched packages that are no longer in the project after the removal above.
  const dependencyLockEntries = data.lockEntries.filter(({ packageId }) => project.packages.has(packageId))
  const change = { project, installedPackageId, lockEntry: fetched.lockEntry, dependencyLockEntries }
  return DiagnosticResult.success(change, diagnostics)
}

/** Manifests write no range and "*" alike, but for GitHub, where only a range asks for a tag. */
function normalizedRange({ kind }: PackageSource, versionRange: string | undefined): string | undefined {
  // Trims first, so " ^1.0.0 " becomes "^1.0.0" and a range of spaces becomes undefined. "*"
  // becomes undefined for npm but stays for GitHub.
  const range = versionRange?.trim() ?? ''
  return range === '' || (range === '*' && kind !== 'github') ? undefined : range
}

/** Pins name commits in small letters. */
const withLoweredCommit = (source: RemotePackageLocator): RemotePackageLocator =>
  source.kind === 'github' && source.commitSha !== undefined
    ? { ...source, commitSha: source.commitSha.toLowerCase() }
    : source
