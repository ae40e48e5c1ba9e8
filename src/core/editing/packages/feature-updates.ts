import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { withUnreachedPackagesRemoved } from '#core/model/project/installation/opening-reach.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { Feature } from './feature-catalog.ts'
import { putReadPackages, type ReadPackages } from './local-install.ts'

type FeatureSource<Failure> = {
  readonly project: Project
  readonly lockEntries: readonly ProjectLockEntry[]
  /** Reads a feature as it ships now. */
  readonly load: (featureId: PackageId) => Promise<Result<ReadPackages, Failure>>
}

/**
 * The features of a project that the application has in another form now, each behind those that it builds on. They have
 * no releases to compare: whoever installs one again gets the same text, or a newer one.
 */
export async function planUpdatable<Failure>(
  features: Iterable<Pick<Feature, 'id' | 'installSource'>>,
  source: FeatureSource<Failure>,
): Promise<readonly PackageId[]> {
  const { project } = source
  const shipped = new Set(
    Array.from(features).flatMap(({ id, installSource }) => (installSource.kind === 'bundled' ? [id] : [])),
  )
  const updatable: PackageId[] = []
  for (const { id, source: installed } of project.dependencyGraph.sortDependenciesFirstStable()) {
    if (installed.kind !== 'bundled' || !shipped.has(id)) continue
    const updated = await withUpdatedFeature(id, source)
    const isNewer = updated.kind === 'success' && updated.value.getPackage(id) !== project.getPackage(id)
    if (isNewer) updatable.push(id)
  }
  return updatable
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
