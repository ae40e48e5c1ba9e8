import type { LoadFailureKind } from './failure-kinds.ts'
import type { DirectoryCapability, MessageLocalization, MessageTexts } from './project-channels.ts'
import type { RegistryFailure, RegistryFailureReason } from './registry-failure.ts'
import type { HostLockEntry } from './remote-package.ts'

/** The replies of the channels that bring packages into a project. */
export type PackageChannelReplies = {
  /** null when the user cancelled or did not allow the folder to be read. */
  readonly selectPackageDirectory: SelectedPackageDirectory | null
  readonly loadPackageFromDirectory: PackageLoadReply
  readonly loadBundledFeaturePackage: PackageLoadReply
  /** null when the user cancelled. */
  readonly selectLocalDependencyProject: DirectoryCapability | null
  readonly fetchFeatureCatalog: FeatureCatalogReply
  readonly registryResolveVersion: ResolutionReply
  readonly registryResolveDeclared: ResolutionReply
  readonly registryResolveLocked: ResolutionReply
  readonly registryFetchPackage: FetchReply
  /** False when the window has no such operation. */
  readonly registryCancelOperation: boolean
}

/** The right to the folder that holds the chosen package folder. */
export type SelectedPackageDirectory = DirectoryCapability & { readonly selectedPackageDirectoryName: string }

export type PackageLoadReply =
  | {
      readonly kind: 'loaded'
      /** Snapshots; the model restores them. */
      readonly packages: readonly unknown[]
      /** Id of the package that was chosen; the others came along. */
      readonly importedPackageId: string
      /** Folders of the packages by package id. */
      readonly sourcePaths: MessageTexts
      readonly warnings: readonly PackageLoadFailure[]
    }
  | {
      readonly kind: 'failed'
      readonly errors: readonly PackageLoadFailure[]
      readonly warnings: readonly PackageLoadFailure[]
    }

export type PackageLoadFailure = {
  /** "validation" for a refused choice, "internal" for what nobody foresaw. */
  readonly kind: LoadFailureKind | 'validation' | 'internal'
  /** English. */
  readonly message: string
  readonly localization?: MessageLocalization
}

export type FeatureCatalogReply =
  /** `document` is JSON text. */
  | { readonly kind: 'success'; readonly document: string; readonly revision: string }
  | { readonly kind: 'failure'; readonly error: { readonly message: string } }

export type ResolutionReply =
  | { readonly kind: 'success'; readonly versionInfo: ResolvedVersion }
  | { readonly kind: 'refused'; readonly refusal: RegistryRefusal }
  | { readonly kind: 'failure'; readonly error: RegistryFailure }

export type ResolvedVersion = {
  /** Names the resolution in the request that fetches the package. */
  readonly resolutionId: string
  readonly version: string
  /** Of a package from GitHub. */
  readonly commitSha?: string
}

export type RegistryRefusal =
  | { readonly kind: 'busy' }
  | { readonly kind: 'resolutionLimit'; readonly limit: number }
  | { readonly kind: 'timeLimit'; readonly seconds: number }
  | { readonly kind: 'resolutionExpired'; readonly minutes: number }

export type FetchReply =
  | {
      readonly kind: 'fetched'
      /** Snapshot; the model restores it. */
      readonly package: unknown
      readonly lockEntry: HostLockEntry
      readonly warnings: readonly PackageFetchFailure[]
    }
  | { readonly kind: 'refused'; readonly refusal: RegistryRefusal }
  | { readonly kind: 'cancelled' }
  | {
      readonly kind: 'failed'
      readonly errors: readonly PackageFetchFailure[]
      readonly warnings: readonly PackageFetchFailure[]
    }

export type PackageFetchFailure = {
  /** English. */
  readonly message: string
  readonly reason?: RegistryFailureReason
  readonly localization?: MessageLocalization
}
