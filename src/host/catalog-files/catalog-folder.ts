import { createHash } from 'node:crypto'
import { readdirSync, realpathSync } from 'node:fs'
import { join } from 'node:path'
import {
  CATALOG_MANIFEST_FILE_NAME,
  CATALOG_MANIFEST_SCHEMA_VERSION,
  type CatalogManifest,
  catalogDigestText,
} from '#core/catalog/files/catalog-manifest.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { readGuardedFile, requireInnerDirectory, statusOf, typeOfEntry } from '#host/files/guarded-file.ts'

/** The files of a catalog folder and what pins them; both come from one read of each file. */
type PinnedCatalogFiles = {
  /** By catalog path, in the manifest's order. */
  readonly contents: ReadonlyMap<string, Uint8Array>
  readonly manifest: CatalogManifest
}

export function buildCatalogManifest(root: string): PinnedCatalogFiles {
  if (!statusOf(root)?.isDirectory()) throw new Error(`Catalog root must be a non-symlink directory: ${root}`)
  const realRoot = realpathSync.native(root)
  const paths: string[] = []
  collectCatalogJsonPaths({ realRoot, directory: root, prefix: '', paths })
  if (paths.length === 0) throw new Error(`Catalog root contains no runtime JSON files: ${root}`)
  const contents = new Map(
    paths.sort(compareIdentifierOrdinal).map((path) => [path, readCatalogEntryFile(realRoot, join(root, path))]),
  )
  const files = Array.from(contents, ([path, bytes]) => ({ path, sha256: sha256Of(bytes) }))
  const catalogSha256 = sha256Of(catalogDigestText(files))
  return { contents, manifest: { schemaVersion: CATALOG_MANIFEST_SCHEMA_VERSION, catalogSha256, files } }
}

const sha256Of = (content: string | Uint8Array): string => createHash('sha256').update(content).digest('hex')

/** Adds the catalog paths of the JSON files in the directory and below to `paths`. */
function collectCatalogJsonPaths({
  realRoot,
  directory,
  prefix,
  paths,
}: {
  readonly realRoot: string
  readonly directory: string
  /** The directory's own catalog path, empty for the root. */
  readonly prefix: string
  readonly paths: string[]
}): void {
  requireInnerDirectory(realRoot, 'Catalog directory', directory)
  const entries = readdirSync(directory, { withFileTypes: true })
  for (const entry of entries.sort((a, b) => compareIdentifierOrdinal(a.name, b.name))) {
    const file = join(directory, entry.name)
    const path = prefix === '' ? entry.name : `${prefix}/${entry.name}`
    const type = typeOfEntry(entry)
    if (type.isSymbolicLink()) throw new Error(`Catalog entry may not be a symlink: ${file}`)
    if (type.isDirectory()) {
      collectCatalogJsonPaths({ realRoot, directory: file, prefix: path, paths })
    } else if (!type.isFile()) {
      throw new Error(`Unsupported catalog entry: ${file}`)
    } else if (path.endsWith('.json') && path !== CATALOG_MANIFEST_FILE_NAME) {
      paths.push(path)
    }
  }
}

/** Bytes of a regular file inside the root, read whole although others may change the folder meanwhile. */
export const readCatalogEntryFile = (realRoot: string, file: string, entry = statusOf(file)): Buffer =>
  readGuardedFile({ realRoot, subject: 'Catalog entry', activity: 'reading' }, file, entry)
