/*
 * Finds reasons not to create a project, and words what the user can do about a directory that
 * could not be made. Two checks run before anything is written: one probes the file system with
 * the longest names, the other looks for a surrounding project. After a failed creation,
 * directoryRefusalRemedy turns the error code into advice, and for a general failure it inspects
 * the parent path on disk before falling back to a fixed sentence. Nothing here writes to the
 * disk.
 */
import { lstat, readlink, realpath, stat } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { CliFailure } from '#cli/frame/cli-result.ts'
import { optionText } from '#cli/frame/shell-word.ts'
import type { HostFileFailureKind } from '#core/contract/failure-kinds.ts'
import type { DirectoryCreationError } from '#core/contract/project-channels.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { errorCode } from '#host/files/error-code.ts'
import { projectAround } from '#host/project-store/project-around.ts'
import { stagingDir } from '#host/project-store/project-identity.ts'

export type NewProject = {
  /** As it was typed. */
  readonly parentDir: string
  /** Names the new directory too. */
  readonly projectName: string
  /**
   * Becomes a folder name below packages, so its length counts in the path check.
   */
  readonly packageId: PackageId
}

/** Looks, before anything is made, whether the file system takes the longest names that the first save needs. */
export async function checkProjectPathLength(
  { parentDir, projectName, packageId }: NewProject,
  packageFolder: string,
): Promise<CliFailure | undefined> {
  // Resolves links, because the real path is the one whose length counts. A parent that cannot be
  // resolved passes this check, and the attempt to create the directory reports it.
  const realParent = await realpath(parentDir).catch(() => undefined)
  if (realParent === undefined) return undefined
  // The folder name is tried directly in the existing parent: in the deeper path below, the lookup
  // can stop at the first missing directory with ENOENT and never judge this name.
  if (await isTooLong(join(realParent, packageFolder))) {
    return tooLong(
      `the directory of the package ${JSON.stringify(packageId)} would be named ${JSON.stringify(packageFolder)} ` +
        `(${Buffer.byteLength(packageFolder)} bytes), longer than the file system of ${realParent} allows for a name`,
      'Run project create again with a shorter --package-id',
    )
  }
  // The first save goes through the staging directory, which makes this path longer than the final
  // place of the same manifest.
  const manifest = join(stagingDir(join(realParent, projectName)), 'packages', packageFolder, 'package.json')
  if (!(await isTooLong(manifest))) return undefined
  return tooLong(
    `saving the project writes ${manifest} (${Buffer.byteLength(manifest)} bytes), a path longer than the file ` +
      'system allows',
    'Run project create again with a shorter --package-id or --name, or in a parent directory with a shorter path',
  )
}

/** Among its packages a project takes nothing else, and would not be opened again. */
export async function checkOutsideProjects({ parentDir, projectName }: NewProject): Promise<CliFailure | undefined> {
  // Asks about the place the new project would get, not about the parent, so a parent that is
  // itself a packages folder is caught too.
  const around = await projectAround(join(parentDir, projectName))
  if (around === undefined) return undefined
  const message =
    `Nothing was created: ${parentDir} lies in ${join(around, 'packages')}, which holds the packages of the project and ` +
    `nothing else. Run project create again with another <parent-dir>`
  return CliFailure.usage('CLI_PROJECT_IN_PACKAGES', message, parentDir)
}

/**
 * Probes without creating: a path that does not exist yet fails with ENOENT, which counts as short
 * enough. Just ENAMETOOLONG is a refusal.
 */
const isTooLong = async (path: string): Promise<boolean> => (await codeOf(lstat(path))) === 'ENAMETOOLONG'

const tooLong = (fact: string, remedy: string) =>
  CliFailure.usage('CLI_PROJECT_PATH_TOO_LONG', `Nothing was created: ${fact}. ${remedy}`)

/**
 * Turns a file system call into its error code, or undefined when it succeeds.
 */
const codeOf = (asked: Promise<unknown>): Promise<string | undefined> => asked.then(() => undefined, errorCode)

const ANOTHER_PLACE = 'run project create again with another --name or <parent-dir>'

/** What to do about a directory that was not made; nothing where the refusal says it already. */
export async function directoryRefusalRemedy(
  refusal: DirectoryCreationError,
  { parentDir, projectName }: NewProject,
): Promise<string | undefined> {
  switch (refusal.code) {
    case 'DIRECTORY_INVALID_NAME':
      return 'Pass another --name'
    case 'DIRECTORY_ALREADY_EXISTS': {
      const dirOption = optionText('dir', join(parentDir, projectName))
      return refusal.existingProject
        ? `It already holds a project: work on that one with ${dirOption}, or ${ANOTHER_PLACE}`
        : `To make a new project, ${ANOTHER_PLACE}`
    }
    case 'DIRECTORY_PERMISSION_DENIED':
      return (
        `The account running the command may not write to ${parentDir}: run project create again with a <parent-dir> ` +
        `it may write to, or change the permissions of ${parentDir}`
      )
    case 'DIRECTORY_CREATE_FAILED':
      // What is found on the disk is more exact than the kind of failure, so it goes first. The
      // table answers when the parent turns out to be a folder or cannot be examined.
      return (await parentDirRemedy(parentDir)) ?? FAILURE_REMEDIES[refusal.failureKind]
    default:
      return assertNever(refusal)
  }
}

/**
 * The Record type makes the compiler demand a sentence for each kind of failure.
 */
const FAILURE_REMEDIES: Readonly<Record<HostFileFailureKind, string>> = {
  accessDenied: 'Run project create again with a <parent-dir> that you may write to',
  readOnly: 'The disk is read-only: run project create again with a <parent-dir> on another one',
  diskFull: 'The disk is full: free some space, then run project create again',
  nameTooLong: 'Run project create again with a shorter --name',
  missing: 'Run project create again with a <parent-dir> that exists',
  inUse: 'Another program uses the <parent-dir>: close it, then run project create again',
  tooManyOpenFiles: 'Too many files are open: close other programs, then run project create again',
  other: 'Check the <parent-dir> and the disk that holds it, then run project create again',
}

const FOLDER_NEEDED = 'run project create again with a <parent-dir> that is a folder'

/** What is wrong with the parent directory; nothing when it is a folder, or when that cannot be told. */
async function parentDirRemedy(parentDir: string): Promise<string | undefined> {
  const parentPath = resolve(parentDir)
  // Climbs to the nearest entry that exists. For file/x, where file is a plain file, lstat of x
  // gives ENOTDIR, and the next round finds the file and names it as the cause.
  for (let path = parentPath; ; path = dirname(path)) {
    // Gives either the stats or an error code, which the typeof below tells apart. Because lstat
    // does not follow links, a dangling link is found here instead of passing for a missing entry.
    const found = await lstat(path).catch(errorCode)
    if (typeof found !== 'object') {
      const isMissing = found === 'ENOENT' || found === 'ENOTDIR'
      // The root is its own dirname, so this comparison keeps the loop from running forever.
      if (isMissing && path !== dirname(path)) continue
      return undefined
    }
    if (found.isSymbolicLink()) {
      const link = await symlinkParentStep(path, FOLDER_NEEDED)
      // The sentence may be undefined here, when the link cannot be read. A link to a folder falls
      // through and is treated as a folder.
      if (link.kind === 'step') return link.sentence
    } else if (!found.isDirectory()) {
      return `${path} is ${found.isFile() ? 'a file' : 'something other than a file'}, not a folder: ${FOLDER_NEEDED}`
    }
    // An existing folder was reached. If that took climbing, the parent itself is what is missing.
    return path === parentPath
      ? undefined
      : `${parentDir} does not exist: create it first, or run project create again with a <parent-dir> that exists`
  }
}

type SymlinkStep = { readonly kind: 'folder' } | { readonly kind: 'step'; readonly sentence?: string }

/** Where a symbolic link on the way to the parent directory leads. */
async function symlinkParentStep(path: string, remedy: string): Promise<SymlinkStep> {
  const target = await readlink(path).catch(() => undefined)
  if (target === undefined) return { kind: 'step' }
  const link = `${path} is a symbolic link to ${target}, which`
  try {
    // Unlike lstat, stat follows the whole chain of links and throws when the chain breaks.
    if ((await stat(path)).isDirectory()) return { kind: 'folder' }
    return { kind: 'step', sentence: `${link} is not a folder: ${remedy}` }
  } catch (error) {
    // ENOENT means that the target is missing. Other errors, such as a loop of links, just show
    // that no folder is reached.
    const sentence =
      errorCode(error) === 'ENOENT'
        ? `${link} leads to nothing that exists: run project create again with a <parent-dir> that is an existing folder`
        : `${link} does not lead to a folder: ${remedy}`
    return { kind: 'step', sentence }
  }
}
