import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { futureRealPath, isInsidePackages } from '#host/files/inside-packages.ts'
import { PROJECT_HEADER_FILE } from './project-header.ts'

/** The project among whose packages a path lies, whichever that is; with anything else there it opens no more. */
export async function projectAround(path: string): Promise<string | undefined> {
  let folder = await futureRealPath(path)
  for (let parent = dirname(folder); parent !== folder; parent = dirname(folder)) {
    folder = parent
    if (existsSync(join(folder, PROJECT_HEADER_FILE)) && (await isInsidePackages(path, folder))) return folder
  }
  return undefined
}
