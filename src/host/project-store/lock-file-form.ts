/*
 * Turns the lock entries of a project into the text of its lock file. The entries are checked
 * against the same schema that describes the file, and a refusal by the schema or by the JSON
 * writer comes back as a message in the result.
 */
import { z } from 'zod'
import { hostLockEntry } from '#core/contract/remote-package.ts'
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { Result } from '#core/values/result.ts'
import { projectJsonText } from '#host/files/project-json.ts'
import type { ManagedEntry } from './managed-entries.ts'

/** Pins the remote packages of a project. */
export const PROJECT_LOCK_FILE = 'project-lock.json' satisfies ManagedEntry

export const projectLockFile = z.strictObject({ schemaVersion: z.literal(1), entries: z.array(hostLockEntry) })

/** Refuses, with a message, what could not be read back. */
export function projectLockText(lockEntries: readonly ProjectLockEntry[]): Result<string, string> {
  // Sorting makes a copy, so the caller's array stays as it is, and the order in which packages
  // were added does not show in the file.
  const entries = lockEntries
    .toSorted((a, b) => compareIdentifierOrdinal(a.packageId, b.packageId))
    .map(ProjectLockEntry.toSnapshotDto)
  const content = { schemaVersion: 1, entries }
  const checked = projectLockFile.safeParse(content)
  if (!checked.success) {
    // An issue at entries, 0, packageId begins with "entries.0.packageId: ".
    const messages = checked.error.issues.map(({ path, message }) => `${path.join('.')}: ${message}`)
    return Result.failure(`Invalid lock entries: ${messages.join('; ')}`)
  }
  return Result.mapError(projectJsonText(content, 'lockFile'), ({ kind }) => `Invalid lock entries: ${kind}`)
}
