/*
 * Finds the program file of a browser, going from the most explicit source to the slowest: the
 * setting, then the usual places of the platform, then what installers have registered. The first
 * hit wins, and a setting that is present ends the search even when it names no program. All
 * access to the system goes through a `Machine`, which tests replace. A failure carries the paths
 * that were tried, and `describeNoBrowser` makes the message for the user from them.
 */
import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { Result } from '#core/values/result.ts'

/** Names the program to use where several are installed, or one in an unusual place. */
export const BROWSER_SETTING = 'CHROME_PATH'

/**
 * The order is a preference only within one folder, as folders come first: with the PATH
 * `/bin:/usr/bin`, `/bin/chromium` wins over `/usr/bin/google-chrome`.
 */
const COMMANDS = [
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'chromium',
  'chromium-browser',
]

const APPLICATIONS = ['Google Chrome', 'Microsoft Edge', 'Chromium']

const WINDOWS_PROGRAMS = [
  String.raw`Google\Chrome\Application\chrome.exe`,
  String.raw`Microsoft\Edge\Application\msedge.exe`,
  String.raw`Chromium\Application\chrome.exe`,
]

type Machine = {
  readonly platform: NodeJS.Platform
  readonly variables: Readonly<Record<string, string | undefined>>
  isProgram(path: string): boolean
  /** The slow search: places where installers register what they install. */
  findRegistered(): Promise<readonly string[]>
}

const thisMachine: Machine = {
  platform: process.platform,
  variables: process.env,
  isProgram(path) {
    try {
      // Folders pass this check too, since they carry the same permission bit, hence the look at
      // `isFile` after it. Both calls throw for a path that doesn't exist, which counts as no
      // program.
      accessSync(path, constants.X_OK)
      return statSync(path).isFile()
    } catch {
      return false
    }
  },
  async findRegistered() {
    // Imported here so that the package is loaded only when the quicker places gave nothing.
    const { Launcher } = await import('chrome-launcher')
    try {
      return Launcher.getInstallations()
    } catch {
      return []
    }
  },
}

type NoBrowser = { readonly kind: 'noBrowser'; readonly searched: readonly string[] }

/** An installed Chrome, Edge or Chromium. */
export async function findBrowser(machine = thisMachine): Promise<Result<string, NoBrowser>> {
  const chosen = machine.variables[BROWSER_SETTING]
  if (chosen !== undefined && chosen !== '') {
    return machine.isProgram(chosen)
      ? Result.success(chosen)
      : Result.failure({ kind: 'noBrowser', searched: [chosen] })
  }
  const places = usualPlaces(machine)
  // `isProgram` is handed over without its object, so an implementation must not use `this`. `??`
  // starts the slow search only when no usual place has a program.
  const found = places.find(machine.isProgram) ?? (await machine.findRegistered())[0]
  return found === undefined ? Result.failure({ kind: 'noBrowser', searched: places }) : Result.success(found)
}

function usualPlaces({ platform, variables }: Machine): readonly string[] {
  if (platform === 'win32') {
    return [variables.PROGRAMFILES, variables['PROGRAMFILES(X86)'], variables.LOCALAPPDATA]
      .filter((folder) => folder !== undefined)
      .flatMap((folder) => WINDOWS_PROGRAMS.map((program) => join(folder, program)))
  }
  // An empty entry would make `join` return the bare command, a path relative to the current
  // folder.
  const onPath = (variables.PATH ?? '')
    .split(delimiter)
    .filter((folder) => folder !== '')
    .flatMap((folder) => COMMANDS.map((command) => join(folder, command)))
  if (platform !== 'darwin') return onPath
  // Gives paths such as `/Applications/Chromium.app/Contents/MacOS/Chromium`, the program inside
  // the bundle; the bundle itself is a folder and would fail `isProgram`.
  const installed = ['/Applications', join(variables.HOME ?? '/', 'Applications')].flatMap((folder) =>
    APPLICATIONS.map((name) => join(folder, `${name}.app`, 'Contents/MacOS', name)),
  )
  return [...installed, ...onPath]
}

export const describeNoBrowser = ({ searched }: NoBrowser): string =>
  `No Chrome, Edge or Chromium is installed. Searched: ${searched.join(', ')}. ` +
  `${BROWSER_SETTING} can name the program of another place.`
