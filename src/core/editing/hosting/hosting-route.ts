import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageDeclaration } from '#core/model/project/types/closure-lookups.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'

/** A way to the rows of a type. */
export type SourceRoute = {
  /** The declaration through which somebody reached the rows, and on which an extension would build. */
  readonly direct: PackageTypeKey
  /** The type at its root, under which the rows are stored. */
  readonly canonical: PackageTypeKey
}

/** Why a declaration does not lead to the rows any more. */
export type HostingRouteFailure =
  | { readonly kind: 'sourceMissing' | 'sourceInoperable' }
  /** It leads to the rows of another type. */
  | { readonly kind: 'sourceMismatch'; readonly actual: PackageTypeKey }

type HostingRoute =
  | { readonly kind: 'resolved'; readonly storedSourcePackage: Package }
  | { readonly kind: 'refused'; readonly failure: HostingRouteFailure }

/** Which packages are searched for a declaration: all, or those that a package reaches. */
type SourceScope = { readonly project: Project; readonly reader?: Package }

export function resolveStoredSourceDeclaration(
  { project, reader }: SourceScope,
  { packageId, domainTypeId }: PackageTypeKey,
): PackageDeclaration | undefined {
  const pkg = project.getPackage(packageId)
  const isReached = reader === undefined || project.dependencyGraph.closureIncludes(reader, packageId)
  const domainType = isReached ? pkg?.domainTypes.get(domainTypeId) : undefined
  return pkg && domainType && { pkg, domainType }
}

export function resolveHostingRoute(project: Project, { direct, canonical }: SourceRoute): HostingRoute {
  const declaration = resolveStoredSourceDeclaration({ project }, direct)
  if (declaration === undefined) return { kind: 'refused', failure: { kind: 'sourceMissing' } }
  const { pkg } = declaration
  const actual = projectSnapshotReaderFor(project).getCompiledSnapshotById(pkg, direct.domainTypeId)?.canonicalType
  if (actual !== undefined && !PackageTypeKey.equals(actual, canonical)) {
    return { kind: 'refused', failure: { kind: 'sourceMismatch', actual } }
  }
  const isOperable = actual !== undefined && project.typeIndex.resolveCanonicalType(pkg, canonical) !== undefined
  return isOperable
    ? { kind: 'resolved', storedSourcePackage: pkg }
    : { kind: 'refused', failure: { kind: 'sourceInoperable' } }
}
