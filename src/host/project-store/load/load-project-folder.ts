/**
 * A project is loaded under the same lock as it is saved, inside a read boundary. What stands in its own folder is
 * read whole or the load fails and names every damaged file, because the next save would delete what was left out.
 * Packages from other folders and from the network may be missing. Only opening a project asks the user for folders
 * and fetches packages: while it is open it is read again without either, or a save would wait for them. "Try again"
 * under "Not loaded" does both beside the queue.
 */

import { mkdirSync, realpathSync } from 'node:fs'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { LoadedProject } from '#core/editing/packages/project-commands.ts'
import { type Diagnostic, DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { openAppDataFolder } from '#host/app-data/app-data-folder.ts'
import { errorCode } from '#host/files/error-code.ts'
import { ReadBoundary, type ReadRoot } from '#host/files/read-boundary.ts'
import { cacheRootIn } from '#host/packages/cache/cache-paths.ts'
import { type ProjectLoadDiagnostic, ProjectLoadDiagnostics } from '#host/packages/load-diagnostics.ts'
import { notRead } from '#host/packages/package-folder/folder-rules.ts'
import { lockProject } from '#host/project-store/lock-project.ts'
import type { KnownState } from '#host/project-store/save/known-state.ts'
import {
  describeInterruptedSave,
  detectInterruptedSave,
  type InterruptedSave,
  judgeSaveBackup,
} from '#host/project-store/save/save-backup-state.ts'
import { type LoadProblems, readProject } from './read-project.ts'
import type { RemoteAcquisition } from './remote-dependencies.ts'

export type ProjectLoadOptions = Omit<RemoteAcquisition, 'cacheRoot'> & {
  /** The package cache; that of the application unless given. */
  readonly remoteCacheRoot?: string | undefined
  /** Folders outside the project in which everything may be read. */
  readonly allowedExternalRoots?: readonly string[]
  /** Folders outside the project from which one package each may be read. */
  readonly authorizedExternalPackages?: readonly ReadGrant[]
  /** Throws when the caller has lost its right to the folder. */
  assertAuthorized?(): void
  /** Asked once before anything is read; throws to stop the load. */
  assertReadBoundary?(): void
  /** Learns how the caller has found the project. */
  readonly knownState?: KnownState
}

type ReadGrant = { readonly packageId: string; readonly root: string }

export type ProjectLoadResult = DiagnosticResult<LoadedProject, LoadProblems>

/** Reads a project whole, or says everything that is in the way. Changes nothing in its folder. */
export async function loadProjectFolder(
  projectDir: string,
  catalog: Catalog,
  options: ProjectLoadOptions = {},
): Promise<ProjectLoadResult> {
  options.assertAuthorized?.()
  const folder = canonicalFolder(projectDir)
  if (folder.kind === 'failure') return failedBy(folder.error)
  const canonicalDir = folder.value
  // Looked for again under the lock. Here it spares whoever finds both the riddle of the lock file.
  const interrupted = await detectInterruptedSave(canonicalDir).catch(() => undefined)
  if (interrupted !== undefined) return failedBy(interruptedSaveProblem(canonicalDir, interrupted))

  const lock = await lockProject(canonicalDir, 'load')
  if (lock.kind === 'failure') {
    const { messageKey, params } = lock.error
    return failedBy(ProjectLoadDiagnostics.lockUnavailable([canonicalDir], { messageKey, params }))
  }
  const { knownState } = options
  const load = async (unlisted?: Error) => {
    const loaded = await readFolder(canonicalDir, catalog, options)
    // A load that fails by itself says more.
    return unlisted && loaded.kind === 'success' ? failedBy(notRead(canonicalDir, unlisted)) : loaded
  }
  const { value: result, lockReleaseFailure } = await lock.value.hold(async () => {
    const leftover = findLeftover(canonicalDir)
    if (leftover !== undefined) return failedBy(leftover)
    return knownState ? knownState.whileLoading(canonicalDir, load) : load()
  })
  if (lockReleaseFailure === undefined) return result
  const outcome = result.kind === 'success' ? 'loaded' : 'failed'
  return withWarning(result, ProjectLoadDiagnostics.lockNotReleased(lockReleaseFailure.path, outcome))
}

/**
 * Brings what a project needs from elsewhere into the package cache. It takes no lock, because nobody who saves the
 * project should have to wait for a download; what it reads is of no other use.
 */
export async function fetchDependencies(
  projectDir: string,
  catalog: Catalog,
  options: ProjectLoadOptions,
): Promise<ProjectLoadResult> {
  const folder = canonicalFolder(projectDir)
  return folder.kind === 'failure' ? failedBy(folder.error) : readFolder(folder.value, catalog, options)
}

function canonicalFolder(projectDir: string): Result<string, ProjectLoadDiagnostic> {
  try {
    return Result.success(realpathSync.native(projectDir))
  } catch (error) {
    return Result.failure(
      errorCode(error) === 'ENOENT' ? ProjectLoadDiagnostics.projectMissing(projectDir) : notRead(projectDir, error),
    )
  }
}

const interruptedSaveProblem = (projectDir: string, { messageKey, params }: InterruptedSave): ProjectLoadDiagnostic =>
  ProjectLoadDiagnostics.interruptedSave([projectDir], { messageKey, params })

/** A save may have failed half way between the first look and the lock. */
function findLeftover(projectDir: string): ProjectLoadDiagnostic | undefined {
  try {
    const backups = judgeSaveBackup(projectDir)
    return backups && interruptedSaveProblem(projectDir, describeInterruptedSave(backups))
  } catch (error) {
    return notRead(projectDir, error)
  }
}

async function readFolder(
  projectDir: string,
  catalog: Catalog,
  options: ProjectLoadOptions,
): Promise<ProjectLoadResult> {
  options.assertAuthorized?.()
  options.assertReadBoundary?.()
  const { fetchPinnedRemotePackage, beginUnlockedRemotePackageResolution, knownPins } = options
  const { allowedExternalRoots = [] } = options
  const cacheRoot = options.remoteCacheRoot ?? cacheRootIn(openAppDataFolder())
  if (fetchPinnedRemotePackage || beginUnlockedRemotePackageResolution) makeReadable(cacheRoot)
  const { granted, warnings } = grantedFolders(options.authorizedExternalPackages ?? [])
  const roots: readonly ReadRoot[] = [
    { kind: 'exact', path: cacheRoot },
    ...allowedExternalRoots.map((path): ReadRoot => ({ kind: 'followLink', path })),
    ...Array.from(granted.values(), (path): ReadRoot => ({ kind: 'exact', path })),
  ]
  const read = await ReadBoundary.enter(projectDir, roots, () =>
    readProject({
      projectDir,
      catalog,
      folders: { granted, allowedRoots: allowedExternalRoots },
      acquisition: { cacheRoot, fetchPinnedRemotePackage, beginUnlockedRemotePackageResolution, knownPins },
    }),
  )
  if (read.kind === 'failure') {
    return failedWith({ errors: read.error.errors, warnings: [...warnings, ...read.error.warnings] })
  }
  const { loaded, ...problems } = read.value
  return DiagnosticResult.success(loaded, diagnosticsOf({ ...problems, warnings: [...warnings, ...problems.warnings] }))
}

/** A folder that is missing cannot be read from later. Where none can be made, only packages that are fetched fail. */
function makeReadable(cacheRoot: string): void {
  try {
    mkdirSync(cacheRoot, { recursive: true, mode: 0o700 })
  } catch {}
}

/** The last grant for a package counts. */
function grantedFolders(grants: readonly ReadGrant[]): {
  readonly granted: ReadonlyMap<PackageId, string>
  readonly warnings: readonly ProjectLoadDiagnostic[]
} {
  const granted = new Map<PackageId, string>()
  const warnings: ProjectLoadDiagnostic[] = []
  const ignore = (root: string) =>
    warnings.push(ProjectLoadDiagnostics.schemaMismatch([root], { key: 'readGrantIgnored', params: { path: root } }))
  for (const { packageId, root } of grants) {
    const id = PackageId.create(packageId)
    if (id.kind === 'failure') {
      ignore(root)
      continue
    }
    const earlierRoot = granted.get(id.value)
    if (earlierRoot !== undefined && earlierRoot !== root) ignore(earlierRoot)
    granted.set(id.value, root)
  }
  return { granted, warnings }
}

/** One error and nothing else: nothing was read. */
const failedBy = (error: ProjectLoadDiagnostic): ProjectLoadResult => failedWith({ errors: [error], warnings: [] })

export const failedWith = (problems: LoadProblems): ProjectLoadResult =>
  DiagnosticResult.failure(problems, diagnosticsOf(problems))

function withWarning(result: ProjectLoadResult, warning: ProjectLoadDiagnostic): ProjectLoadResult {
  if (result.kind === 'success') {
    const { data, diagnostics } = result.value
    return DiagnosticResult.success(data, [...diagnostics, toDiagnostic(warning, 'warning')])
  }
  const { errors, warnings } = result.error.error
  return failedWith({ errors, warnings: [...warnings, warning] })
}

const diagnosticsOf = ({ errors, warnings }: LoadProblems): readonly Diagnostic[] => [
  ...errors.map((error) => toDiagnostic(error, 'error')),
  ...warnings.map((warning) => toDiagnostic(warning, 'warning')),
]

function toDiagnostic(problem: ProjectLoadDiagnostic, severity: Diagnostic['severity']): Diagnostic {
  const { kind: code, message, localization } = problem
  if (localization === undefined) return { code, severity, message }
  const { messageKey, params: metadata } = localization
  return { code, severity, message, messageKey, metadata }
}
