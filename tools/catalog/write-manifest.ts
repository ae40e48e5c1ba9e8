import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { CATALOG_MANIFEST_FILE_NAME } from '#core/catalog/catalog-manifest.ts'
import { buildCatalogManifest } from '#host/catalog-files/catalog-folder.ts'

// Pins the files of the catalog as they are now; runs after each change to them.
const catalog = join(import.meta.dirname, '../../catalog')
const { manifest } = buildCatalogManifest(catalog)
writeFileSync(join(catalog, CATALOG_MANIFEST_FILE_NAME), `${JSON.stringify(manifest, null, 2)}\n`)
console.log(`${manifest.files.length} files pinned`)
