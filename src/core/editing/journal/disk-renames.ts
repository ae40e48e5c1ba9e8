import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import { type PackageIdRename, renameLocalPackage } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import { Result } from '#core/values/result.ts'

/** Packages that got another id on disk, recognised by what they hold: a folder does not tell what it was before. */
export function renamesOnDisk(before: Project, disk: Project): readonly PackageIdRename[] {
  const gone = ownPackagesMissingIn(disk, before)
  if (gone.length === 0) return []
  const added = new Set(ownPackagesMissingIn(before, disk))
  return gone.flatMap((pkg) => {
    const [next] = Array.from(added, (other) => ({ other, likeness: likenessOf(pkg, other) }))
      .filter(({ likeness }) => likeness >= LEAST_LIKENESS)
      .sort((a, b) => b.likeness - a.likeness)
    if (next === undefined) return []
    added.delete(next.other)
    return [{ oldId: pkg.id, newId: next.other.id }]
  })
}

/** Of all that either package holds. Who renames a package may have edited it as well. */
const LEAST_LIKENESS = 0.5

const ownPackagesMissingIn = (other: Project, project: Project): readonly Package[] =>
  project.packages.toArray().filter((pkg) => pkg.isEditable && !other.packages.has(pkg.id))

function likenessOf(a: Package, b: Package): number {
  const [partsOfA, partsOfB] = [partsOf(a), partsOf(b)]
  const shared = Array.from(partsOfA).filter((part) => partsOfB.has(part)).length
  return shared / (partsOfA.size + partsOfB.size - shared)
}

/** By ids that stay when the package gets another one. */
const partsOf = (pkg: Package): ReadonlySet<string> =>
  new Set([
    `name ${pkg.name}`,
    ...Array.from(pkg.domainTypes, ({ id }) => `type ${id}`),
    ...Array.from(pkg.iterateResources(), ({ id }) => `resource ${id}`),
    ...Array.from(pkg.actionTransforms, ({ id }) => `transform ${id}`),
    ...Array.from(pkg.authoredInstances, ({ rowKey }) => `row ${rowKey}`),
  ])

/** The project with the given ids, as far as it takes them. */
export const withRenames = (project: Project, renames: readonly PackageIdRename[]): Project =>
  renames.reduce(
    (current, { oldId, newId }) =>
      current.packages.has(oldId)
        ? (Result.valueOrUndefined(renameLocalPackage(current, oldId, newId)) ?? current)
        : current,
    project,
  )

export const reversed = (renames: readonly PackageIdRename[]): readonly PackageIdRename[] =>
  renames.toReversed().map(({ oldId, newId }) => ({ oldId: newId, newId: oldId }))

type Replay = (project: Project, catalog: Catalog) => Result<Project, unknown>

/** What an edit gave before its packages got their new ids; the next edit goes on from there. */
const underOldIds = new WeakMap<Project, Project>()

/** Runs an edit on packages that have got other ids since it was made: it finds them under their old ones. */
export const replayUnderOldIds =
  (replay: Replay, renames: readonly PackageIdRename[]): Replay =>
  (project, catalog) =>
    Result.map(replay(underOldIds.get(project) ?? withRenames(project, reversed(renames)), catalog), (edited) => {
      const renamed = withRenames(edited, renames)
      underOldIds.set(renamed, edited)
      return renamed
    })
