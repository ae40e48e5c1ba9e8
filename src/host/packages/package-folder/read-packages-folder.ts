import { basename, join } from 'node:path'
import { packageDirectoryNameOf, packageFileStem } from '#core/model/persistence/persistence-naming.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type JsonReadFailure, readJsonFile } from '#host/files/project-json.ts'
import { type ProjectLoadDiagnostic, ProjectLoadDiagnostics } from '#host/packages/load-diagnostics.ts'
import { PACKAGE_MANIFEST_SCHEMAS, type StoredManifest } from '#host/packages/package-files/file-schemas.ts'
import { MANIFEST_FILE_NAME } from '#host/packages/package-files/package-to-files.ts'
import { type FolderEntry, listFolder, readProblem } from './folder-rules.ts'
import { ENTRY_NAMES } from './package-folder-reader.ts'
import { type PackageCoordinates, readPackageCoordinates } from './restore-manifest.ts'

/** A package folder of which only the manifest was read. */
export type StoredPackage = PackageCoordinates & {
  readonly directory: string
  readonly manifest: StoredManifest
}

export type PackagesFolder = {
  readonly packageDtos: ReadonlyMap<PackageId, StoredPackage>
  /** Each stands for a package that the next save would delete. */
  readonly errors: readonly ProjectLoadDiagnostic[]
  readonly warnings: readonly ProjectLoadDiagnostic[]
  /** Folders that belong to no package. */
  readonly strays: readonly string[]
}

/** A "published" package may come from a registry, whose tools write members of their own into the manifest. */
export const readPackageManifest = (
  packageDir: string,
  form: keyof typeof PACKAGE_MANIFEST_SCHEMAS,
): Result<StoredManifest, JsonReadFailure> =>
  readJsonFile(join(packageDir, MANIFEST_FILE_NAME), PACKAGE_MANIFEST_SCHEMAS[form])

/**
 * The manifests of a "packages" folder, given what `listFolder` found there. Other entries than folders are passed over,
 * and so is the folder of a deleted package that only a file of the system keeps there.
 */
export function readPackagesFolder(packagesDir: string, entries: readonly FolderEntry[]): PackagesFolder {
  const packageDtos = new Map<PackageId, StoredPackage>()
  const errors: ProjectLoadDiagnostic[] = []
  const warnings: ProjectLoadDiagnostic[] = []
  const strays: string[] = []
  for (const { name, kind } of entries) {
    if (kind !== 'folder') continue
    const path = join(packagesDir, name)
    const stored = readStoredPackage(path)
    if (stored.kind === 'failure') {
      const content = stored.error.kind === 'invalid_entry' ? contentWithoutManifest(path) : 'package'
      if (content === 'package') errors.push(stored.error)
      if (content === 'others') strays.push(path)
      continue
    }
    const pkg = stored.value
    const warning = folderNameWarning(pkg)
    if (warning !== undefined) warnings.push(warning)
    const first = packageDtos.get(pkg.id)
    if (first === undefined) packageDtos.set(pkg.id, pkg)
    else errors.push(duplicatePackage(first, pkg))
  }
  return { packageDtos, errors, warnings, strays }
}

type FolderContent = 'package' | 'others' | 'nothing'

function contentWithoutManifest(directory: string): FolderContent {
  const entries = listFolder(directory)
  if (entries.kind === 'failure') return 'package'
  const filled = entries.value.filter(holdsFiles)
  if (filled.some(({ name }) => ENTRY_NAMES.has(name))) return 'package'
  return filled.length > 0 ? 'others' : 'nothing'
}

/** What cannot be listed may hold some. */
function holdsFiles({ kind, path }: FolderEntry): boolean {
  if (kind !== 'folder') return true
  const entries = listFolder(path)
  return entries.kind === 'failure' || entries.value.some(holdsFiles)
}

const duplicatePackage = (first: StoredPackage, { id, directory }: StoredPackage): ProjectLoadDiagnostic =>
  ProjectLoadDiagnostics.duplicateId([first.directory, directory], {
    key: 'duplicatePackageId',
    params: { packageId: id, other: directory },
  })

function readStoredPackage(directory: string): Result<StoredPackage, ProjectLoadDiagnostic> {
  const path = join(directory, MANIFEST_FILE_NAME)
  const manifest = readPackageManifest(directory, 'project')
  if (manifest.kind === 'failure') {
    return Result.failure(
      manifest.error.kind === 'not_found'
        ? ProjectLoadDiagnostics.invalidEntry([directory], {
            key: 'folderLacksFile',
            params: { path: directory, name: MANIFEST_FILE_NAME },
          })
        : readProblem(path, manifest.error),
    )
  }
  return Result.map(readPackageCoordinates(manifest.value, path), (coordinates) => ({
    ...coordinates,
    directory,
    manifest: manifest.value,
  }))
}

function folderNameWarning({ id, directory, manifest }: StoredPackage): ProjectLoadDiagnostic | undefined {
  const directoryName = packageDirectoryNameOf(id)
  const isUnnamed = directoryName.kind === 'failure' && directoryName.error.kind === 'noFileNameCharacters'
  if (isUnnamed && manifest.varn2?.source === undefined) {
    return ProjectLoadDiagnostics.unnamedPackageId(join(directory, MANIFEST_FILE_NAME), id)
  }
  const name = basename(directory)
  const stem = packageFileStem(id)
  if (name === stem) return undefined
  return ProjectLoadDiagnostics.schemaMismatch([directory], {
    key: 'packageFolderName',
    params: { path: directory, packageId: id, expected: stem },
  })
}
