import { chmodSync, statSync } from 'node:fs'
import { homedir, userInfo } from 'node:os'
import { isAbsolute, join, resolve } from 'node:path'
import { APP_NAME } from '#core/values/app-identity.ts'

type UserSurroundings = {
  readonly platform: string
  readonly variables: Readonly<Record<string, string | undefined>>
  readonly homeFolder: string
}

/** Where the application keeps its own documents; `VARN_DATA_HOME` names another folder. */
export function findAppDataFolder(surroundings: UserSurroundings = thisUser()): string {
  const { platform, variables, homeFolder } = surroundings
  const { VARN_DATA_HOME, XDG_DATA_HOME, APPDATA } = variables
  if (VARN_DATA_HOME) return resolve(VARN_DATA_HOME)
  if (platform === 'darwin') return join(homeFolder, 'Library', 'Application Support', APP_NAME)
  if (platform === 'win32') return join(APPDATA || join(homeFolder, 'AppData', 'Roaming'), APP_NAME)
  // A relative path in the variable counts as none.
  const dataHome = XDG_DATA_HOME && isAbsolute(XDG_DATA_HOME) ? XDG_DATA_HOME : join(homeFolder, '.local', 'share')
  return join(dataHome, 'kvx-varn')
}

/**
 * The same for those who read or write there. Whoever else could write into it would decide where sign-ins are sent and
 * which windows open, so that a folder of the user's own becomes closed to all others.
 */
export function openAppDataFolder(folder: string = findAppDataFolder()): string {
  try {
    const status = statSync(folder, { throwIfNoEntry: false })
    const isOpen = status !== undefined && (status.mode & OTHERS) !== 0
    if (isOpen && status.uid === process.getuid?.()) chmodSync(folder, status.mode & ~OTHERS)
  } catch {}
  return folder
}

/** All rights of the group and of everybody else. */
const OTHERS = 0o077

const thisUser = (): UserSurroundings => ({
  platform: process.platform,
  variables: process.env,
  homeFolder: findHomeFolder(),
})

/**
 * The variable of the environment can be empty, or a relative path. It must not mean the working directory: whoever has
 * written a project would decide there where sign-ins are sent.
 */
export function findHomeFolder(candidates = [homedir, () => userInfo().homedir]): string {
  for (const candidate of candidates) {
    try {
      const folder = candidate()
      if (isAbsolute(folder)) return folder
    } catch {
      // Some containers run programs for users of whom the system knows nothing.
    }
  }
  return resolve('/')
}
