import type { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { type DependencyEdge, PackageDependencyCycle } from '#core/model/project/dependency-cycles.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import type { PackageName } from '#core/values/names/names.ts'

/** What closed a circle: the added dependency, the content of the installed package, or what that brought along. */
type DependencyCycleCause = 'newDependency' | 'installedContents' | 'broughtDependencies'

type NewDependencyCycle = { readonly cycle: PackageDependencyCycle; readonly cause: DependencyCycleCause }

/** The first cycle that an installation closed; `edge` is the dependency that it added. */
export function detectNewDependencyCycle(
  before: Project,
  after: Project,
  edge: DependencyEdge,
): NewDependencyCycle | undefined {
  const cycle = after.dependencyGraph.cycleClosedSince(before.dependencyGraph, { preferred: edge })
  if (cycle === undefined) return undefined
  if (!PackageDependencyCycle.containsEdge(cycle, edge)) return { cycle, cause: 'broughtDependencies' }
  const wasDeclared = before.getPackage(edge.packageId)?.dependencies.has(edge.dependencyPackageId) === true
  return { cycle, cause: wasDeclared ? 'installedContents' : 'newDependency' }
}

export const newDependencyCycleToApplicationError = (
  { cycle, cause }: NewDependencyCycle,
  { packageId, dependencyPackageId }: DependencyEdge,
): ApplicationError =>
  typedValidationError({
    field: 'dependency',
    code: 'packageInstall.dependencyClosesCycle',
    context: { package: packageId, dependencyPackageId, cyclePath: cycle.packageIds },
    detail: { kind: 'dependencyCycleCause', cause },
  })

/** What one package declares and the project lacks. */
export type DependenciesNotInProject = {
  readonly dependentName: PackageName
  readonly dependencies: readonly PackageDependency[]
}

/** Dependencies that went missing with the edit, by the package that declares them. */
export function detectNewDependenciesNotInProject(
  before: Project,
  after: Project,
): readonly DependenciesNotInProject[] {
  const knownIds = new Set(
    before.dependencyGraph.findMissingDependencies().map(({ dependency }) => dependency.packageId),
  )
  const added = after.dependencyGraph
    .findMissingDependencies()
    .filter(({ dependency }) => !knownIds.has(dependency.packageId))
  return Array.from(
    Map.groupBy(added, ({ dependentId }) => dependentId),
    ([dependentId, group]) => ({
      dependentName: after.packageRef(dependentId).packageName,
      dependencies: group.map(({ dependency }) => dependency),
    }),
  )
}
