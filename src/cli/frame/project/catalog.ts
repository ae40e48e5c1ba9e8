import { resolve } from 'node:path'
import type { CliHost } from '#cli/frame/cli-command.ts'
import { type CliDiagnostic, CliFailure, cliDiagnostics } from '#cli/frame/cli-result.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { Result } from '#core/values/result.ts'
import { buildCatalogManifest } from '#host/catalog-files/catalog-folder.ts'
import { assembleCatalogFromFiles, loadCatalogFromDirectory } from '#host/catalog-files/load-catalog.ts'

type CommandCatalog = { readonly catalog: Catalog; readonly diagnostics: readonly CliDiagnostic[] }

type CatalogHost = Pick<CliHost, 'defaultCatalogsDir' | 'defaultCatalogsRemedy'>

export function assembleCatalogForCommand(
  catalogsDir: string,
  { defaultCatalogsDir, defaultCatalogsRemedy }: CatalogHost,
): Result<CommandCatalog, CliFailure> {
  const isDefault = resolve(catalogsDir) === resolve(defaultCatalogsDir)
  try {
    const { catalog, diagnostics } = isDefault
      ? assembleCatalogFromFiles(catalogsDir, buildCatalogManifest(catalogsDir).contents)
      : loadCatalogFromDirectory(catalogsDir)
    return Result.success({ catalog, diagnostics: cliDiagnostics(diagnostics) })
  } catch (error) {
    const cause = errorText(error)
    const remedy = isDefault
      ? defaultCatalogsRemedy
      : 'Pass --catalogs with the directory that holds the service catalogs, or leave --catalogs out to read ' +
        `${defaultCatalogsDir}, then run the command again`
    const message = `Could not assemble the service catalog from ${catalogsDir}: ${cause}. ${remedy}`
    return Result.failure(CliFailure.operation('CLI_CATALOG_UNAVAILABLE', message, cause))
  }
}
