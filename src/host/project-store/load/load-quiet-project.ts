import { setTimeout } from 'node:timers/promises'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { KnownState } from '#host/project-store/save/known-state.ts'
import { loadProjectFolder, type ProjectLoadOptions, type ProjectLoadResult } from './load-project-folder.ts'

/** Git takes a moment to switch branches, and half of each would be a project that nobody has made. */
const SETTLING_MS = 200
const MOST_WAITS = 25

type QuietLoad = {
  readonly result: ProjectLoadResult
  /** False when others went on changing the folder; one half of the result may then be older than the other. */
  readonly isQuiet: boolean
}

/** Reads a project again until nobody has changed it meanwhile. */
export async function loadQuietProject(
  projectDir: string,
  catalog: Catalog,
  options: ProjectLoadOptions & { readonly knownState: KnownState },
): Promise<QuietLoad> {
  for (let waits = 0; ; waits += 1) {
    const result = await loadProjectFolder(projectDir, catalog, options)
    const isQuiet = result.kind === 'failure' || (await options.knownState.compare(projectDir)).isKnown
    if (isQuiet || waits === MOST_WAITS) return { result, isQuiet }
    await setTimeout(SETTLING_MS)
  }
}
