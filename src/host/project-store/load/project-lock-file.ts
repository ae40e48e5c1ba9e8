import { join } from 'node:path'
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type JsonReadFailure, readJsonFile } from '#host/files/project-json.ts'
import { ReadBoundary } from '#host/files/read-boundary.ts'
import { type ProjectLoadDiagnostic, ProjectLoadDiagnostics } from '#host/packages/load-diagnostics.ts'
import { PROJECT_LOCK_FILE, projectLockFile } from '#host/project-store/lock-file-form.ts'

export type ProjectLockContent = {
  /** At most one for each package. */
  readonly entries: readonly ProjectLockEntry[]
  /** The project must not be opened: without its pins it would get other packages. */
  readonly errors: readonly ProjectLoadDiagnostic[]
  /** Each tells of an entry that the next save drops. */
  readonly warnings: readonly ProjectLoadDiagnostic[]
}

/** Reads the pins inside the read boundary of the running operation. */
export function readProjectLock(projectDir: string): ProjectLockContent {
  const path = join(projectDir, PROJECT_LOCK_FILE)
  const file = readJsonFile(path, projectLockFile, 'lockFile')
  if (file.kind === 'failure') return { entries: [], errors: readErrors(path, file.error), warnings: [] }

  const entries = new Map<PackageId, ProjectLockEntry>()
  const warnings: ProjectLoadDiagnostic[] = []
  for (const [index, stored] of file.value.entries.entries()) {
    const label = `entries[${index}]`
    if (PackageId.create(stored.packageId).kind === 'failure') {
      warnings.push(ProjectLoadDiagnostics.invalidLockEntry(path, label, stored.packageId))
      continue
    }
    const entry = ProjectLockEntry.restore(stored)
    if (entry.kind === 'failure') {
      return { entries: [], errors: [damaged(path, 'fileInvalid')], warnings: [] }
    }
    const { packageId } = entry.value
    if (entries.has(packageId)) warnings.push(repeatedEntry(path, label, packageId))
    else entries.set(packageId, entry.value)
  }
  return { entries: [...entries.values()], errors: [], warnings }
}

/** A merge can leave the pins of both sides. */
const repeatedEntry = (path: string, label: string, packageId: PackageId): ProjectLoadDiagnostic =>
  ProjectLoadDiagnostics.duplicateId([path], {
    key: 'lockEntryRepeated',
    params: { lockFile: path, packageId, entry: label },
  })

function readErrors(path: string, failure: JsonReadFailure): readonly ProjectLoadDiagnostic[] {
  if (failure.kind === 'not_found') return []
  if (failure.kind === 'io_error') return [ProjectLoadDiagnostics.lockFileUnreadable(path, failure.cause.message)]
  if (failure.kind !== 'invalid_json') return [damaged(path, 'fileInvalid')]
  return [failure.hasConflictMarks ? ProjectLoadDiagnostics.openConflict(path) : damaged(path, 'fileDamaged')]
}

const damaged = (path: string, key: 'fileDamaged' | 'fileInvalid'): ProjectLoadDiagnostic =>
  ProjectLoadDiagnostics.schemaMismatch([path], { key, params: { path } })

/** The pins that a project has on disk; for callers that read nothing else of it. */
export function readProjectLockFile(projectDir: string): Result<readonly ProjectLockEntry[], ProjectLoadDiagnostic> {
  const { entries, errors } = ReadBoundary.enter(projectDir, [], () => readProjectLock(projectDir))
  const [error] = errors
  return error === undefined ? Result.success(entries) : Result.failure(error)
}
