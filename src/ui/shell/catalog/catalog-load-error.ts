import type { CatalogDiagnostic } from '#core/catalog/files/catalog-diagnostic.ts'
import {
  type CatalogFileIssue,
  type CatalogReadFailure,
  formatFileIssues,
} from '#core/catalog/files/catalog-source-reader.ts'
import { type CatalogFileLocation, describeLocation, SERVICES_FILE_NAME } from '#core/catalog/files/service-files.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxServiceName } from '#core/values/names/catalog-names.ts'
import { catalogModulePath } from './renderer-catalog-manifest.ts'

/** In the order in which a file meets them. */
type CatalogLoadStage = 'source-load' | 'manifest-identity' | 'json-parse' | 'schema-validation' | 'assemble'

/** What a failure is about. */
export type CatalogFileContext = {
  /** From the catalog's root; empty for the whole catalog. */
  readonly path: string
  readonly serviceName?: KvxServiceName
}

export const catalogFileContext = (location: CatalogFileLocation): CatalogFileContext => {
  const { path, serviceName } = describeLocation(location)
  return { path, serviceName }
}

const CATALOG_ROOT_CONTEXT: CatalogFileContext = { path: '' }
export const SERVICES_CONTEXT = catalogFileContext({ kind: 'servicesFile', fileName: SERVICES_FILE_NAME })

/** A text that cannot be had, is not the pinned one, or no JSON. */
export type CatalogJsonLoadFailure = {
  readonly kind: 'jsonLoad'
  readonly context: CatalogFileContext
  readonly stage: 'source-load' | 'manifest-identity' | 'json-parse'
  readonly cause: unknown
}

type CatalogLoadReason =
  | { readonly cause: unknown }
  | { readonly issues: readonly CatalogFileIssue[] }
  | { readonly diagnostics: readonly CatalogDiagnostic[] }

export type CatalogLoadError = Error & {
  readonly context: CatalogFileContext
  readonly stage: CatalogLoadStage
} & CatalogLoadReason

export function createCatalogLoadError({
  context,
  stage,
  ...reason
}: {
  readonly context: CatalogFileContext
  readonly stage: CatalogLoadStage
} & CatalogLoadReason): CatalogLoadError {
  const subject = context.path === '' ? 'The catalog' : `The catalog file ${context.path}`
  const error = new Error(`${subject} failed to load at stage "${stage}": ${describeReason(reason)}`)
  return Object.assign(error, { name: 'CatalogLoadError', context, stage, ...reason })
}

function describeReason(reason: CatalogLoadReason): string {
  if ('issues' in reason) return formatFileIssues(reason.issues)
  if ('diagnostics' in reason) return reason.diagnostics.map(({ message }) => message).join(' ')
  return reason.cause instanceof Error ? reason.cause.message : String(reason.cause)
}

export function mapCatalogLoadFailure(failure: CatalogReadFailure | CatalogJsonLoadFailure): CatalogLoadError {
  switch (failure.kind) {
    case 'assembly':
      return createCatalogLoadError({
        context: CATALOG_ROOT_CONTEXT,
        stage: 'assemble',
        diagnostics: failure.diagnostics,
      })
    case 'missingFile': {
      const context = catalogFileContext(failure.location)
      const cause = new Error(`Required catalog file is missing: ${catalogModulePath(context.path)}`)
      return createCatalogLoadError({ context, stage: 'source-load', cause })
    }
    case 'invalidSchema':
      return createCatalogLoadError({
        context: catalogFileContext(failure.location),
        stage: 'schema-validation',
        issues: failure.issues,
      })
    case 'jsonLoad':
      return createCatalogLoadError(failure)
    default:
      return assertNever(failure)
  }
}
