/*
 * Offers load and save for project folders and turns what goes wrong in either into a storage
 * error that names the folder, with the diagnostics passed along. Both methods hand on the same
 * known state, which ties a save to the load before it.
 */
import type { ProjectRepository } from '#core/editing/packages/project-commands.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { joinMessages } from '#core/values/errors/diagnostic-texts.ts'
import { KnownState } from '#host/project-store/save/known-state.ts'
import { saveProjectFolder } from '#host/project-store/save/save-project-folder.ts'
import type { ProjectLoadOptions } from './load-project-folder.ts'
import { loadQuietProject } from './load-quiet-project.ts'

/** A command has no edits to keep: it takes in the changes when it runs again. */
const CHANGED_ON_DISK =
  'The project was changed on disk by another program, so it was not saved. Nothing was written; run the command again.'

function stillChanging(projectDir: string) {
  const message =
    `Another program keeps changing ${projectDir}, so it was not read.\n` +
    'Wait until that program is done, then run the command again.'
  return DiagnosticResult.failure(ApplicationError.storageError(message), [
    { code: 'io_error', severity: 'error', message },
  ])
}

/**
 * Projects in folders, known by their paths. It remembers what it last read or wrote, and saves over nothing that others
 * have stored since.
 */
export function createProjectFolderRepository(options: ProjectLoadOptions = {}): ProjectRepository {
  // Made once for the repository and not for each call: with a fresh state, a save would know
  // nothing of the load before it.
  const { knownState = new KnownState(), assertAuthorized = () => {} } = options
  return {
    async load(projectDir, catalog) {
      // `options` may carry an undefined `knownState`, so the chosen one has to come after the
      // spread.
      const { result: loaded, isQuiet } = await loadQuietProject(projectDir, catalog, { ...options, knownState })
      // Comes before the look at the result: in a folder that did not hold still, even a
      // successful read may mix files of different moments.
      if (!isQuiet) return stillChanging(projectDir)
      if (loaded.kind === 'success') return loaded
      const { error, diagnostics } = loaded.error
      // One failed load can hold several errors; they are joined into one message.
      const messages = joinMessages(error.errors.map(({ message }) => message))
      const message = `Could not load the project at ${projectDir}: ${messages}`
      return DiagnosticResult.failure(ApplicationError.storageError(message), diagnostics)
    },

    async save(projectDir, project, lockEntries) {
      const saved = await saveProjectFolder({ project, projectDir, lockEntries, assertAuthorized, knownState })
      if (saved.kind === 'success') return saved
      const { error, diagnostics } = saved.error
      const reason = error.kind === 'changed_on_disk' ? CHANGED_ON_DISK : error.message
      const message = `Could not save the project at ${projectDir}: ${reason}`
      return DiagnosticResult.failure(ApplicationError.storageError(message), diagnostics)
    },
  }
}
