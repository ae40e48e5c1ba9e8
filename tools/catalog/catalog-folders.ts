import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { CATALOG_MANIFEST_FILE_NAME } from '#core/catalog/files/catalog-manifest.ts'
import { buildCatalogManifest } from '#host/catalog-files/catalog-folder.ts'
import type { FolderFiles } from './catalog-source.ts'
import { toJson } from './stored-files.ts'

/** The texts of a folder's text and JSON files, in the order of their paths. */
export function readFolder(folder: string): FolderFiles {
  if (!existsSync(folder)) return new Map()
  const paths = readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((path) => path.replaceAll('\\', '/'))
  return new Map(
    paths
      .filter((path) => /\.(txt|json)$/.test(path))
      .sort()
      .map((path) => [path, readFileSync(join(folder, path), 'utf8')]),
  )
}

/** Brings the folder to the files given and pins them. Gives back the paths that were not as they should be. */
export function writeCatalog(files: FolderFiles, folder: string): readonly string[] {
  const stale = staleFiles(files, folder)
  // The others keep their times, by which the build knows whether the catalog has changed.
  for (const path of stale) {
    const text = files.get(path)
    const file = join(folder, path)
    if (text === undefined) {
      rmSync(file)
    } else {
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(file, text)
    }
  }
  if (!hasCurrentManifest(folder)) writeFileSync(join(folder, CATALOG_MANIFEST_FILE_NAME), manifestOf(folder))
  return stale
}

/** The paths that `writeCatalog` would change. */
export function findStaleFiles(files: FolderFiles, folder: string): readonly string[] {
  const stale = staleFiles(files, folder)
  return stale.length > 0 || hasCurrentManifest(folder) ? stale : [CATALOG_MANIFEST_FILE_NAME]
}

function staleFiles(files: FolderFiles, folder: string): readonly string[] {
  const present = readFolder(folder)
  return [...new Set([...files.keys(), ...present.keys()])].filter(
    (path) => path !== CATALOG_MANIFEST_FILE_NAME && files.get(path) !== present.get(path),
  )
}

const manifestOf = (folder: string): string => toJson(buildCatalogManifest(folder).manifest)

function hasCurrentManifest(folder: string): boolean {
  const file = join(folder, CATALOG_MANIFEST_FILE_NAME)
  return existsSync(file) && readFileSync(file, 'utf8') === manifestOf(folder)
}
