import type { Catalog } from '#core/catalog/catalog.ts'
import { SAVE_WARNING_CODES } from '#core/contract/failure-kinds.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { ProjectLock } from '#core/model/project/installation/project-lock.ts'
import { Project } from '#core/model/project/project.ts'
import { ProjectDiagnostics, RowIdWarning } from '#core/rows/identity/findings/identity-diagnostics.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { type Diagnostic, DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { namespacePrefixOf } from './namespace-prefix.ts'

/** Where projects are kept: folders for a command, the host for a window. `id` is what it knows a project by. */
export type ProjectRepository<Refusal = ApplicationError> = {
  load(id: string, catalog: Catalog): Promise<DiagnosticResult<LoadedProject, Refusal>>
  save(
    id: string,
    project: Project,
    lockEntries: readonly ProjectLockEntry[],
  ): Promise<DiagnosticResult<undefined, Refusal>>
}

export type LoadedProject = {
  readonly project: Project
  /** The pins in force. */
  readonly lockEntries: readonly ProjectLockEntry[]
  /** When the package cache fetched a remote package; ISO 8601. */
  readonly remoteCacheFetchedAtByPackageId: ReadonlyMap<PackageId, string>
  /** The next save writes other pins than the lock file holds. */
  readonly hasUnsavedLockEntries: boolean
}

type InRepository<Refusal> = { readonly repository: ProjectRepository<Refusal>; readonly id: string }

export const loadProject = <Refusal>({
  repository,
  id,
  catalog,
}: InRepository<Refusal> & { readonly catalog: Catalog }): Promise<DiagnosticResult<LoadedProject, Refusal>> =>
  repository.load(id, catalog)

/** Keeps the pins that the project still needs. Warns of remote packages without one, and of ids that cannot be sent. */
export async function saveProject<Refusal>({
  repository,
  id,
  project,
  lockEntries,
}: InRepository<Refusal> & {
  readonly project: Project
  readonly lockEntries: readonly ProjectLockEntry[]
}): Promise<DiagnosticResult<undefined, Refusal>> {
  const { retainedLockEntries, unpinnedRemotePackageIds } = ProjectLock.planForSave(project, lockEntries)
  const saved = await repository.save(id, project, retainedLockEntries)
  const { editableDiagnostics } = ProjectDiagnostics.analyzeInstanceIdentity(project)
  return DiagnosticResult.withEarlier(saved, [
    ...unpinnedRemotePackageIds.map(unpinnedWarning),
    ...editableDiagnostics.map(RowIdWarning.from),
  ])
}

const unpinnedWarning = (packageId: PackageId): Diagnostic => ({
  ...DiagnosticResult.warning(
    SAVE_WARNING_CODES.unpinnedPackage,
    `Remote package "${packageId}" has no lock entry; project-lock.json will not pin it and it cannot be restored from the cache on load`,
  ),
  messageKey: 'validation:projectSave.lockEntryMissing',
  metadata: { packages: packageId },
})

const DEFAULT_PROJECT_NAME = 'Game'

export type NewProjectCommand = {
  /** Of the first package. */
  readonly id: string
  readonly name?: string | undefined
}

/** A new project with one package. */
export async function createAndSaveProject<Refusal>({
  repository,
  id,
  command,
}: InRepository<Refusal> & { readonly command: NewProjectCommand }): Promise<
  DiagnosticResult<Project, Refusal | ApplicationError>
> {
  const named = Result.combine({
    packageId: () => PackageId.verify(command.id),
    name: () => PackageName.create(command.name?.trim() || DEFAULT_PROJECT_NAME),
  })
  if (named.kind === 'failure') return DiagnosticResult.failure(toApplicationError(named.error))
  const { packageId, name } = named.value
  const project = Project.createLocal(packageId, name).withNamespacePrefix(namespacePrefixOf(name))
  const saved = await saveProject({ repository, id, project, lockEntries: [] })
  return saved.kind === 'success' ? DiagnosticResult.success(project, saved.value.diagnostics) : saved
}

/** Load failures of dependencies that the project has not got since. */
export const failuresStillMissing = <Failure extends { readonly packageId: string }>(
  project: Project,
  failures: readonly Failure[],
): readonly Failure[] => {
  const missing = new Set<string>(
    project.dependencyGraph.findMissingDependencies().map(({ dependency }) => dependency.packageId),
  )
  return failures.filter(({ packageId }) => missing.has(packageId))
}
