import { realpath } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { isInside } from './guarded-file.ts'

/**
 * Whether a folder or file lies among the packages of a project, which takes nothing else there: the next save would
 * delete it. Goes through links, and takes paths at which nothing stands yet.
 */
export const isInsidePackages = async (path: string, projectFolder: string): Promise<boolean> =>
  isInside(await futureRealPath(join(projectFolder, 'packages')), await futureRealPath(path))

/** Through all links, also where nothing stands yet. */
export async function futureRealPath(path: string): Promise<string> {
  const absolute = resolve(path)
  try {
    return await realpath(absolute)
  } catch {
    const parent = dirname(absolute)
    return parent === absolute ? absolute : join(await futureRealPath(parent), basename(absolute))
  }
}
