import { z } from 'zod'

/** Fields of a request for a remote package, as a person fills them in. */
const INSTALL_FIELDS = ['packageName', 'owner', 'repo', 'subdirectory', 'commitSha', 'versionRange'] as const

export type InstallField = (typeof INSTALL_FIELDS)[number]

const registry = z.enum(['npm', 'github'])
/** Owner and repository, as in "owner/repository". */
const commit = { repository: z.string(), commitSha: z.string() }

/** Why a package source failed, as far as the user can do something about it. */
export const registryFailureReason = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('httpStatus'), status: z.number() }),
  z.strictObject({ kind: z.literal('unreachable') }),
  z.strictObject({ kind: z.literal('timedOut') }),
  /** An answer does not read as expected. */
  z.strictObject({ kind: z.literal('upstreamInvalid') }),
  z.strictObject({ kind: z.literal('invalidInput'), field: z.enum(INSTALL_FIELDS), value: z.string() }),
  z.strictObject({ kind: z.literal('packageNotFound'), registry, name: z.string() }),
  z.strictObject({
    kind: z.literal('noVersionSatisfies'),
    registry,
    name: z.string(),
    range: z.string(),
    publishedCount: z.number(),
    latestVersion: z.string().optional(),
  }),
  z.strictObject({
    kind: z.literal('commitVersionOutsideRange'),
    ...commit,
    version: z.string(),
    range: z.string(),
  }),
  z.strictObject({
    kind: z.literal('varnVersionUnsupported'),
    ...commit,
    /** Versions of this program: the least that the package needs, and the one that runs. */
    required: z.string(),
    running: z.string(),
  }),
  z.strictObject({
    kind: z.literal('noPackageJson'),
    ...commit,
    commitOrigin: z.enum(['named', 'defaultBranchHead']),
    path: z.string(),
  }),
  z.strictObject({ kind: z.literal('packageIdNotInRepository'), ...commit, packageId: z.string() }),
  /** `resetAt` is ISO 8601. */
  z.strictObject({ kind: z.literal('rateLimited'), resetAt: z.string().optional() }),
  z.strictObject({ kind: z.literal('cancelled') }),
  /** The address of the registry is a setting: a member of the settings file, or a variable of the environment. */
  z.strictObject({
    kind: z.literal('registryNotSet'),
    setting: z.string(),
    settingsFile: z.string(),
    variable: z.string(),
  }),
])

export type RegistryFailureReason = z.output<typeof registryFailureReason>

export const registryFailure = z.strictObject({
  /** English. */
  message: z.string(),
  /** Missing where a source broke its protocol. */
  reason: registryFailureReason.optional(),
})

export type RegistryFailure = Readonly<z.output<typeof registryFailure>>
