import { mkdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { Result } from '#core/values/result.ts'
import { errorCode } from '#host/files/error-code.ts'
import { replaceFile, temporaryId } from '#host/files/replace-file.ts'
import { CliFailure } from './cli-result.ts'
import { fileErrorRemedy } from './file-error-remedy.ts'

/** Writes a whole text file or leaves the old one as it was. The noun names the file in the failure. */
export async function writeFileAtomically(
  path: string,
  text: string,
  noun: string,
): Promise<Result<undefined, CliFailure>> {
  const folder = dirname(path)
  try {
    await mkdir(folder, { recursive: true })
    await replaceFile({ path, tempPath: join(folder, `.${basename(path)}.${temporaryId()}.tmp`), text, mode: 0o644 })
    return Result.success(undefined)
  } catch (error) {
    const code = errorCode(error)
    const message = `Could not write ${noun} ${path} (${code ?? 'unknown error'}). ${fileErrorRemedy(code)}`
    return Result.failure(CliFailure.operation('CLI_DSL_WRITE_FAILED', message, code ?? null))
  }
}
