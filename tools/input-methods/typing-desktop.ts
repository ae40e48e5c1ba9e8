/*
 * Starts an X display, a session bus, a window manager and fcitx5 with settings in a temporary
 * folder, and presses keys there through xdotool. The env it gives back ties the parts together:
 * it holds the display and the bus address as those programs reported them, and a browser must be
 * launched with it to be typed into. Choose a method with use before press, and call close at the
 * end to kill the programs and remove the folder.
 */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as delay } from 'node:timers/promises'

const NEEDED = ['Xvfb', 'openbox', 'dbus-daemon', 'fcitx5', 'fcitx5-remote', 'xdotool']
const PACKAGES = 'xvfb openbox dbus fcitx5 fcitx5-anthy fcitx5-hangul fcitx5-frontend-gtk3 xdotool'

/** Japanese, Korean, and keys that type what stands on them. */
export type InputMethod = 'anthy' | 'hangul' | 'keyboard-us'

const PROFILE = `[Groups/0]
Name=Default
Default Layout=us
DefaultIM=anthy

${['keyboard-us', 'anthy', 'hangul'].map((name, index) => `[Groups/0/Items/${index}]\nName=${name}\nLayout=\n`).join('\n')}
[GroupOrder]
0=Default
`

/** A display of its own with a window manager and real input methods, and keys that come from no program. */
export async function openTypingDesktop() {
  const missing = NEEDED.filter((program) => !isInstalled(program))
  if (missing.length > 0) throw new Error(`${missing.join(', ')} missing. On Debian: apt-get install ${PACKAGES}`)
  const folder = mkdtempSync(join(tmpdir(), 'varn-typing-'))
  const running: ChildProcess[] = []
  const env: NodeJS.ProcessEnv = {
    ...process.env,
    XDG_CONFIG_HOME: join(folder, 'config'),
    XDG_DATA_HOME: join(folder, 'data'),
    XDG_RUNTIME_DIR: join(folder, 'run'),
    GTK_IM_MODULE: 'fcitx',
    XMODIFIERS: '@im=fcitx',
  }
  const start = (program: string, ...options: readonly string[]) => {
    const child = spawn(program, options, { env, stdio: ['ignore', 'pipe', 'ignore'] })
    running.push(child)
    return child
  }
  const run = (program: string, ...options: readonly string[]) => execFileSync(program, options, { env }).toString()
  mkdirSync(join(folder, 'config/fcitx5'), { recursive: true })
  mkdirSync(join(folder, 'run'))
  // The XDG rules ask for a runtime folder that only its owner can enter.
  chmodSync(join(folder, 'run'), 0o700)
  writeFileSync(join(folder, 'config/fcitx5/profile'), PROFILE)

  // Xvfb picks a free display and prints its number, so "99" becomes ":99". The programs below
  // read the same env object when they start, so they must come after it.
  env.DISPLAY = `:${await firstLine(start('Xvfb', '-displayfd', '1', '-screen', '0', '1280x800x24'))}`
  env.DBUS_SESSION_BUS_ADDRESS = await firstLine(start('dbus-daemon', '--session', '--nofork', '--print-address=1'))
  start('openbox')
  start('fcitx5', '--disable=wayland')
  // Nothing is awaited from openbox and fcitx5 that would tell when they are ready, hence a fixed
  // pause.
  await delay(2000)

  return {
    env,
    async use(method: InputMethod) {
      run('fcitx5-remote', '-o')
      run('fcitx5-remote', '-s', method)
      await delay(100)
    },
    /** By the names that X11 gives to keys. */
    async press(...keys: readonly string[]) {
      for (const key of keys) {
        run('xdotool', 'key', '--clearmodifiers', key)
        await delay(30)
      }
      await delay(150)
    },
    async close() {
      // The last one started goes first, so the display outlives the programs that draw on it.
      for (const child of running.reverse()) {
        // A window manager waits for its display before it obeys.
        child.kill('SIGKILL')
        // A child that has already ended sends no second exit event, and waiting for one would
        // never finish.
        if (child.exitCode === null && child.signalCode === null) await once(child, 'exit')
      }
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

function isInstalled(program: string): boolean {
  try {
    execFileSync('which', [program], { stdio: 'ignore' })
    return true
  } catch {
    return false
  }
}

async function firstLine({ stdout }: ChildProcess): Promise<string> {
  if (stdout === null) throw new Error('The program has no output')
  const [line] = await once(createInterface(stdout), 'line')
  return String(line)
}
