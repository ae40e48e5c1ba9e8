import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** A package's declaration that it needs another one, which can be taken back. */
export type DependencyDeletion = { readonly targetPackageId: PackageId; readonly dependencyPackageId: PackageId }

/** What it takes for a package to leave the project. */
export type InstalledPackageRelease =
  | { readonly kind: 'absent' }
  /** A feature package. */
  | { readonly kind: 'persistedReadOnly' }
  | {
      readonly kind: 'persistedLocal'
      /** Empty unless every package that declares it can be edited. */
      readonly editableDeclaringPackageIds: readonly PackageId[]
    }
  | { readonly kind: 'keptByReadOnlyPackages'; readonly packageIds: readonly PackageId[] }
  | { readonly kind: 'unreferencedInstalledPackage' }
  | { readonly kind: 'dependencyDeletions'; readonly deletions: readonly DependencyDeletion[] }

export function analyzeInstalledPackageRelease(project: Project, packageId: PackageId): InstalledPackageRelease {
  const pkg = project.getPackage(packageId)
  if (pkg === undefined) return { kind: 'absent' }
  if (PackageSource.isPersistedInProjectDirectory(pkg.source)) {
    if (!pkg.isEditable) return { kind: 'persistedReadOnly' }
    const dependents = project.dependencyGraph.getDirectDependents(packageId)
    const editableDeclaringPackageIds = dependents.every(({ isEditable }) => isEditable)
      ? dependents.map(({ id }) => id).sort(compareIdentifierOrdinal)
      : []
    return { kind: 'persistedLocal', editableDeclaringPackageIds }
  }
  const declarations = declarationsBringingIn(project, packageId, ({ source }) =>
    PackageSource.isPersistedInProjectDirectory(source),
  )
  const isEditable = ({ targetPackageId }: DependencyDeletion) =>
    project.getPackage(targetPackageId)?.isEditable === true
  const keepers = declarations.filter((declaration) => !isEditable(declaration))
  if (keepers.length > 0) {
    return { kind: 'keptByReadOnlyPackages', packageIds: [...new Set(keepers.map((keeper) => keeper.targetPackageId))] }
  }
  return declarations.length === 0
    ? { kind: 'unreferencedInstalledPackage' }
    : { kind: 'dependencyDeletions', deletions: declarations }
}

/**
 * The declarations of certain packages that lead to a package, in ordinal order of who declares them. A way that
 * passes another of these packages counts from there on: to take back what leads to that one would free nothing.
 */
export function declarationsBringingIn(
  project: Project,
  packageId: PackageId,
  isDeclaring: (pkg: Package) => boolean,
): readonly DependencyDeletion[] {
  const leading = new Set([packageId])
  // The loop also visits what it adds.
  for (const id of leading) {
    for (const dependent of project.dependencyGraph.getDirectDependents(id)) {
      if (!isDeclaring(dependent)) leading.add(dependent.id)
    }
  }
  return project.packages
    .toArray()
    .filter(isDeclaring)
    .sort((a, b) => compareIdentifierOrdinal(a.id, b.id))
    .flatMap(({ id: targetPackageId, dependencies }) =>
      Array.from(dependencies.keys())
        .filter((dependencyPackageId) => leading.has(dependencyPackageId))
        .map((dependencyPackageId) => ({ targetPackageId, dependencyPackageId })),
    )
}
