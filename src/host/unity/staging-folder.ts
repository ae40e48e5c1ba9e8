/**
 * Where texts lie until all are there, in a folder for each run. What a killed run has left goes only when the next one
 * has prepared the same: ".meta" files whose former places are deleted already lie nowhere else.
 */
import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { guidInMeta, META_ENDING } from '#codegen/emit/layout/meta-text.ts'
import { statusOf } from '#host/files/guarded-file.ts'

export const STAGING_FOLDER = '.varn-writing'

/**
 * Git passes over the folder "Library", which some teams keep on another disk: no rename leads from there to the
 * project.
 */
function stagingPlaceIn(root: string): string {
  const library = join(root, 'Library')
  const status = statusOf(library)
  return join(status?.isDirectory() && status.dev === statusOf(root)?.dev ? library : root, STAGING_FOLDER)
}

/** Unity may have made its folder since the last run. */
const stagingPlacesIn = (root: string): readonly string[] => [
  ...new Set([join(root, STAGING_FOLDER), stagingPlaceIn(root)]),
]

const numberOf = (folder: string): number => Number(basename(folder))

/** Of former runs, the first of them in front. */
const stagingFoldersIn = (root: string): readonly string[] =>
  stagingPlacesIn(root)
    .flatMap((place) => (unlessBarred(() => readdirSync(place)) ?? []).map((name) => join(place, name)))
    .filter((folder) => Number.isInteger(numberOf(folder)))
    .sort((a, b) => numberOf(a) - numberOf(b))

export function newStagingFolder(root: string): string {
  const last = stagingFoldersIn(root).at(-1)
  return join(stagingPlaceIn(root), String(last === undefined ? 1 : numberOf(last) + 1))
}

/** The last of them first: an earlier one is whole as long as it is there. */
export function removeFormerStaging(root: string, current: string): void {
  for (const folder of stagingFoldersIn(root).toReversed()) if (folder !== current) remove(folder)
}

export function removeAllStaging(root: string): void {
  for (const place of stagingPlacesIn(root)) remove(place)
}

/** Of a run that has changed nothing. */
export function removeStaging(folder: string): void {
  remove(folder)
  const place = dirname(folder)
  if (unlessBarred(() => readdirSync(place))?.length === 0) remove(place)
}

/** A virus scanner may hold a file in there. The next run removes what is left. */
const remove = (folder: string): void => {
  unlessBarred(() => rmSync(folder, { recursive: true, force: true, maxRetries: 3 }))
}

/** The ".meta" files that killed runs have left, by their GUIDs, with all that people had set in them. */
export function stagedMetas(root: string): ReadonlyMap<string, string> {
  const found = new Map<string, string>()
  for (const folder of stagingFoldersIn(root)) {
    for (const name of unlessBarred(() => readdirSync(folder)) ?? []) {
      const text = name.endsWith(META_ENDING) ? unlessBarred(() => readFileSync(join(folder, name), 'utf8')) : undefined
      const guid = guidInMeta(text ?? '')
      if (text !== undefined && guid !== undefined && !found.has(guid)) found.set(guid, text)
    }
  }
  return found
}

/** Nothing where that fails: files are worth more than what is prepared for them. */
function unlessBarred<T>(step: () => T): T | undefined {
  try {
    return step()
  } catch {
    return undefined
  }
}
