import { type BigIntStats, existsSync, lstatSync, mkdirSync, readdirSync, rmdirSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import type { DirectoryNameRefusal } from '#core/contract/failure-kinds.ts'
import type { DirectoryCreationError } from '#core/contract/project-channels.ts'
import { assertNever } from '#core/values/invariant.ts'
import { type FileNameRefusal, validateFileName } from '#core/values/names/file-name.ts'
import { isSameEntry } from '#host/files/directory-identity.ts'
import { asError, errorCode } from '#host/files/error-code.ts'
import { fileFailureKindOf } from '#host/files/file-failure-kind.ts'
import { isLockLeftBehind, lockFileOf } from '#host/files/folder-lock.ts'
import { isInside } from '#host/files/guarded-file.ts'
import { isIgnoredName } from '#host/files/ignored-names.ts'
import { PROJECT_HEADER_FILE } from './project-header.ts'
import { findSaveBackup } from './save/save-backup-state.ts'
import { saveFoldersOf } from './save/save-folders.ts'

type DirectoryCreationOutcome =
  | { readonly kind: 'success'; readonly path: string }
  | { readonly kind: 'failure'; readonly error: DirectoryCreationError }

/**
 * Makes the folder of a new project, or takes one in which nothing would be lost. `assertAuthorized` throws when the
 * caller may no longer do so.
 */
export function createProjectDirectoryAt(
  parentDir: string,
  name: string,
  assertAuthorized: () => void = () => {},
): DirectoryCreationOutcome {
  const reason = nameRefusal(name)
  const parentPath = resolve(parentDir)
  const path = join(parentPath, name)
  if (reason !== undefined) return invalidName(reason, name)
  if (dirname(path) !== parentPath) return invalidName('outsideParent', name)

  assertAuthorized()
  try {
    mkdirSync(path)
  } catch (error) {
    if (errorCode(error) === 'EEXIST' && holdsOnlyRemains(path)) return { kind: 'success', path }
    return { kind: 'failure', error: creationError(path, error) }
  }
  const created = lstatSync(path, { bigint: true })
  try {
    assertAuthorized()
  } catch (refusal) {
    removeUnused(path, created)
    throw refusal
  }
  return { kind: 'success', path }
}

/**
 * Where the folder is to stand when somebody chose a place. Whoever made the folder while choosing means that one, and
 * no second one of the same name inside.
 */
export function placeOfProjectFolder(chosenDir: string, name: string): string {
  const isFolderItself = basename(chosenDir).normalize() === name.normalize() && holdsOnlyRemains(chosenDir)
  return isFolderItself ? dirname(chosenDir) : chosenDir
}

function nameRefusal(name: string): DirectoryNameRefusal | undefined {
  const validity = validateFileName(name)
  return validity.kind === 'failure' ? REASON_OF_REFUSAL[validity.error] : undefined
}

const REASON_OF_REFUSAL: Readonly<Record<FileNameRefusal, DirectoryNameRefusal>> = {
  empty: 'empty',
  current_directory: 'outsideParent',
  parent_directory: 'parentReference',
  path_traversal: 'pathSeparator',
  path_separator: 'pathSeparator',
  reserved_chars: 'reservedCharacters',
  reserved_device_name: 'reservedName',
  trailing_dot_or_space: 'trailingDotOrSpace',
}

const invalidName = (reason: DirectoryNameRefusal, name: string): DirectoryCreationOutcome => ({
  kind: 'failure',
  error: { code: 'DIRECTORY_INVALID_NAME', reason, message: invalidNameMessage(reason, name) },
})

function invalidNameMessage(reason: DirectoryNameRefusal, name: string): string {
  switch (reason) {
    case 'empty':
      return 'Directory name must not be empty'
    case 'outsideParent':
      return 'Directory name must name a new directory inside the parent directory'
    case 'parentReference':
      return "Directory name must not be '..'"
    case 'pathSeparator':
      return 'Directory name must not contain path separators'
    case 'reservedCharacters':
      return `Directory name "${name}" contains a character Windows reserves or a control character`
    case 'reservedName':
      return `Directory name "${name}" is a reserved name`
    case 'trailingDotOrSpace':
      return `Directory name "${name}" must not end with a dot or a space`
    default:
      return assertNever(reason)
  }
}

function creationError(path: string, error: unknown): DirectoryCreationError {
  if (errorCode(error) === 'EEXIST') {
    const existing = { code: 'DIRECTORY_ALREADY_EXISTS', message: `Directory already exists: ${path}` } as const
    // An interrupted save may have left the header in its backup.
    const holdsProject = existsSync(join(path, PROJECT_HEADER_FILE)) || findSaveBackup(path) !== undefined
    return holdsProject ? { ...existing, existingProject: true } : existing
  }
  const failureKind = fileFailureKindOf(error)
  if (failureKind === 'accessDenied') {
    return { code: 'DIRECTORY_PERMISSION_DENIED', message: `Permission denied: ${path}` }
  }
  const cause = asError(error).message
  return { code: 'DIRECTORY_CREATE_FAILED', message: `Failed to create directory: ${cause}`, failureKind, cause }
}

/**
 * Whether the folder is empty, but for what an interrupted creation has left. One that holds a package or another file
 * may be a project whose header is in a backup just now.
 */
function holdsOnlyRemains(projectDir: string): boolean {
  try {
    if (existsSync(lockFileOf(projectDir)) && !isLockLeftBehind(projectDir)) return false
    const { stagingDir } = saveFoldersOf(projectDir)
    const files = readdirSync(projectDir, { recursive: true, withFileTypes: true }).filter(
      (entry) => !entry.isDirectory(),
    )
    return files.every(({ parentPath, name }) => {
      const path = join(parentPath, name)
      return isIgnoredName(name) || path === lockFileOf(projectDir) || isInside(stagingDir, path)
    })
  } catch {
    return false
  }
}

/** Only the folder that was made here, and only while nobody has put anything into it. */
function removeUnused(path: string, created: BigIntStats): void {
  try {
    if (isSameEntry(lstatSync(path, { bigint: true }), created)) rmdirSync(path)
  } catch (cause) {
    console.error(`[ProjectDirectory] Authorization failed and ${path} could not be removed`, cause)
  }
}
