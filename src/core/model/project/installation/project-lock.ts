import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { RemotePackageLocator } from '#core/model/package-sources/remote-package-locator.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { collectLoadedRemoteClosure } from './opening-reach.ts'

type Entries = readonly ProjectLockEntry[]

type LockPlan = {
  readonly retainedLockEntries: Entries
  /** Remote packages of the project that no entry pins. */
  readonly unpinnedRemotePackageIds: readonly PackageId[]
}

type EditedProjectLock = {
  readonly before: Project
  readonly after: Project
  readonly lockEntries: Entries
  /** Pins of what the edit fetched. */
  readonly newLockEntries?: Entries
}

/** The pins of a project's remote packages. */
export const ProjectLock = {
  /** A merge can leave several entries of one package; the first counts. */
  entryOf: (entries: Entries, packageId: PackageId): ProjectLockEntry | undefined =>
    entries.find((entry) => entry.packageId === packageId),

  entriesByPackageId: (entries: Entries): ReadonlyMap<PackageId, ProjectLockEntry> =>
    new Map(entries.toReversed().map((entry) => [entry.packageId, entry])),

  pinsOfVersionAt: (entries: Entries, source: PackageSource, version: string): Entries =>
    entries.filter((entry) => entry.version === version && ProjectLockEntry.matchesRemoteSource(entry, source)),

  /** While a dependency is missing, as without network, every pin stays: what it would bring in is unknown. */
  planForSave(project: Project, lockEntries: Entries): LockPlan {
    const { loadedRemotePackageIds, hasUnloadedDependencies } = collectLoadedRemoteClosure(project)
    const pinning = lockEntries.filter((entry) => {
      const pkg = project.getPackage(entry.packageId)
      return pkg !== undefined && ProjectLockEntry.matchesRemoteSource(entry, pkg.source)
    })
    const pinnedIds = new Set(pinning.map(({ packageId }) => packageId))
    return {
      retainedLockEntries: hasUnloadedDependencies ? lockEntries : pinning,
      unpinnedRemotePackageIds: [...loadedRemotePackageIds].filter((id) => !pinnedIds.has(id)),
    }
  },

  /** New pins replace those of their packages; the pins of packages that the edit took out go with them. */
  entriesAfterEdit({ before, after, lockEntries, newLockEntries = [] }: EditedProjectLock): Entries {
    const added = newLockEntries.filter(({ packageId }) => after.packages.has(packageId))
    const replacedIds = new Set(added.map(({ packageId }) => packageId))
    const kept = lockEntries.filter(
      ({ packageId }) =>
        !replacedIds.has(packageId) && (after.packages.has(packageId) || !before.packages.has(packageId)),
    )
    return added.length === 0 && kept.length === lockEntries.length ? lockEntries : [...kept, ...added]
  },
}

/** Whether the entry pins what was asked for. A request without a commit takes any. */
export function lockRecordsRequestedArtifact(requested: RemotePackageLocator, entry: ProjectLockEntry): boolean {
  if (!ProjectLockEntry.matchesRemoteSource(entry, requested)) return false
  if (requested.kind === 'npm' || entry.sourceKind === 'npm') return true
  const isSameCommit = requested.commitSha === undefined || requested.commitSha === entry.commitSha
  return isSameCommit && requested.subdirectory === entry.subdirectory
}
