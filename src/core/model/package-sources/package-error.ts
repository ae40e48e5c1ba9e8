import type { FileNameRefusal } from '#core/values/names/file-name.ts'

/** A text that names where a package comes from. */
export type PackageSourceField =
  'npmPackageName' | 'gitHubOwner' | 'gitHubRepository' | 'gitHubSubdirectory' | 'gitHubCommitSha' | 'localFilePath'

/** A package or its source refused a value or an edit. */
export type PackageError =
  | { readonly kind: 'emptySourceField'; readonly field: PackageSourceField }
  | { readonly kind: 'invalidSourceField'; readonly field: PackageSourceField; readonly value: string }
  | { readonly kind: 'invalidOutputFileName'; readonly outputFileName: string; readonly reason: FileNameRefusal }

export const PackageError = {
  emptySourceField: (field: PackageSourceField): PackageError => ({ kind: 'emptySourceField', field }),

  invalidSourceField: (field: PackageSourceField, value: string): PackageError => ({
    kind: 'invalidSourceField',
    field,
    value,
  }),

  invalidOutputFileName: (outputFileName: string, reason: FileNameRefusal): PackageError => ({
    kind: 'invalidOutputFileName',
    outputFileName,
    reason,
  }),
}
