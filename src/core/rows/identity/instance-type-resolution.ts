import { type CompiledSnapshot, requireCompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { AuthoredDomainInstance, OverlayDomainInstance } from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { WriterType } from '#core/rows/composition/writer-views.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'

export type NamedTypeKey = PackageTypeKey & { readonly typeName: DomainTypeName }

/** The declaration under which a row is read. */
export type InstanceTypeContext = {
  /** The type of the row where it is introduced. */
  readonly canonicalRef: NamedTypeKey
  readonly definitionRef: NamedTypeKey
  readonly definitionPackage: Package
  readonly definitionDomainType: DomainType
  readonly snapshot: CompiledSnapshot
}

/** `type` is that of the row. */
export type UnresolvedInstanceType = Exclude<WriterType, { readonly kind: 'resolved' }>

export type InstanceTypeResolution =
  { readonly kind: 'resolved'; readonly context: InstanceTypeContext } | UnresolvedInstanceType

type RowType = {
  readonly project: Project
  readonly rowPackage: Package
  readonly type: PackageTypeKey
  /** The declaration that the rows name, when they do. */
  readonly definition?: PackageTypeKey | undefined
}

/** A row, or what a package changes in one. */
type ResolvedInstance<Instance = AuthoredDomainInstance | OverlayDomainInstance> = {
  readonly instance: Instance
  readonly resolution: InstanceTypeResolution
}

export const InstanceTypeResolution = {
  resolve({ project, rowPackage, type, definition }: RowType): InstanceTypeResolution {
    const bound = requirePackageRevision(project, rowPackage)
    const selection = bound.project.typeIndex.selectInstanceTypeDefinition(bound.pkg, type, definition)
    if (selection.kind !== 'selected') return { ...selection, type }
    const { ownerPackage, canonicalDomainType, definitionPackage, definitionDomainType } = selection
    return {
      kind: 'resolved',
      context: {
        canonicalRef: {
          packageId: ownerPackage.id,
          typeName: canonicalDomainType.name,
          domainTypeId: type.domainTypeId,
        },
        definitionRef: {
          packageId: definitionPackage.id,
          typeName: definitionDomainType.name,
          domainTypeId: definitionDomainType.id,
        },
        definitionPackage,
        definitionDomainType,
        snapshot: requireCompiledSnapshot(
          projectSnapshotReaderFor(bound.project),
          definitionPackage,
          definitionDomainType.id,
        ),
      },
    }
  },

  resolveInstances,
}

/** The package's own rows; "all" then gives what it changes in rows of others. */
function resolveInstances(
  pkg: Package,
  project: Project,
  mode: 'authored',
): Generator<ResolvedInstance<AuthoredDomainInstance>>
function resolveInstances(pkg: Package, project: Project, mode: 'all'): Generator<ResolvedInstance>
function* resolveInstances(pkg: Package, project: Project, mode: 'authored' | 'all'): Generator<ResolvedInstance> {
  const resolutions = new Map<string, InstanceTypeResolution>()
  const resolved = <Instance extends { readonly type: PackageTypeKey }>(instance: Instance) => {
    const { type } = instance
    const resolution = cachedCompute(resolutions, PackageTypeKey.toKeyString(type), () =>
      InstanceTypeResolution.resolve({ project, rowPackage: pkg, type }),
    )
    return { instance, resolution }
  }
  for (const row of pkg.authoredInstances) yield resolved(row)
  if (mode === 'authored') return
  for (const overlay of pkg.overlayInstances) yield resolved(overlay)
}

/** Why a package cannot read the type of its rows, as findings tell it. */
export type UnresolvedRowTypeKind = 'ownerDeclaresNoType' | 'ownerOutsideDependencies' | 'ambiguous'

/** For a type that was resolved without a declaration that the rows name. */
export function unresolvedRowTypeOf(
  kind: UnresolvedInstanceType['kind'],
  rowPackage: Package,
  type: PackageTypeKey,
  project: Project,
): UnresolvedRowTypeKind {
  switch (kind) {
    case 'canonicalOwnerMissing': {
      const bound = requirePackageRevision(project, rowPackage)
      const isReached = bound.project.dependencyGraph.closureIncludes(bound.pkg, type.packageId)
      return isReached ? 'ownerDeclaresNoType' : 'ownerOutsideDependencies'
    }
    case 'definitionAmbiguous':
      return 'ambiguous'
    case 'definitionMissing':
    case 'definitionMismatch':
      return invariantViolation(`a type resolved without an explicit definition cannot fail with '${kind}'`)
    default:
      return assertNever(kind)
  }
}
