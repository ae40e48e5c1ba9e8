import { join } from 'node:path'
import { unlocalizedApplicationErrorText } from '#core/messages/errors/unlocalized-error.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { Project } from '#core/model/project/project.ts'
import { normalizeNamespacePrefix } from '#core/model/project/project-snapshot-codec.ts'
import { Result } from '#core/values/result.ts'
import { PROJECT_FILE_FORMS, type ProjectFileKind } from '#host/files/bounded-file.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { projectJsonText } from '#host/files/project-json.ts'
import type { PackageFileRefusal } from '#host/packages/package-files/package-to-files.ts'
import { PROJECT_LOCK_FILE, projectLockText } from '#host/project-store/lock-file-form.ts'
import { PROJECT_HEADER_FILE, PROJECT_SCHEMA_VERSION } from '#host/project-store/project-header.ts'
import { type PersistedPackage, storedPackagePath } from './persisted-file-names.ts'
import { SaveStepFailure } from './save-step-failure.ts'
import type { ProjectFiles } from './stage-files.ts'

/** What a file would hold could not be read back. */
export type ProjectContentFailure = {
  /** English. */
  readonly message: string
} & (
  | {
      readonly kind: 'file_too_large'
      /** Below the project folder. */
      readonly location: string
      readonly fileKind: ProjectFileKind
      readonly sizeBytes: number
      readonly maxBytes: number
    }
  | { readonly kind: 'conversion_error' }
)

type ProjectContent = {
  readonly project: Project
  /** Canonical. */
  readonly projectDir: string
  readonly lockEntries: readonly ProjectLockEntry[]
  readonly packages: readonly PersistedPackage[]
}

/** Everything that the folder of the project will hold. Pauses after each file of a package. */
export function* projectFilesOf({
  project,
  projectDir,
  lockEntries,
  packages,
}: ProjectContent): Generator<undefined, Result<ProjectFiles, ProjectContentFailure | SaveStepFailure>> {
  const contents = new Map<string, string>()
  for (const { pkg, files } of packages) {
    const folder = storedPackagePath(pkg)
    for (const file of files) {
      const location = `${folder}/${file.path}`
      const text = file.text()
      if (text.kind === 'failure') return Result.failure(contentFailure(location, file.kind, text.error))
      contents.set(location, text.value)
      yield
    }
  }
  if (lockEntries.length > 0 || statusOf(join(projectDir, PROJECT_LOCK_FILE)) !== undefined) {
    const text = projectLockText(lockEntries)
    if (text.kind === 'failure') {
      const file = { projectDir, location: PROJECT_LOCK_FILE }
      return Result.failure(SaveStepFailure.writeFailed(file, new Error(text.error)))
    }
    contents.set(PROJECT_LOCK_FILE, text.value)
  }
  const header = projectHeaderText(project)
  return header.kind === 'success'
    ? Result.success(contents.set(PROJECT_HEADER_FILE, header.value))
    : Result.failure(contentFailure(PROJECT_HEADER_FILE, 'header', header.error))
}

function projectHeaderText(project: Project): ReturnType<typeof projectJsonText> {
  const namespacePrefix = normalizeNamespacePrefix(project.namespacePrefix)
  const named = namespacePrefix === '' ? {} : { namespacePrefix }
  return projectJsonText({ schemaVersion: PROJECT_SCHEMA_VERSION, ...named }, 'header')
}

function contentFailure(
  location: string,
  fileKind: ProjectFileKind,
  refusal: PackageFileRefusal,
): ProjectContentFailure {
  if (refusal.kind !== 'tooLarge') {
    const message = `The project was not saved, because ${location} could not be written: ${reasonOf(refusal)}`
    return { kind: 'conversion_error', message }
  }
  const { sizeBytes, maxBytes } = refusal
  const message =
    `The project was not saved, because the ${PROJECT_FILE_FORMS[fileKind].label} ${location} would be ${sizeBytes} ` +
    `bytes long, and no more than ${maxBytes} can be read back. Make its content smaller, then save again.`
  return { kind: 'file_too_large', location, fileKind, sizeBytes, maxBytes, message }
}

function reasonOf(refusal: Exclude<PackageFileRefusal, { readonly kind: 'tooLarge' }>): string {
  switch (refusal.kind) {
    case 'nonFiniteNumber':
      return `"${refusal.key}" is ${refusal.value}, for which JSON has no number`
    case 'refused':
      return refusal.cause.message
    default:
      return unlocalizedApplicationErrorText(refusal)
  }
}
