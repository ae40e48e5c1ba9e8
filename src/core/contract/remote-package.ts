import { z } from 'zod'

/** What to fetch, as a request names it. */
export const remoteLocator = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('npm'), packageName: z.string() }),
  z.strictObject({
    kind: z.literal('github'),
    owner: z.string(),
    repo: z.string(),
    subdirectory: z.string().optional(),
    commitSha: z.string().optional(),
  }),
])

const pinned = { packageId: z.string(), version: z.string(), integrity: z.string() }

/** A lock entry on its way between the processes. Whoever receives it restores its values. */
export const hostLockEntry = z.discriminatedUnion('sourceKind', [
  z.strictObject({ sourceKind: z.literal('npm'), ...pinned, packageName: z.string(), tarballUrl: z.string() }),
  z.strictObject({
    sourceKind: z.literal('github'),
    ...pinned,
    owner: z.string(),
    repo: z.string(),
    subdirectory: z.string().optional(),
    commitSha: z.string(),
  }),
])

export type HostLockEntry = Readonly<z.output<typeof hostLockEntry>>
