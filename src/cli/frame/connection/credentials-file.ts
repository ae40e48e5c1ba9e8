import { open } from 'node:fs/promises'
import { z } from 'zod'
import { CliFailure } from '#cli/frame/cli-result.ts'
import { fileErrorRemedy } from '#cli/frame/file-error-remedy.ts'
import { Result } from '#core/values/result.ts'
import { errorCode } from '#host/files/error-code.ts'
import type { CredentialFile } from './credential-remedies.ts'

const CREDENTIALS = z.object({ email: z.string(), password: z.string(), otp: z.string().optional() })

const FORM =
  'It must hold a JSON object with the texts "email" and "password" and, where the account asks for it, "otp"'

/** Nothing after it is read. */
const MAX_BYTES = 64 * 1024

/** No refusal repeats what the file holds. */
export async function readCredentialsFile({
  kind,
  filePath,
}: CredentialFile): Promise<Result<z.output<typeof CREDENTIALS>, CliFailure>> {
  try {
    // Build servers hand out secrets as links to files, password managers as pipes.
    await using file = await open(filePath)
    if (kind === 'saved' && isReadableByOthers((await file.stat()).mode)) {
      const message =
        `Other users of this computer can read ${filePath}, which holds the password of a KVX account. ` +
        `Run chmod 600 "${filePath}", then run the command again`
      return Result.failure(CliFailure.usage('CLI_SAVED_SIGN_IN_EXPOSED', message, filePath))
    }
    const chunks: Buffer[] = []
    for await (const chunk of file.createReadStream({ end: MAX_BYTES - 1 })) chunks.push(chunk)
    const credentials = CREDENTIALS.safeParse(JSON.parse(decodeText(Buffer.concat(chunks))))
    return credentials.success ? Result.success(credentials.data) : unreadable(`${filePath} holds no sign-in. ${FORM}`)
  } catch (error) {
    const code = errorCode(error)
    if (code === 'ENOENT') return unreadable(`${filePath} does not exist (ENOENT). ${FORM}`, code)
    if (code !== undefined) return unreadable(`${filePath} could not be read (${code}). ${fileErrorRemedy(code)}`, code)
    // The parser's own message quotes the text, and with it the password.
    return unreadable(`${filePath} is not JSON. ${FORM}`)
  }
}

/** The decoders take the byte order mark away. Editors and shells of Windows write one, some of them with UTF-16. */
function decodeText(bytes: Buffer): string {
  const isUtf16 = bytes[0] === 0xff && bytes[1] === 0xfe
  return new TextDecoder(isUtf16 ? 'utf-16le' : 'utf-8').decode(bytes)
}

/** Windows has no permission bits, and keeps the user's own folder from others by itself. */
function isReadableByOthers(mode: number): boolean {
  return process.platform !== 'win32' && (mode & 0o044) !== 0
}

const unreadable = (message: string, code?: string) =>
  Result.failure(CliFailure.usage('CLI_CREDENTIALS_UNREADABLE', message, code))
