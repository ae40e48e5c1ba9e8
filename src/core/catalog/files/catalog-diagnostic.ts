import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'

/** A finding about the catalog's files; it concerns no part of a project. */
export type CatalogDiagnostic = Diagnostic & {
  readonly code: `catalog.${string}`
  readonly severity: 'warning' | 'error'
  readonly anchor: { readonly kind: 'project' }
  /** The file, as a path inside the catalog folder. */
  readonly metadata: { readonly location: string }
}

export const CatalogDiagnostic = {
  of: ({ location, ...finding }: Pick<CatalogDiagnostic, 'code' | 'severity' | 'message'> & { location: string }) =>
    ({ ...finding, anchor: { kind: 'project' }, metadata: { location } }) satisfies CatalogDiagnostic,
}
