import { basename, join } from 'node:path'
import { type ProjectLoadDiagnostic, ProjectLoadDiagnostics } from '#core/model/persistence/load-diagnostics.ts'
import { packageDirectoryNameOf, packageFileStem } from '#core/model/persistence/persistence-naming.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type JsonReadFailure, readJsonFile } from '#host/files/project-json.ts'
import { PACKAGE_MANIFEST_SCHEMAS, type StoredManifest } from '#host/packages/package-files/file-schemas.ts'
import { MANIFEST_FILE_NAME } from '#host/packages/package-files/package-to-files.ts'
import { type FolderEntry, readProblem } from './folder-rules.ts'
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
}

/** A "published" package may come from a registry, whose tools write members of their own into the manifest. */
export const readPackageManifest = (
  packageDir: string,
  form: keyof typeof PACKAGE_MANIFEST_SCHEMAS,
): Result<StoredManifest, JsonReadFailure> =>
  readJsonFile(join(packageDir, MANIFEST_FILE_NAME), PACKAGE_MANIFEST_SCHEMAS[form])

/** The manifests of a "packages" folder, given what `listFolder` found there. Other entries than folders are passed over. */
export function readPackagesFolder(packagesDir: string, entries: readonly FolderEntry[]): PackagesFolder {
  const packageDtos = new Map<PackageId, StoredPackage>()
  const errors: ProjectLoadDiagnostic[] = []
  const warnings: ProjectLoadDiagnostic[] = []
  for (const { name, kind } of entries) {
    if (kind !== 'folder') continue
    const stored = readStoredPackage(join(packagesDir, name))
    if (stored.kind === 'failure') {
      errors.push(stored.error)
      continue
    }
    const pkg = stored.value
    const warning = folderNameWarning(pkg)
    if (warning !== undefined) warnings.push(warning)
    const first = packageDtos.get(pkg.id)
    if (first === undefined) packageDtos.set(pkg.id, pkg)
    else errors.push(duplicatePackage(first, pkg))
  }
  return { packageDtos, errors, warnings }
}

const duplicatePackage = (first: StoredPackage, { id, directory }: StoredPackage): ProjectLoadDiagnostic =>
  ProjectLoadDiagnostics.duplicateId([first.directory, directory], `Duplicate package id: ${id}`, {
    key: 'duplicatePackageId',
    params: { packageId: id, other: directory },
  })

function readStoredPackage(directory: string): Result<StoredPackage, ProjectLoadDiagnostic> {
  const path = join(directory, MANIFEST_FILE_NAME)
  const manifest = readPackageManifest(directory, 'project')
  if (manifest.kind === 'failure') {
    return Result.failure(
      manifest.error.kind === 'not_found'
        ? ProjectLoadDiagnostics.invalidEntry([directory], 'Package directory has no package.json file', {
            key: 'folderLacksFile',
            params: { path: directory, name: MANIFEST_FILE_NAME },
          })
        : readProblem(path, 'package manifest', manifest.error),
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
  const message = `Directory name "${name}" doesn't match package id "${id}" (expected: "${stem}")`
  return ProjectLoadDiagnostics.schemaMismatch([directory], message, {
    key: 'packageFolderName',
    params: { path: directory, packageId: id, expected: stem },
  })
}
