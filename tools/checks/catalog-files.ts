import { join } from 'node:path'
import { findStaleFiles, readFolder } from '../catalog/catalog-folders.ts'
import { compileCatalog } from '../catalog/compile-catalog.ts'
import type { Finding } from './finding.ts'

/** Lines of the catalog's source that do not compile, else files that the source compiles into differently. */
export function findCatalogFaults(root: string): readonly Finding[] {
  const { files, problems } = compileCatalog(readFolder(join(root, 'catalog-source')))
  if (problems.length > 0) {
    const wayOut = 'Mend the line, then run "npm run catalog".'
    return problems.map(({ at, message }) => ({ file: `catalog-source/${at}`, rule: message, wayOut }))
  }
  return findStaleFiles(files, join(root, 'catalog')).map((path) => ({
    file: `catalog/${path}`,
    rule: 'is not what catalog-source/ compiles into',
    wayOut: 'Change the source, never this file, and run "npm run catalog".',
  }))
}
