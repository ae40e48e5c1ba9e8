/*
 * Opens an https address in the user's browser by starting the platform's opener as a separate
 * process. The address is parsed first, and any other scheme is rejected before a process exists.
 * After that, the first of three events settles the promise: an error of the process, its exit, or
 * the end of the wait.
 */
import { spawn } from 'node:child_process'
import type { ShellEnvironment } from '#host/shell/desktop-shell.ts'

/** Some openers stay until the browser that they started ends. */
const PATIENCE_MS = 5_000

const OPENERS: Readonly<Record<ShellEnvironment['platform'], readonly [string, ...string[]]>> = {
  darwin: ['open'],
  linux: ['xdg-open'],
  win32: ['rundll32.exe', 'url.dll,FileProtocolHandler'],
}

/** Hands an https address to the system's browser. */
export function openExternal(url: string, platform: ShellEnvironment['platform']): Promise<void> {
  const parsed = URL.parse(url)
  if (parsed?.protocol !== 'https:') return Promise.reject(new Error(`Only https addresses are opened: ${url}`))
  const [program, ...args] = OPENERS[platform]
  return new Promise((resolve, reject) => {
    const opener = spawn(program, [...args, parsed.href], { stdio: 'ignore', detached: true })
    // Running out of patience counts as success: an opener that exits with code 1 after 6 seconds
    // no longer changes the result.
    const patience = setTimeout(resolve, PATIENCE_MS)
    opener.unref()
    opener.on('error', (error) => {
      clearTimeout(patience)
      reject(error)
    })
    opener.on('exit', (code) => {
      clearTimeout(patience)
      if (code === 0) resolve()
      else reject(new Error(`${program} ended with code ${code}`))
    })
  })
}
