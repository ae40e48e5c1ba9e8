import type { Catalog } from '#core/catalog/catalog.ts'
import type { PackageIdRename } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import type { Result } from '#core/values/result.ts'

/** Runs an edit again, on whatever project and catalog it is given. */
export type ProjectEditReplay = (project: Project, catalog: Catalog) => Result<Project, unknown>

export type ProjectEdit = {
  /** The count of edits that this one led to. */
  readonly dirtyVersion: number
  /** Null for an edit that cannot run again, such as a package that was fetched. */
  readonly replay: ProjectEditReplay | null
  readonly before: Project
  /** There when the edit gave a package another id. */
  readonly rename?: PackageIdRename
}

/** The edits of a project that are not on disk yet, in their order. */
export type ProjectEditJournal = readonly ProjectEdit[]

export const EMPTY_PROJECT_EDIT_JOURNAL: ProjectEditJournal = []

export const ProjectEditJournal = {
  append: (journal: ProjectEditJournal, edit: ProjectEdit): ProjectEditJournal => [...journal, edit],

  canReplay: (journal: ProjectEditJournal): boolean => journal.every(({ replay }) => replay !== null),

  /** Without the edits up to the one that a save has written. */
  withoutSaved(journal: ProjectEditJournal, savedVersion: number): ProjectEditJournal {
    const unsaved = journal.filter(({ dirtyVersion }) => dirtyVersion > savedVersion)
    if (unsaved.length === journal.length) return journal
    return unsaved.length === 0 ? EMPTY_PROJECT_EDIT_JOURNAL : unsaved
  },
}
