/*
 * Writes an executable script to its place, first with the rights of the user. If access is denied
 * on macOS, the script is written to a temporary folder instead and a command run by an
 * administrator copies it from there. Failures of either way become outcomes with a message, not
 * rejections.
 */
import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { COMMAND_NAME } from '#core/values/app-identity.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { quoteForShell } from '#core/values/names/shell-quoting.ts'
import { fileFailureKindOf } from '#host/files/file-failure-kind.ts'
import { replaceFile } from '#host/files/replace-file.ts'
import type { DesktopShell, ShellEnvironment } from '#host/shell/desktop-shell.ts'

type PathShim = {
  readonly path: string
  readonly content: string
  readonly environment: Pick<ShellEnvironment, 'platform' | 'tempFolder'>
  readonly runAsAdministrator: DesktopShell['runAsAdministrator']
}

type PathShimOutcome =
  { readonly kind: 'installed' | 'cancelled' } | { readonly kind: 'failed'; readonly message: string }

/** Writes the executable file; macOS asks for an administrator where the user alone may not. */
export async function writePathShim(shim: PathShim): Promise<PathShimOutcome> {
  try {
    await writeExecutable(shim.path, shim.content)
    return { kind: 'installed' }
  } catch (error) {
    const isDenied = fileFailureKindOf(error) === 'accessDenied'
    // Other errors, such as a file where a folder is needed, would not go away with more rights,
    // so they are reported at once.
    if (shim.environment.platform === 'darwin' && isDenied) return installAsAdministrator(shim)
    return { kind: 'failed', message: errorText(error) }
  }
}

async function installAsAdministrator({
  path,
  content,
  environment,
  runAsAdministrator,
}: PathShim): Promise<PathShimOutcome> {
  let folder: string | null = null
  try {
    folder = await mkdtemp(join(environment.tempFolder, `${COMMAND_NAME}-path-`))
    const source = join(folder, COMMAND_NAME)
    await writeExecutable(source, content)
    // The whole command is one string for a shell, so all three paths are quoted. `&&` keeps
    // `install` from running when the folder could not be made.
    await runAsAdministrator(
      `mkdir -p ${quoteForShell(dirname(path))} && install -m 755 ${quoteForShell(source)} ${quoteForShell(path)}`,
    )
    return { kind: 'installed' }
  } catch (error) {
    const message = errorText(error)
    // -128 is the number macOS scripting gives when the user cancels, which is no failure to
    // report.
    return message.includes('(-128)') ? { kind: 'cancelled' } : { kind: 'failed', message }
  } finally {
    // Runs after success, cancellation and failure alike. An error while removing is dropped so
    // that it cannot replace the outcome.
    if (folder !== null) await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}

/** Takes the place of what is there, also of a link as package managers make them. */
async function writeExecutable(path: string, text: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await replaceFile({ path, text, mode: 0o755 })
}
