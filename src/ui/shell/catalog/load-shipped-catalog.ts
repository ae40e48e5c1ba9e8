import type { Catalog } from '#core/catalog/catalog.ts'
import { CATALOG_MANIFEST_FILE_NAME } from '#core/catalog/files/catalog-manifest.ts'
import { CatalogSourceReader } from '#core/catalog/files/catalog-source-reader.ts'
import { Result } from '#core/values/result.ts'
import {
  type CatalogFileContext,
  type CatalogJsonLoadFailure,
  type CatalogLoadError,
  catalogFileContext,
  createCatalogLoadError,
  mapCatalogLoadFailure,
  SERVICES_CONTEXT,
} from './catalog-load-error.ts'
import { catalogModulePath, RendererCatalogManifest } from './renderer-catalog-manifest.ts'
import { shippedCatalog } from './shipped-sources.ts'

type LoadSource = () => Promise<string>

type ShippedCatalog = {
  readonly catalogManifestJson: unknown
  /** By module path. */
  readonly catalogSources: Readonly<Record<string, LoadSource>>
}

let loading: Promise<Result<Catalog, CatalogLoadError>> | undefined

/** The catalog that ships with the window, loaded once. */
export function loadCatalogEntity(): Promise<Result<Catalog, CatalogLoadError>> {
  loading ??= loadCatalogEntityInternal()
  return loading
}

export async function loadCatalogEntityInternal({
  catalogManifestJson,
  catalogSources,
}: ShippedCatalog = shippedCatalog): Promise<Result<Catalog, CatalogLoadError>> {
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
  const loadSource = sources[catalogModulePath(context.path)]
  return loadSource === undefined ? Result.success() : loadCatalogJson({ context, loadSource, manifest })
}

/** Parses no text that is not the pinned one. */
async function loadCatalogJson({
  context,
  loadSource,
  manifest,
}: {
  readonly context: CatalogFileContext
  readonly loadSource: LoadSource
  readonly manifest: RendererCatalogManifest
}): Promise<Result<unknown, CatalogJsonLoadFailure>> {
  const fail = (stage: CatalogJsonLoadFailure['stage'], cause: unknown) =>
    Result.failure({ kind: 'jsonLoad', context, stage, cause } as const)
  let text: string
  try {
    text = await loadSource()
  } catch (cause) {
    return fail('source-load', cause)
  }
  const verified = await manifest.verifyFile(context.path, text)
  if (verified.kind === 'failure') return fail('manifest-identity', new Error(verified.error))
  try {
    return Result.success(JSON.parse(text))
  } catch (cause) {
    return fail('json-parse', cause)
  }
}
