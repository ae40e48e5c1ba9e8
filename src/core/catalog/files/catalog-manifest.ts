import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { Result } from '#core/values/result.ts'

/** A file of the catalog with the digest of its exact bytes. */
type CatalogManifestFile = {
  /** From the catalog's root, as in `guild/models.json`. */
  readonly path: string
  readonly sha256: string
}

/** Pins every file of the catalog. */
export type CatalogManifest = {
  readonly schemaVersion: typeof CATALOG_MANIFEST_SCHEMA_VERSION
  /** Digest of the lines of all files. */
  readonly catalogSha256: string
  readonly files: readonly CatalogManifestFile[]
}

export const CATALOG_MANIFEST_SCHEMA_VERSION = 1

export const CATALOG_MANIFEST_FILE_NAME = 'catalog-manifest.json'

const isSha256 = (value: unknown): value is string => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value)

function isCatalogPath(value: unknown): value is string {
  if (typeof value !== 'string' || !value.endsWith('.json') || value === CATALOG_MANIFEST_FILE_NAME) return false
  return value.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..')
}

/** The text whose digest stands for the whole catalog. */
export const catalogDigestText = (files: readonly CatalogManifestFile[]): string =>
  files.map(({ path, sha256 }) => `${sha256}  ${path}\n`).join('')

/** Accepts the list only as it is written: known fields, paths in order and none twice. */
export function validateManifestFiles(files: readonly unknown[]): Result<readonly CatalogManifestFile[], string> {
  let previousPath: string | undefined
  return Result.traverse(files, (entry, index) => {
    const file = manifestFileOf(entry)
    if (file === undefined) return Result.failure(`Catalog manifest files[${index}] is invalid`)
    if (previousPath !== undefined && compareIdentifierOrdinal(previousPath, file.path) >= 0) {
      return Result.failure('Catalog manifest file paths must be unique and ordinal-sorted')
    }
    previousPath = file.path
    return Result.success(file)
  })
}

function manifestFileOf(entry: unknown): CatalogManifestFile | undefined {
  if (!isPlainObject(entry) || Object.keys(entry).length !== 2) return undefined
  const { path, sha256 } = entry
  return isCatalogPath(path) && isSha256(sha256) ? { path, sha256 } : undefined
}
