/*
 * Asks the user, then has a small shell script written that starts this program under the
 * command's name. The platform decides the path of the script, and the steps run in a fixed order:
 * path, check for a temporary location, consent, writing, report. Nothing is written before the
 * user agrees. A failure to write comes back as an outcome and is shown in a box, while a
 * cancelled one ends silently.
 */
import { delimiter, dirname, join, resolve } from 'node:path'
import type { TextBelow, TextParams } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import { COMMAND_NAME } from '#core/values/app-identity.ts'
import { quoteForShell } from '#core/values/names/shell-quoting.ts'
import type { DesktopShell, MessageBox, ShellEnvironment } from '#host/shell/desktop-shell.ts'
import { writePathShim } from './path-shim.ts'

export type PathCommandInstall = {
  readonly translate: Translate
  readonly environment: Pick<
    ShellEnvironment,
    'platform' | 'translocated' | 'homeFolder' | 'tempFolder' | 'pathVariable' | 'commandLine'
  >
  messageBox(box: Omit<MessageBox, 'window'>): Promise<number>
  readonly runAsAdministrator: DesktopShell['runAsAdministrator']
}

/** Puts the command-line tool on the PATH once the user has agreed; true when it is there. */
export async function runPathCommandInstall(install: PathCommandInstall): Promise<boolean> {
  const { environment, messageBox, runAsAdministrator } = install
  const text = (key: TextBelow<'dialogs:pathCommand'>, params?: TextParams) =>
    install.translate(`dialogs:pathCommand.${key}`, params)
  const tell = (type: MessageBox['type'], message: string, detail: string) =>
    messageBox({
      type,
      message,
      detail,
      buttons: [install.translate('dialogs:native.ok')],
      defaultButton: 0,
      cancelButton: 0,
    })

  const file = shimPath(environment)
  // Without a folder for commands there is nothing to offer, so no box appears.
  if (file === null) return false
  // Comes before the question, since a script would name a program path that does not last.
  if (environment.translocated) {
    await tell('error', text('failed.message'), text('failed.translocated'))
    return false
  }

  // Each word is quoted on its own, so a space or `$` in it reaches the program as it is. The user
  // is shown the same text that goes into the script.
  const command = environment.commandLine.map(quoteForShell).join(' ')
  const detail = text('confirm.detail', { file, command })
  const answer = await messageBox({
    type: 'question',
    message: text('confirm.message'),
    detail: environment.platform === 'darwin' ? `${detail}\n\n${text('confirm.administrator')}` : detail,
    buttons: [text('confirm.install'), install.translate('dialogs:native.cancel')],
    defaultButton: 0,
    cancelButton: 1,
  })
  // Only the first button installs; any other number counts as a refusal.
  if (answer !== 0) return false

  // With `exec` the program takes the place of the shell, so its exit code and signals are the
  // caller's to see. The quoted `"$@"` passes on the caller's words without splitting them.
  const content = `#!/bin/sh\nexec ${command} "$@"\n`
  const outcome = await writePathShim({ path: file, content, environment, runAsAdministrator })
  switch (outcome.kind) {
    case 'cancelled':
      return false
    case 'failed':
      await tell('error', text('failed.message'), text('failed.detail', { file, reason: outcome.message }))
      return false
    case 'installed': {
      const dir = dirname(file)
      // Only linux is checked. On macOS the hint about the PATH is left out whatever the variable
      // holds.
      const isFound = environment.platform !== 'linux' || isOnPath(dir, environment.pathVariable)
      const done = text('done.detail')
      await tell('info', text('done.message'), isFound ? done : `${done}\n\n${text('done.notOnPath', { dir })}`)
      return true
    }
  }
}

/** null where no folder is made for commands of one user. */
export function shimPath({ platform, homeFolder }: Pick<ShellEnvironment, 'platform' | 'homeFolder'>): string | null {
  switch (platform) {
    case 'darwin':
      return join('/usr/local/bin', COMMAND_NAME)
    case 'linux':
      return join(homeFolder, '.local/bin', COMMAND_NAME)
    case 'win32':
      return null
  }
}

/**
 * Empty entries are skipped because `resolve('')` gives the current folder. Resolving also drops a
 * slash at the end: `/home/a/.local/bin/` matches `/home/a/.local/bin`.
 */
const isOnPath = (folder: string, pathVariable: string): boolean =>
  pathVariable.split(delimiter).some((entry) => entry !== '' && resolve(entry) === folder)
