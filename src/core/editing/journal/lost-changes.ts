import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { diskChangesUnderEdits, type NamedDiskChange, namedDiskChanges } from './disk-changes.ts'
import { reversed, withRenames } from './disk-renames.ts'
import type { ProjectEditJournal, ReplayedProject } from './project-edit-journal.ts'

/**
 * What the user has changed and the merged project lacks, because edits could not be made again, or one of them only in
 * part.
 */
export function changesOfDroppedEdits(
  journal: ProjectEditJournal,
  own: Project,
  { project: merged, dropped, renamedOnDisk }: ReplayedProject,
  isMadeInPart = false,
): readonly NamedDiskChange[] {
  const base = journal[0]?.before
  if ((dropped.length === 0 && !isMadeInPart) || base === undefined) return []
  const renamesOf = (edits: ProjectEditJournal) => edits.flatMap(({ rename }) => rename ?? [])
  const { masked } = diskChangesUnderEdits({
    base: withRenames(base, renamesOf(journal)),
    disk: own,
    merged,
    renames: [...reversed(renamesOf(dropped)), ...renamedOnDisk],
  })
  return namedDiskChanges(own, masked, merged)
}

/** A package, or a type of one that is still there. */
export type ReturningPart = { readonly package: PackageRef; readonly typeName?: string }

/** What others have deleted, and a save of the user's own version would write again. */
export function partsBroughtBackBy(own: Project, base: Project, disk: Project): readonly ReturningPart[] {
  return Array.from(own).flatMap((pkg): readonly ReturningPart[] => {
    const [before, onDisk] = [base, disk].map((project) => project.getPackage(pkg.id))
    if (before === undefined || !PackageSource.isPersistedInProjectDirectory(pkg.source)) return []
    if (onDisk === undefined) return [{ package: pkg.toRef() }]
    return pkg.domainTypes
      .toArray()
      .filter(({ id }) => before.domainTypes.has(id) && !onDisk.domainTypes.has(id))
      .map(({ name }) => ({ package: pkg.toRef(), typeName: name }))
  })
}

/** What a save of the user's own version would remove or replace on disk. */
export const changesOverwrittenBy = (own: Project, base: Project, disk: Project): readonly NamedDiskChange[] => {
  const { masked, hidden } = diskChangesUnderEdits({ base, disk, merged: own })
  return namedDiskChanges(own, [...masked, ...hidden], disk)
}
