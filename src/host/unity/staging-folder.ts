import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { guidInMeta, META_ENDING } from '#codegen/emit/layout/meta-text.ts'
import { statusOf } from '#host/files/guarded-file.ts'

export const STAGING_FOLDER = '.varn-writing'

/**
 * Where texts lie until all are there. Git passes over the folder "Library", which some teams keep on another disk: no
 * rename leads from there to the project.
 */
export function stagingFolderIn(root: string): string {
  const library = join(root, 'Library')
  const status = statusOf(library)
  return join(status?.isDirectory() && status.dev === statusOf(root)?.dev ? library : root, STAGING_FOLDER)
}

/** Also that of a run before Unity has made its folder. */
export const stagingFoldersIn = (root: string): ReadonlySet<string> =>
  new Set([stagingFolderIn(root), join(root, STAGING_FOLDER)])

/**
 * What a run that was ended half way has left of ".meta" files, by their GUIDs. It may have deleted the former ones
 * already, with all that people had set in them.
 */
export function stagedMetas(root: string): ReadonlyMap<string, string> {
  const texts = [...stagingFoldersIn(root)].flatMap((folder) =>
    (unlessBarred(() => readdirSync(folder)) ?? [])
      .filter((name) => name.endsWith(META_ENDING))
      .flatMap((name) => unlessBarred(() => readFileSync(join(folder, name), 'utf8')) ?? []),
  )
  return new Map(
    texts.flatMap((text) => {
      const guid = guidInMeta(text)
      return guid === undefined ? [] : [[guid, text] as const]
    }),
  )
}

/** Nothing where that fails: then files get what is set at first. */
function unlessBarred<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch {
    return undefined
  }
}
