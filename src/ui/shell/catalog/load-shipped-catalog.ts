import type { Catalog } from '#core/catalog/catalog.ts'
import { CATALOG_MANIFEST_FILE_NAME } from '#core/catalog/catalog-manifest.ts'
import { CatalogSourceReader } from '#core/catalog/catalog-source-reader.ts'
import { Result } from '#core/values/result.ts'
import {
  CATALOG_ROOT_CONTEXT,
  type CatalogFileContext,
  type CatalogJsonLoadFailure,
  type CatalogLoadError,
  catalogFileContext,
  createCatalogLoadError,
  mapCatalogLoadFailure,
  SERVICES_CONTEXT,
} from './catalog-load-error.ts'
import { catalogModulePath, RendererCatalogManifest } from './renderer-catalog-manifest.ts'

type ShippedCatalog = {
  readonly catalogManifestJson: unknown
  /** Exact texts by module path. */
  readonly catalogSources: Readonly<Record<string, string>>
}

let loading: Promise<Result<Catalog, CatalogLoadError>> | undefined

/** The catalog that ships with the window, loaded once. */
export function loadCatalogEntity(): Promise<Result<Catalog, CatalogLoadError>> {
  loading ??= loadCatalogEntityInternal()
  return loading
}

const loadShipped = async (): Promise<ShippedCatalog> => (await import('./shipped-sources.ts')).shippedCatalog

export async function loadCatalogEntityInternal(
  loadPiece: () => Promise<ShippedCatalog> = loadShipped,
): Promise<Result<Catalog, CatalogLoadError>> {
  let shipped: ShippedCatalog
  try {
    shipped = await loadPiece()
  } catch (cause) {
    return Result.failure(createCatalogLoadError({ context: CATALOG_ROOT_CONTEXT, stage: 'source-load', cause }))
  }
  const { catalogManifestJson, catalogSources } = shipped
  const manifest = await RendererCatalogManifest.validate({
    catalogManifestJson,
    modulePaths: Object.keys(catalogSources),
  })
  if (manifest.kind === 'failure') {
    const context = catalogFileContext({ kind: 'servicesFile', fileName: CATALOG_MANIFEST_FILE_NAME })
    const cause = new Error(manifest.error)
    return Result.failure(createCatalogLoadError({ context, stage: 'manifest-identity', cause }))
  }
  const load = (context: CatalogFileContext) =>
    loadCatalogSource({ context, manifest: manifest.value, sources: catalogSources })

  const services = await load(SERVICES_CONTEXT)
  if (services.kind === 'failure') return Result.mapError(services, mapCatalogLoadFailure)
  const source = CatalogSourceReader.create(services.value)
  if (source.kind === 'failed') return Result.failure(mapCatalogLoadFailure(source.failure))
  const assembled = await source.reader.load((serviceName, file) =>
    load(catalogFileContext({ kind: 'serviceFile', serviceName, file })),
  )
  if (assembled.kind === 'failure') return Result.mapError(assembled, mapCatalogLoadFailure)
  for (const { code, message } of assembled.value.diagnostics) console.warn(`[Catalog] ${code}: ${message}`)
  return Result.success(assembled.value.catalog)
}

/** A file that does not ship loads as nothing. */
async function loadCatalogSource({
  context,
  manifest,
  sources,
}: {
  readonly context: CatalogFileContext
  readonly manifest: RendererCatalogManifest
  readonly sources: ShippedCatalog['catalogSources']
}): Promise<Result<unknown, CatalogJsonLoadFailure>> {
  const text = sources[catalogModulePath(context.path)]
  return text === undefined ? Result.success() : loadCatalogJson({ context, manifest, text })
}

/** Parses no text that is not the pinned one. */
async function loadCatalogJson({
  context,
  manifest,
  text,
}: {
  readonly context: CatalogFileContext
  readonly manifest: RendererCatalogManifest
  readonly text: string
}): Promise<Result<unknown, CatalogJsonLoadFailure>> {
  const verified = await manifest.verifyFile(context.path, text)
  if (verified.kind === 'failure') {
    return Result.failure({
      kind: 'jsonLoad',
      context,
      stage: 'manifest-identity',
      cause: new Error(verified.error),
    })
  }
  try {
    return Result.success(JSON.parse(text))
  } catch (cause) {
    return Result.failure({ kind: 'jsonLoad', context, stage: 'json-parse', cause })
  }
}
