import { z } from 'zod'
import { directoryCapability, loadFailureKind, messageLocalization, messageTexts } from './project-channels.ts'
import { registryFailure, registryFailureReason } from './registry-failure.ts'
import { hostLockEntry } from './remote-package.ts'

// What the host answers on the channels that bring packages into a project.

/** The right to the folder that holds the chosen package folder. */
export const selectedPackageDirectory = directoryCapability.extend({ selectedPackageDirectoryName: z.string() })

export type SelectedPackageDirectory = Readonly<z.output<typeof selectedPackageDirectory>>

const packageLoadFailure = z.strictObject({
  /** "validation" for a refused choice, "internal" for what nobody foresaw. */
  kind: z.union([loadFailureKind, z.enum(['validation', 'internal'])]),
  /** English. */
  message: z.string(),
  localization: messageLocalization.optional(),
})

export type PackageLoadFailure = Readonly<z.output<typeof packageLoadFailure>>

export const packageLoadReply = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('loaded'),
    /** Snapshots; the model restores them. */
    packages: z.array(z.unknown()).readonly(),
    /** Id of the package that was chosen; the others came along. */
    importedPackageId: z.string(),
    /** Folders of the packages by package id. */
    sourcePaths: messageTexts,
    warnings: z.array(packageLoadFailure).readonly(),
  }),
  z.strictObject({
    kind: z.literal('failed'),
    errors: z.array(packageLoadFailure).min(1).readonly(),
    warnings: z.array(packageLoadFailure).readonly(),
  }),
])

export type PackageLoadReply = Readonly<z.output<typeof packageLoadReply>>

export const featureCatalogReply = z.discriminatedUnion('kind', [
  /** `document` is JSON text. */
  z.strictObject({ kind: z.literal('success'), document: z.string(), revision: z.string() }),
  z.strictObject({ kind: z.literal('failure'), error: z.strictObject({ message: z.string() }) }),
])

export type FeatureCatalogReply = Readonly<z.output<typeof featureCatalogReply>>

const registryRefusal = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('busy') }),
  z.strictObject({ kind: z.literal('resolutionLimit'), limit: z.number() }),
  z.strictObject({ kind: z.literal('timeLimit'), seconds: z.number() }),
  z.strictObject({ kind: z.literal('resolutionExpired'), minutes: z.number() }),
])

export type RegistryRefusal = Readonly<z.output<typeof registryRefusal>>

const resolvedVersion = z.strictObject({
  /** Names the resolution in the request that fetches the package. */
  resolutionId: z.string(),
  version: z.string(),
  /** Of a package from GitHub. */
  commitSha: z.string().optional(),
})

export type ResolvedVersion = Readonly<z.output<typeof resolvedVersion>>

export const resolutionReply = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('success'), versionInfo: resolvedVersion }),
  z.strictObject({ kind: z.literal('refused'), refusal: registryRefusal }),
  z.strictObject({ kind: z.literal('failure'), error: registryFailure }),
])

export type ResolutionReply = Readonly<z.output<typeof resolutionReply>>

const packageFetchFailure = z.strictObject({
  /** English. */
  message: z.string(),
  reason: registryFailureReason.optional(),
  localization: messageLocalization.optional(),
})

export type PackageFetchFailure = Readonly<z.output<typeof packageFetchFailure>>

const fetchWarnings = z.array(packageFetchFailure).readonly()

export const fetchReply = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('fetched'),
    /** Snapshot; the model restores it. */
    package: z.unknown(),
    lockEntry: hostLockEntry,
    warnings: fetchWarnings,
  }),
  z.strictObject({ kind: z.literal('refused'), refusal: registryRefusal }),
  z.strictObject({ kind: z.literal('cancelled') }),
  z.strictObject({ kind: z.literal('failed'), errors: fetchWarnings, warnings: fetchWarnings }),
])

export type FetchReply = Readonly<z.output<typeof fetchReply>>
