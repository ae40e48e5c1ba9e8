import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { withUnreachedPackagesRemoved } from '#core/model/project/installation/opening-reach.ts'
import { ProjectLock } from '#core/model/project/installation/project-lock.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { Feature } from './feature-catalog.ts'
import { planUpdate } from './feature-sources.ts'
import { putReadPackages, type ReadPackages } from './local-install.ts'

type FeatureSource<Failure> = {
  readonly project: Project
  readonly lockEntries: readonly ProjectLockEntry[]
  /** Reads a feature as it ships now. */
  readonly load: (featureId: PackageId) => Promise<Result<ReadPackages, Failure>>
}

type InstalledFeature = Pick<Feature, 'id' | 'installSource'>

/** The features of a project that may have a newer form, each behind those that it builds on. */
export async function planUpdatable<Failure>(
  features: Iterable<InstalledFeature>,
  source: FeatureSource<Failure>,
): Promise<readonly PackageId[]> {
  const byId = new Map(Array.from(features, (feature) => [feature.id, feature]))
  const updatable: PackageId[] = []
  for (const { id } of source.project.dependencyGraph.sortDependenciesFirstStable()) {
    const feature = byId.get(id)
    if (feature === undefined) continue
    const isUpdatable =
      feature.installSource.kind === 'bundled' ? await shipsNewer(id, source) : isNewerElsewhere(feature, source)
    if (isUpdatable) updatable.push(id)
  }
  return updatable
}

/** Shipped features have no releases to compare: whoever installs one again gets the same text, or a newer one. */
async function shipsNewer<Failure>(featureId: PackageId, source: FeatureSource<Failure>): Promise<boolean> {
  const installed = source.project.getPackage(featureId)
  if (installed?.source.kind !== 'bundled') return false
  const updated = await withUpdatedFeature(featureId, source)
  return updated.kind === 'success' && updated.value.getPackage(featureId) !== installed
}

/** Nobody asks the registry before an update is wanted; of GitHub the catalog knows the newest commit. */
function isNewerElsewhere(
  feature: InstalledFeature,
  { project, lockEntries }: Pick<FeatureSource<never>, 'project' | 'lockEntries'>,
): boolean {
  const plan = planUpdate(feature, project)
  const head = plan?.knownDefaultBranchHead
  const pin = ProjectLock.entryOf(lockEntries, feature.id)
  return plan !== undefined && (head === undefined || pin?.sourceKind !== 'github' || pin.commitSha !== head.commitSha)
}

/** The project with a feature as it ships now, and with all that this newly needs; rows and own packages stay. */
export async function withUpdatedFeature<Failure>(
  featureId: PackageId,
  { project, lockEntries, load }: FeatureSource<Failure>,
): Promise<Result<Project, Failure | ApplicationError>> {
  const loaded = await load(featureId)
  if (loaded.kind === 'failure') return loaded
  const put = putReadPackages({ project, lockEntries, packages: loaded.value.packages, sourceKind: 'bundled' })
  return Result.map(put, ({ added }) => withUnreachedPackagesRemoved(project, added).project)
}
