import {
  CATALOG_MANIFEST_SCHEMA_VERSION,
  catalogDigestText,
  validateManifestFiles,
} from '#core/catalog/files/catalog-manifest.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { Result } from '#core/values/result.ts'

/** The manifest that ships with the window, found to be whole. */
export type RendererCatalogManifest = {
  /** Fails with a message unless the text is the one that the manifest pins for the path. */
  verifyFile(path: string, text: string): Promise<Result<undefined, string>>
}

/** Key of a catalog file among the modules of the window. */
export const catalogModulePath = (path: string): string => `/catalog/${path}`

export const RendererCatalogManifest = {
  /** Holds the manifest against its own digest and against the files that ship. */
  async validate({
    catalogManifestJson,
    modulePaths,
  }: {
    readonly catalogManifestJson: unknown
    readonly modulePaths: readonly string[]
  }): Promise<Result<RendererCatalogManifest, string>> {
    if (!isPlainObject(catalogManifestJson)) return Result.failure('Catalog manifest is not an object')
    const { schemaVersion, catalogSha256, files: fileList } = catalogManifestJson
    if (schemaVersion !== CATALOG_MANIFEST_SCHEMA_VERSION) {
      return Result.failure(`Catalog manifest has the unknown schema version ${JSON.stringify(schemaVersion)}`)
    }
    if (!Array.isArray(fileList)) return Result.failure('Catalog manifest has no list of files')
    const files = validateManifestFiles(fileList)
    if (files.kind === 'failure') return files
    if ((await sha256Of(catalogDigestText(files.value))) !== catalogSha256) {
      return Result.failure('Catalog manifest files do not match catalogSha256')
    }
    const digests = new Map(files.value.map(({ path, sha256 }) => [path, sha256]))
    const shipped = new Set(modulePaths)
    const missing = files.value.find(({ path }) => !shipped.has(catalogModulePath(path)))
    if (missing !== undefined) return Result.failure(`Catalog manifest lists ${missing.path}, which does not ship`)
    if (shipped.size !== digests.size) return Result.failure('Catalog manifest lacks files that ship')
    return Result.success({
      async verifyFile(path, text) {
        return (await sha256Of(text)) === digests.get(path)
          ? Result.success()
          : Result.failure(`Catalog file does not match its digest in the manifest: ${path}`)
      },
    })
  },
}

const encoder = new TextEncoder()

async function sha256Of(text: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', encoder.encode(text))
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}
