import type { PackageNotEditable } from '#core/values/errors/application-error.ts'
import type { FileNameRefusal } from '#core/values/names/file-name.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'

/** A text that names where a package comes from. */
export type PackageSourceField =
  'npmPackageName' | 'gitHubOwner' | 'gitHubRepository' | 'gitHubSubdirectory' | 'gitHubCommitSha' | 'localFilePath'

export type InvalidPackageVersion = { readonly kind: 'invalidPackageVersion'; readonly version: string }

/** What refers to a transform of the package. */
export type ActionTransformUsage = 'resourceBinding' | 'delegation' | 'domainType'

export type ActionTransformInUse = {
  readonly kind: 'actionTransformInUse'
  readonly packageId: PackageId
  readonly transformId: ActionTransformId
  readonly usage: ActionTransformUsage
  readonly count: number
}

/** A package never depends on itself. */
export type PackageDependsOnItself = { readonly kind: 'packageDependsOnItself'; readonly packageId: PackageId }

/** A package or its source refused a value or an edit. */
export type PackageError =
  | { readonly kind: 'emptySourceField'; readonly field: PackageSourceField }
  | { readonly kind: 'invalidSourceField'; readonly field: PackageSourceField; readonly value: string }
  | { readonly kind: 'invalidOutputFileName'; readonly outputFileName: string; readonly reason: FileNameRefusal }
  | InvalidPackageVersion
  | PackageNotEditable
  | ActionTransformInUse
  | PackageDependsOnItself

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

  invalidVersion: (version: string): InvalidPackageVersion => ({ kind: 'invalidPackageVersion', version }),

  dependsOnItself: (packageId: PackageId): PackageDependsOnItself => ({ kind: 'packageDependsOnItself', packageId }),
}
