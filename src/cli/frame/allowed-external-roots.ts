/*
 * Turns the values of the repeated `--allow-external` option into absolute paths, once each is
 * known to lead to a directory. Values are checked one after the other, and the first bad one ends
 * the reading with a usage failure, so roots come back only when all of them pass. An option that
 * was not given yields empty lists.
 */
import { realpath, stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import { Result } from '#core/values/result.ts'
import { errorCode } from '#host/files/error-code.ts'
import type { ParsedOptions } from './cli-command.ts'
import { type CliDiagnostic, CliFailure } from './cli-result.ts'
import { fileErrorRemedy } from './file-error-remedy.ts'

/** Repeated option for directories outside the project to which its symbolic links may lead. */
export const ALLOW_EXTERNAL_OPTION = 'allow-external'

type AllowedExternalRoots = {
  /** Absolute paths, as the user named them. */
  readonly roots: readonly string[]
  readonly notes: readonly CliDiagnostic[]
}

export async function readAllowedExternalRoots({
  repeatedOptions,
}: Pick<ParsedOptions, 'repeatedOptions'>): Promise<Result<AllowedExternalRoots, CliFailure>> {
  const roots: string[] = []
  const notes: CliDiagnostic[] = []
  for (const value of repeatedOptions.get(ALLOW_EXTERNAL_OPTION) ?? []) {
    const option = `--${ALLOW_EXTERNAL_OPTION} ${value}`
    // It would mean the working directory.
    if (value === '') return Result.failure(unresolvedRoot(option, 'ENOENT'))
    // This works on the text alone: a relative value is taken from the working directory, and
    // links in it stay as they are.
    const path = resolve(value)
    try {
      const realPath = await realpath(path)
      if (!(await stat(realPath)).isDirectory()) {
        return Result.failure(CliFailure.usage('CLI_ALLOW_EXTERNAL_NOT_DIRECTORY', `${option}: not a directory`))
      }
      roots.push(path)
      // A link anywhere in the path counts: if /a leads to /b, the value /a/x is noted as /b/x.
      if (realPath !== path) notes.push({ severity: 'info', message: `${option}: allowing ${realPath}` })
    } catch (error) {
      return Result.failure(unresolvedRoot(option, errorCode(error)))
    }
  }
  return Result.success({ roots, notes })
}

function unresolvedRoot(option: string, code = 'unknown error'): CliFailure {
  // ENOTDIR means that a part before the last is no directory, as in `file/below`.
  if (code === 'ENOENT' || code === 'ENOTDIR') {
    return CliFailure.usage('CLI_ALLOW_EXTERNAL_NOT_FOUND', `${option}: no such directory`)
  }
  const remedy =
    code === 'ELOOP'
      ? 'Its symbolic links lead back to themselves: pass the directory itself, or fix the links'
      : fileErrorRemedy(code)
  return CliFailure.usage('CLI_ALLOW_EXTERNAL_UNREADABLE', `${option}: could not be read (${code}). ${remedy}`, code)
}
