/*
 * Checks where templates may go, writes them, and clears away those that earlier runs left for
 * packages without resources. The checks return a failure or undefined and write nothing, so they
 * belong before writeTemplates. removeOldTemplates belongs after it, because it compares old files
 * with the ones just written to avoid deleting a new template under an old name. Problems during
 * removal become warnings for each file and never a failure of the command.
 */
import type { BigIntStats } from 'node:fs'
import { lstat, mkdir, open, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { type CliDiagnostic, CliFailure } from '#cli/frame/cli-result.ts'
import { fileErrorRemedy } from '#cli/frame/file-error-remedy.ts'
import { TEMPLATE_VERSION_KEY } from '#core/deploy/template/template-yaml.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { errorCode } from '#host/files/error-code.ts'
import { writeGeneratedFiles } from '#host/files/export/write-files.ts'
import { projectAround } from '#host/project-store/project-around.ts'

/** The file that takes the template of a package. */
export type TemplateFileEntry = { readonly fileName: string; readonly packageId: PackageId }

/** Among its packages a project takes nothing else, and would not be opened again. */
export async function checkOutsidePackages(outDir: string): Promise<CliFailure | undefined> {
  const projectDir = await projectAround(outDir)
  if (projectDir === undefined) return undefined
  const message =
    `${outDir} lies in ${join(projectDir, 'packages')}, which holds the packages of the project and nothing else; no template was ` +
    'written. Pass an --out outside it'
  return CliFailure.usage('CLI_TEMPLATE_PATH_IN_PACKAGES', message, outDir)
}

/** The first path that no template can be written to; nothing is written before all are free. */
export async function checkTemplateTargets(
  outDir: string,
  entries: readonly TemplateFileEntry[],
): Promise<CliFailure | undefined> {
  for (const { fileName, packageId } of entries) {
    const path = join(outDir, fileName)
    try {
      // This follows links, so a link to a regular file is a usable target.
      const status = await stat(path)
      // A regular file that exists already does not block the run.
      if (status.isFile()) continue
      const kind = status.isDirectory() ? 'a directory' : 'not a regular file'
      const message =
        `${path} is ${kind}, so the template of ${packageId} cannot be written there; no template was written. ` +
        `Move or rename ${path}, or pass another --out`
      return CliFailure.usage('CLI_TEMPLATE_PATH_OCCUPIED', message, path)
    } catch (error) {
      const code = errorCode(error) ?? 'unknown error'
      // Nothing there yet is the normal case of a first run. Any other code, such as EACCES, stops
      // the command, because the target could not be judged.
      if (code === 'ENOENT') continue
      const message = `${path} could not be checked before writing (${code}); no template was written. ${fileErrorRemedy(code)}`
      return CliFailure.operation('CLI_TEMPLATE_WRITE_FAILED', message, code)
    }
  }
  return undefined
}

/** Makes the directory where there is none. */
export async function writeTemplates(
  outDir: string,
  templates: readonly (TemplateFileEntry & { readonly yaml: string })[],
): Promise<CliFailure | undefined> {
  try {
    // With `recursive`, missing parents are made as well, and a directory that exists is no error.
    await mkdir(outDir, { recursive: true })
  } catch (error) {
    return unwritten(outDir, error, [])
  }
  const files = templates.map(({ fileName, yaml }) => ({ fileName, content: yaml }))
  const { writtenFiles, failedFiles } = await writeGeneratedFiles(outDir, files)
  const [failed] = failedFiles
  // Only the first failed file is told, together with the files that did get written. With no
  // failed file this gives undefined, which means success.
  return failed && unwritten(join(outDir, failed.fileName), failed.cause, writtenFiles)
}

function unwritten(path: string, error: unknown, written: readonly string[]): CliFailure {
  const code = errorCode(error) ?? 'unknown error'
  // After a partial failure the user has to know what is on disk: with shop.yaml written, the
  // message says "only shop.yaml was written".
  const others = written.length === 0 ? 'no template was written' : `only ${written.join(', ')} was written`
  const message = `${path} could not be written (${code}); ${others}. ${fileErrorRemedy(code)}`
  return CliFailure.operation('CLI_TEMPLATE_WRITE_FAILED', message, code)
}

/** What tells a file from all others; some file systems have nothing to offer. */
type FileIdentity = Pick<BigIntStats, 'dev' | 'ino'>

/**
 * An inode number of zero is taken as no identity. If it were compared, all files on such a file
 * system would look like the same one.
 */
const fileIdentityOf = ({ dev, ino }: BigIntStats): FileIdentity | undefined => (ino === 0n ? undefined : { dev, ino })

/**
 * The templates of this run that the named file is: where the letter case of names does not count, an old name leads to
 * a new file.
 */
async function sameFileEntries(
  outDir: string,
  entriesByLowerCaseName: ReadonlyMap<string, readonly TemplateFileEntry[]>,
  fileName: string,
  identity: FileIdentity | undefined,
  identityOf = fileIdentityOf,
): Promise<readonly TemplateFileEntry[]> {
  const same: TemplateFileEntry[] = []
  // The keys of the map are lower case, so the name is lowered for the lookup. Names that differ
  // in more than letter case are never compared.
  for (const entry of entriesByLowerCaseName.get(fileName.toLowerCase()) ?? []) {
    // The same spelling in the same directory is the same file, so no identity is needed.
    if (entry.fileName === fileName) {
      same.push(entry)
    } else if (identity !== undefined) {
      const status = await statusOfEntry(join(outDir, entry.fileName))
      const other = status && identityOf(status)
      // For the old name shop.yaml and the new name Shop.yaml, equal device and inode numbers mean
      // one file under two spellings. If the new file is not there, `other` is undefined, the
      // first comparison fails and the second is not reached.
      if (other?.dev === identity.dev && other.ino === identity.ino) same.push(entry)
    }
  }
  return same
}

/** Without following links; nothing where there is no file. */
async function statusOfEntry(path: string): Promise<BigIntStats | undefined> {
  try {
    // Bigint stats keep inode numbers exact. As plain numbers, two large ones could round to the
    // same value and make different files look alike.
    return await lstat(path, { bigint: true })
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return undefined
    throw error
  }
}

function keptTemplateNote(path: string, packageIds: readonly PackageId[]): string {
  const owners = packageIds.length === 1 ? 'that package no longer produces' : 'those packages no longer produce'
  return (
    `${path} is named as the template of ${packageIds.join(', ')}, but this file system reports no file identity, so ` +
    `whether it is a template this run wrote is not known and it was kept. If ${owners} resources, delete it before ` +
    'deploying this directory. Sent again, it would bring back what was taken out of the project.'
  )
}

/** Removes what earlier runs wrote for packages that have no template any more, and touches no other file. */
export async function removeOldTemplates(
  outDir: string,
  entries: readonly TemplateFileEntry[],
  withoutTemplate: readonly TemplateFileEntry[],
  identityOf = fileIdentityOf,
): Promise<readonly CliDiagnostic[]> {
  // Grouped by lower case name because sameFileEntries looks names up that way.
  const written = Map.groupBy(entries, ({ fileName }) => fileName.toLowerCase())
  const diagnostics: CliDiagnostic[] = []
  // Grouped by the exact name, so a file that several packages share is handled once and its
  // message names them all.
  for (const [fileName, owners] of Map.groupBy(withoutTemplate, (entry) => entry.fileName)) {
    const path = join(outDir, fileName)
    const packageIds = owners.map(({ packageId }) => packageId)
    // The try block sits inside the loop: a file that cannot be examined or removed gives a
    // warning, and the next ones still get their turn.
    try {
      const status = await statusOfEntry(path)
      if (status === undefined) continue
      const identity = identityOf(status)
      // This has to come before any removal. A match means that this run wrote the file, and
      // removing it would delete a new template.
      if ((await sameFileEntries(outDir, written, fileName, identity, identityOf)).length > 0) continue
      // With no identity, a differently spelled new name may still lead to this file, so it is
      // kept with a warning instead of being removed.
      diagnostics.push(
        identity === undefined
          ? { severity: 'warning', message: keptTemplateNote(path, packageIds) }
          : await removeOldTemplate(path, status, packageIds),
      )
    } catch (error) {
      const code = errorCode(error) ?? 'unknown error'
      const message =
        `${path} may be an old template of ${packageIds.join(', ')} and could not be removed (${code}). ` +
        `${fileErrorRemedy(code)}, and delete it before deploying this directory`
      diagnostics.push({ severity: 'warning', message })
    }
  }
  return diagnostics
}

async function removeOldTemplate(
  path: string,
  status: BigIntStats,
  packageIds: readonly PackageId[],
): Promise<CliDiagnostic> {
  const owners = packageIds.join(', ')
  // The status comes from lstat, so a symbolic link is not a regular file here and is kept. The
  // order matters too: only a regular file is opened, as opening something like a named pipe could
  // block.
  if (!status.isFile() || !(await isTemplate(path))) {
    const message = `${path} is named as the template of ${owners}, which has no resources, but is none; it was kept`
    return { severity: 'warning', message }
  }
  await rm(path)
  return { severity: 'info', message: `${path} was removed: ${owners} has no resources any more` }
}

async function isTemplate(path: string): Promise<boolean> {
  const file = await open(path)
  try {
    // Room for the key and its colon. The buffer starts as zeros, so a file shorter than that
    // leaves zeros at the end and does not match.
    const begin = Buffer.alloc(TEMPLATE_VERSION_KEY.length + 1)
    await file.read(begin, 0, begin.length, 0)
    // Latin-1 turns each byte into one character, so this compares byte by byte. The key has to be
    // the very start of the file: a comment or a byte order mark before it makes the file count as
    // no template.
    return begin.toString('latin1') === `${TEMPLATE_VERSION_KEY}:`
  } finally {
    // Closes the handle even when the read fails, and before removeOldTemplate deletes the file.
    await file.close()
  }
}
