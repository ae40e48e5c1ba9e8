import { realpath, stat } from 'node:fs/promises'
import { z } from 'zod'
import { CliFailure } from '#cli/frame/cli-result.ts'
import { errorCode, errorText } from '#cli/frame/error-text.ts'
import { fileErrorRemedy } from '#cli/frame/file-error-remedy.ts'
import { Result } from '#core/values/result.ts'
import { readBoundedJsonFile } from '#host/files/json-file.ts'
import type { CredentialFile } from './credential-remedies.ts'

const CREDENTIALS = z.object({ email: z.string(), password: z.string(), otp: z.string().optional() })

const FORM =
  'It must hold a JSON object with the texts "email" and "password" and, where the account asks for it, "otp"'

const MAX_BYTES = 64 * 1024

/** No refusal repeats what the file holds. */
export async function readCredentialsFile({
  kind,
  filePath,
}: CredentialFile): Promise<Result<z.output<typeof CREDENTIALS>, CliFailure>> {
  try {
    // Build servers hand out secrets as links to files.
    const path = await realpath(filePath)
    if (kind === 'saved' && (await isReadableByOthers(path))) {
      const message =
        `Other users of this computer can read ${filePath}, which holds the password of a KVX account. ` +
        `Run chmod 600 "${filePath}", then run the command again`
      return Result.failure(CliFailure.usage('CLI_SAVED_SIGN_IN_EXPOSED', message, filePath))
    }
    const credentials = await readBoundedJsonFile(path, { label: filePath, maxBytes: MAX_BYTES, schema: CREDENTIALS })
    return credentials === null ? unreadable(`${filePath} does not exist`) : Result.success(credentials)
  } catch (error) {
    const code = errorCode(error)
    if (code === 'ENOENT') return unreadable(`${filePath} does not exist (ENOENT). ${FORM}`, code)
    if (code !== undefined) return unreadable(`${filePath} could not be read (${code}). ${fileErrorRemedy(code)}`, code)
    // The parser's own message quotes the text, and with it the password.
    return unreadable(`${error instanceof SyntaxError ? `${filePath} is not JSON` : errorText(error)}. ${FORM}`)
  }
}

/** Windows has no permission bits, and keeps the user's own folder from others by itself. */
async function isReadableByOthers(path: string): Promise<boolean> {
  return process.platform !== 'win32' && ((await stat(path)).mode & 0o044) !== 0
}

const unreadable = (message: string, code?: string) =>
  Result.failure(CliFailure.usage('CLI_CREDENTIALS_UNREADABLE', message, code))
