/*
 * Reads a project folder in stages: first the header, the lock file and the project's own
 * packages, then the local dependencies, then the remote ones. The later stages build on the
 * packages found before them, so their order matters. Errors of the first stage end the read
 * before anything is fetched, while absent dependencies and later errors come back beside a
 * project that did open. Cycles are looked for last, since they can run through packages of all
 * stages.
 */
import { join, relative, sep } from 'node:path'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { LoadedProject } from '#core/editing/packages/project-commands.ts'
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { type Package, PackageCollection } from '#core/model/packages/package.ts'
import { Project } from '#core/model/project/project.ts'
import { Result } from '#core/values/result.ts'
import { readJsonFile } from '#host/files/project-json.ts'
import { type ProjectLoadDiagnostic, ProjectLoadDiagnostics } from '#host/packages/load-diagnostics.ts'
import { MANIFEST_FILE_NAME } from '#host/packages/package-files/package-to-files.ts'
import { listFolder, readProblem } from '#host/packages/package-folder/folder-rules.ts'
import { readPackageFolder } from '#host/packages/package-folder/read-package-folder.ts'
import { readPackagesFolder } from '#host/packages/package-folder/read-packages-folder.ts'
import { PROJECT_HEADER_FILE, projectHeaderFile, readProjectHeader } from '#host/project-store/project-header.ts'
import { type ExternalFolders, readLocalDependencies } from './local-dependencies.ts'
import { type ProjectLockContent, readProjectLock } from './project-lock-file.ts'
import { loadRemoteDependencies, type RemoteAcquisition } from './remote-dependencies.ts'
import { renamedManifests } from './renamed-manifests.ts'

/**
 * Goes with both outcomes, beside a loaded project as well as in place of one, so an error in here
 * does not by itself mean that nothing opened.
 */
export type LoadProblems = {
  readonly errors: readonly ProjectLoadDiagnostic[]
  readonly warnings: readonly ProjectLoadDiagnostic[]
}

type ProjectReading = {
  /** Canonical. */
  readonly projectDir: string
  readonly catalog: Catalog
  readonly folders: ExternalFolders
  readonly acquisition: RemoteAcquisition
}

/**
 * Reads the whole project inside the read boundary of the running operation. Whatever stands in its own folder is read
 * or the project does not open, because the next save would delete the rest; what lives elsewhere may be missing.
 */
export async function readProject(
  reading: ProjectReading,
): Promise<Result<LoadProblems & { readonly loaded: LoadedProject }, LoadProblems>> {
  const { projectDir, catalog, folders, acquisition } = reading
  // All three parts are read before any error is returned, so one failed load tells of the
  // problems in each of them.
  const header = readHeader(projectDir)
  const lock = readProjectLock(projectDir)
  const own = await readOwnPackages(projectDir, catalog)
  const ownErrors = [...(header.kind === 'failure' ? [header.error] : []), ...lock.errors, ...own.errors]
  const ownWarnings = [...lock.warnings, ...own.warnings]
  // Without the pins, or for a project that does not open anyway, nothing must be fetched.
  if (header.kind === 'failure' || ownErrors.length > 0) {
    // Absent dependencies do not stop a load by themselves, but a load that fails anyway reports
    // them too.
    return Result.failure({ errors: [...ownErrors, ...own.missing], warnings: ownWarnings })
  }

  const local = await readLocalDependencies(own.stored, folders, catalog)
  // The keys are package objects and not ids, so this map would not notice two packages with one
  // id. The collection made below is what would.
  const packages = new Map([...own.packages, ...local.packages])
  const remote = await loadRemoteDependencies({ packages, lockEntries: lock.entries, catalog, acquisition })
  const allFolders = new Map([...packages, ...remote.entries])
  const collection = PackageCollection.from(allFolders.keys())
  const project = new Project(
    Result.unwrapInvariant(collection, 'a package is read only where the project has none of its id'),
    header.value.namespacePrefix,
  )
  // A pin stays in the lock entries even when its package could not be loaded, so a save while
  // offline does not lose it.
  const loaded: LoadedProject = {
    project,
    lockEntries: remote.resolvedLockEntries,
    remoteCacheFetchedAtByPackageId: remote.resolvedFetchedAtByPackageId,
    hasUnsavedLockEntries: isUnsaved(remote.resolvedLockEntries, lock),
  }
  const errors = [...own.missing, ...local.errors, ...remote.errors, ...cyclesIn(project, allFolders)]
  return Result.success({ loaded, errors, warnings: [...ownWarnings, ...local.warnings, ...remote.warnings] })
}

function readHeader(
  projectDir: string,
): Result<{ readonly namespacePrefix?: string | undefined }, ProjectLoadDiagnostic> {
  const path = join(projectDir, PROJECT_HEADER_FILE)
  const header = readJsonFile(path, projectHeaderFile, 'header')
  if (header.kind === 'success') return header
  const { kind, cause } = header.error
  if (kind === 'not_found') return Result.failure(ProjectLoadDiagnostics.headerMissing(path, projectDir, cause.message))
  // It also knows projects of other versions.
  const refusal = kind === 'schema_violation' ? readProjectHeader(projectDir)?.localization : undefined
  return Result.failure(refusal ? ProjectLoadDiagnostics.headerRefused(path, refusal) : readProblem(path, header.error))
}

type OwnPackages = LoadProblems & {
  /**
   * Holds also the packages whose folders then fail to read, unlike `packages`.
   */
  readonly stored: ReturnType<typeof readPackagesFolder>['packageDtos']
  /** With their folders. */
  readonly packages: ReadonlyMap<Package, string>
  /** Dependencies that are not there: nothing stored is lost with them. */
  readonly missing: readonly ProjectLoadDiagnostic[]
}

/**
 * Takes two passes: the manifests give the ids of all packages, then each folder is read with that
 * set at hand. A folder that fails does not end the loop, so the problems of the folders after it
 * are gathered too.
 */
async function readOwnPackages(projectDir: string, catalog: Catalog): Promise<OwnPackages> {
  const packagesDir = join(projectDir, 'packages')
  const entries = listFolder(packagesDir)
  // A listing that failed counts as empty here; its error goes into `errors` below, and that keeps
  // the project from opening.
  const listed = entries.kind === 'success' ? entries.value : []
  const folder = readPackagesFolder(packagesDir, listed)
  const stored = folder.packageDtos
  const errors = [...(entries.kind === 'failure' ? [entries.error] : []), ...folder.errors]
  const warnings = [...folder.warnings]
  const missing: ProjectLoadDiagnostic[] = []
  // What lies directly in the packages folder and is no folder belongs to no package. Each package
  // folder can add more strays, and all of them end in a single warning.
  const strays = [...listed.filter(({ kind }) => kind !== 'folder').map(({ path }) => path), ...folder.strays]
  const packages = new Map<Package, string>()
  const projectPackageIds = new Set(stored.keys())
  for (const { directory: packageDir, manifest } of stored.values()) {
    const read = await readPackageFolder({ packageDir, manifest, catalog, projectPackageIds })
    // Both outcomes carry strays, warnings and errors: a package that was read can still report a
    // dependency that is absent.
    const found = read.kind === 'success' ? read.value : read.error
    strays.push(...found.strays)
    warnings.push(...found.warnings)
    // The two kinds of error part here because they weigh differently: an absence lets the project
    // open, any other error does not.
    missing.push(...found.errors.filter(isAbsence))
    errors.push(...found.errors.filter((error) => !isAbsence(error)))
    if (read.kind === 'failure') continue
    const { package: pkg } = read.value
    if (PackageSource.isPersistedInProjectDirectory(pkg.source)) packages.set(pkg, packageDir)
    else errors.push(foreignPackage(pkg, packageDir))
  }
  if (strays.length > 0) {
    // Names are relative to the packages folder and have forward slashes on each system: on
    // Windows `items\notes.txt` is shown as `items/notes.txt`.
    const names = strays.map((path) => relative(packagesDir, path).split(sep).join('/'))
    warnings.push(ProjectLoadDiagnostics.strayEntries(packagesDir, strays, names))
  }
  // The keys are paths and the values errors. A warning whose first path is among the keys is
  // dropped below, so that path is not reported twice.
  const renamed = renamedManifests(missing, stored.values())
  return {
    stored,
    packages,
    errors: [...errors, ...renamed.values()],
    warnings: warnings.filter(({ paths: [path] }) => !renamed.has(path)),
    // A dependency may be the package whose manifest could not be read, and nobody should remove it for that.
    missing: folder.errors.length + renamed.size > 0 ? [] : missing,
  }
}

const isAbsence = ({ kind }: ProjectLoadDiagnostic): boolean => kind === 'dependency_not_found'

/** Somebody copied it there; a save keeps only the project's own packages. */
function foreignPackage({ id }: Package, packageDir: string): ProjectLoadDiagnostic {
  const path = join(packageDir, MANIFEST_FILE_NAME)
  return ProjectLoadDiagnostics.invalidEntry([path], {
    key: 'foreignPackage',
    params: { packageId: id, path: packageDir },
  })
}

/** An entry that was left out makes a difference too. */
const isUnsaved = (lockEntries: readonly ProjectLockEntry[], { entries, warnings }: ProjectLockContent): boolean =>
  warnings.length > 0 ||
  lockEntries.length !== entries.length ||
  lockEntries.some((entry, index) => {
    // Compared by position, so the same pins in another order would count as unsaved. That works
    // because the remote loader keeps the stored order.
    const stored = entries[index]
    return stored === undefined || !ProjectLockEntry.equals(entry, stored)
  })

const cyclesIn = (project: Project, folders: ReadonlyMap<Package, string>): readonly ProjectLoadDiagnostic[] =>
  project.dependencyGraph.findCyclicDependencyComponents().flatMap((component) => {
    // A cycle of two packages gives one diagnostic with both manifest paths, not one for each
    // package.
    const [first, ...others] = component.packages.map((pkg) => join(folders.get(pkg) ?? '', MANIFEST_FILE_NAME))
    // The list was split so that the first path is known to exist; a component without packages
    // gives no diagnostic.
    return first === undefined
      ? []
      : [ProjectLoadDiagnostics.circularDependencyComponent([first, ...others], component)]
  })
