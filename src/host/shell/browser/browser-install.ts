import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { Result } from '#core/values/result.ts'
import { BROWSER_SETTING, describeNoBrowser, findBrowser } from './find-browser.ts'

/**
 * Makes sure that there is a browser, or fails with what the user can do. Root on a Debian-like system, as in a
 * container, needs nobody's leave to install a package: there it is installed.
 */
export async function ensureBrowser(log: (line: string) => void): Promise<Result<undefined, string>> {
  const found = await findBrowser()
  if (found.kind === 'success') return Result.success()
  const refusal = describeNoBrowser(found.error)
  if (process.env[BROWSER_SETTING]) return Result.failure(refusal)
  if (process.getuid?.() === 0 && existsSync(APT)) {
    log('No Chrome, Edge or Chromium is installed. Installing the package "chromium" ...')
    if (await installChromium()) return Result.success()
    return Result.failure('The package "chromium" could not be installed; the messages above say why.')
  }
  const command = installCommand(process.platform, existsSync)
  return Result.failure(command === null ? refusal : `${refusal}\n\nThis command installs one:\n\n  ${command}`)
}

const APT = '/usr/bin/apt-get'

const LINUX_COMMANDS = [
  [APT, 'sudo apt-get install chromium'],
  ['/usr/bin/dnf', 'sudo dnf install chromium'],
  ['/usr/bin/pacman', 'sudo pacman -S chromium'],
  ['/usr/bin/zypper', 'sudo zypper install chromium'],
] as const

/** null on a system whose package manager is unknown. */
export function installCommand(platform: NodeJS.Platform, isThere: (path: string) => boolean): string | null {
  if (platform === 'darwin') return 'brew install --cask google-chrome'
  if (platform === 'win32') return 'winget install Google.Chrome'
  return LINUX_COMMANDS.find(([program]) => isThere(program))?.[1] ?? null
}

const installChromium = async (): Promise<boolean> =>
  (await runApt('update', '-qq')) && (await runApt('install', '-y', '-qq', '--no-install-recommends', 'chromium'))

const runApt = (...args: readonly string[]): Promise<boolean> =>
  new Promise((resolve) => {
    const child = spawn(APT, args, {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    })
    child.on('error', () => resolve(false))
    child.on('exit', (status) => resolve(status === 0))
  })
