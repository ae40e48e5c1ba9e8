import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Package } from '#core/model/packages/package.ts'
import { packageFileStem } from '#core/model/persistence/persistence-naming.ts'
import type { Project } from '#core/model/project/project.ts'
import { type FileNameRefusal, fileNameKey, validateFileName } from '#core/values/names/file-name.ts'
import { Result } from '#core/values/result.ts'
import { CODE_TEMPLATE_ENDING, type PackageFile } from '#host/packages/package-files/package-to-files.ts'

/** A package that is stored in the project folder, with its files. */
export type PersistedPackage = { readonly pkg: Package; readonly files: readonly PackageFile[] }

export const packagesStoredIn = (project: Project): readonly Package[] =>
  project.packages.toArray().filter(({ source }) => PackageSource.isPersistedInProjectDirectory(source))

/** Below the project folder, with "/". */
export const storedPackagePath = (pkg: Package): string => `packages/${packageFileStem(pkg.id)}`

export type PersistedNameFailure = {
  /** English. */
  readonly message: string
} & (
  | {
      readonly kind: 'invalid_filename'
      readonly packageName: string
      /** Below the project folder. */
      readonly location: string
      readonly refusal: FileNameRefusal
    }
  | {
      readonly kind: 'filename_collision'
      readonly files: readonly string[]
      /** Ids from which the names are made; empty where they do not tell. */
      readonly madeFrom: readonly string[]
      /** Missing when packages collide. */
      readonly packageName?: string
    }
)

/**
 * Refuses names that some system does not take, and files that would be one file there: whoever saves a project must not
 * keep the others from opening it. Without a name a package would even be written into the folder of all packages.
 */
export function checkPersistedFileNames(
  packages: readonly PersistedPackage[],
): Result<undefined, PersistedNameFailure> {
  const refusal = findInvalidName(packages) ?? findPackageCollision(packages) ?? findFileCollision(packages)
  return refusal === undefined ? Result.success() : Result.failure(refusal)
}

function findInvalidName(packages: readonly PersistedPackage[]): PersistedNameFailure | undefined {
  for (const { pkg, files } of packages) {
    const stem = refusalOfName(packageFileStem(pkg.id))
    if (stem !== undefined) return invalidPackageId(pkg, stem)
    const judged = new Set<string>()
    for (const file of files) {
      const refusal = isUnnamedTemplate(file) ? 'empty' : refusalOfPath(file.path, judged)
      if (refusal !== undefined) return invalidFileName(pkg, file.path, refusal)
    }
  }
  return undefined
}

function refusalOfName(name: string): FileNameRefusal | undefined {
  const checked = validateFileName(name)
  return checked.kind === 'failure' ? checked.error : undefined
}

/** Tens of thousands of rows share a few folders. */
function refusalOfPath(path: string, judged: Set<string>): FileNameRefusal | undefined {
  for (const name of path.split('/')) {
    if (judged.has(name)) continue
    const refusal = refusalOfName(name)
    if (refusal !== undefined) return refusal
    judged.add(name)
  }
  return undefined
}

const isUnnamedTemplate = ({ kind, path }: PackageFile): boolean =>
  kind === 'codeTemplate' && path.slice(path.lastIndexOf('/') + 1, -CODE_TEMPLATE_ENDING.length).trim() === ''

const invalidPackageId = (pkg: Package, refusal: FileNameRefusal): PersistedNameFailure => ({
  kind: 'invalid_filename',
  packageName: pkg.name,
  location: storedPackagePath(pkg),
  refusal,
  message:
    `The project was not saved because the ID of the package "${pkg.name}", "${pkg.id}", gives no name that every ` +
    `system takes for a folder (${REFUSAL_TEXTS[refusal]}). Change the package ID, then save again.`,
})

function invalidFileName(pkg: Package, path: string, refusal: FileNameRefusal): PersistedNameFailure {
  const location = `${storedPackagePath(pkg)}/${path}`
  const message =
    `The project was not saved because ${location} in the package "${pkg.name}" has a name that not every system ` +
    `takes for a file (${REFUSAL_TEXTS[refusal]}). Change the ID or name from which it is made, or delete what it ` +
    'stands for, then save again.'
  return { kind: 'invalid_filename', packageName: pkg.name, location, refusal, message }
}

const REFUSAL_TEXTS: Readonly<Record<FileNameRefusal, string>> = {
  empty: 'it is empty',
  current_directory: 'it names the folder itself',
  parent_directory: 'it names the folder above',
  path_traversal: 'it leads out of its folder',
  path_separator: 'it holds a slash',
  reserved_chars: 'it holds a character that Windows reserves',
  reserved_device_name: 'Windows opens a device under this name',
  trailing_dot_or_space: 'it ends with a dot or a space',
}

function findPackageCollision(packages: readonly PersistedPackage[]): PersistedNameFailure | undefined {
  const byFolder = Map.groupBy(packages, ({ pkg }) => fileNameKey(storedPackagePath(pkg)))
  const colliding = [...byFolder.values()].find(({ length }) => length > 1)
  const [first] = colliding ?? []
  if (first === undefined) return undefined
  const files = [storedPackagePath(first.pkg)]
  const madeFrom = (colliding ?? []).map(({ pkg }) => pkg.id)
  const message =
    `The project was not saved because the packages ${madeFrom.join(', ')} would be saved in one folder, ` +
    `${files.join(', ')}: a package's folder name is made from its ID by turning letters into lower case and symbols ` +
    'into hyphens. Change the ID of all but one of them so their folder names differ, then save again.'
  return { kind: 'filename_collision', files, madeFrom, message }
}

function findFileCollision(packages: readonly PersistedPackage[]): PersistedNameFailure | undefined {
  for (const { pkg, files } of packages) {
    const byKey = new Map<string, PackageFile>()
    for (const file of files) {
      const key = fileNameKey(file.path)
      if (byKey.has(key))
        return fileCollision(
          pkg,
          files.filter(({ path }) => fileNameKey(path) === key),
        )
      byKey.set(key, file)
    }
  }
  return undefined
}

function fileCollision({ name: packageName }: Package, colliding: readonly PackageFile[]): PersistedNameFailure {
  const files = [...new Set(colliding.map(({ path }) => path))]
  const madeFrom = colliding.flatMap(({ overriddenRowId }) => overriddenRowId ?? [])
  const listed = files.join(', ')
  const message =
    madeFrom.length > 0
      ? `The project was not saved because the overrides of the rows ${madeFrom.join(', ')} in the package ` +
        `"${packageName}" would be saved as one file, ${listed}: an override's file name is made from the ID of the ` +
        'row it overrides by turning letters into lower case and symbols into hyphens. Remove all but one of these ' +
        'overrides, or change the IDs of the rows they override so they differ in more than letter case and symbols, ' +
        'then save again.'
      : `The project was not saved because ${listed} in the package "${packageName}" would be saved under one name, ` +
        'since macOS and Windows ignore letter case in file names. Their names are made from IDs, which Varn2 cannot ' +
        'change: delete all but one of them, then save again.'
  return { kind: 'filename_collision', files, madeFrom, packageName, message }
}
