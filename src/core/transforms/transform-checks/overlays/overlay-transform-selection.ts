import type {
  ActionPropertyTransform,
  ActionPropertyTransformMode,
} from '#core/model/domain-types/actions/action-property-transform.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { OverlayTypeResolution, TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'

/** A transform that an overlay lays over an action property. */
type OverlayTransformCandidate = {
  readonly mode: ActionPropertyTransformMode
  readonly hostPackageId: PackageId
  /** The overlay that declares it. */
  readonly hostDeclaration: PackageTypeKey
}

export type OverlayTransformSelection<Candidate extends OverlayTransformCandidate = OverlayTransformCandidate> =
  | { readonly kind: 'none' }
  /** Several packages replace the property, so that none of their transforms runs. */
  | { readonly kind: 'conflicted'; readonly declarations: readonly PackageTypeKey[] }
  | { readonly kind: 'selected'; readonly replace?: Candidate; readonly appends: readonly Candidate[] }

const NONE = { kind: 'none' } as const

/** Which transforms of an action property run for a resource of the owner. Its own replacement wins. */
export function selectOverlayActionTransformCandidates<Candidate extends OverlayTransformCandidate>(
  candidates: readonly Candidate[],
  ownerPackageId: PackageId,
): OverlayTransformSelection<Candidate> {
  if (candidates.length === 0) return NONE
  const sorted = candidates.toSorted((a, b) => compareIdentifierOrdinal(a.hostPackageId, b.hostPackageId))
  const replacing = sorted.filter(({ mode }) => mode === 'replace')
  const own = replacing.find(({ hostPackageId }) => hostPackageId === ownerPackageId)
  if (own === undefined && replacing.length > 1) {
    return { kind: 'conflicted', declarations: replacing.map(({ hostDeclaration }) => hostDeclaration) }
  }
  const [replace = undefined] = own === undefined ? replacing : [own]
  const appends = sorted.filter(({ mode }) => mode === 'append')
  return { kind: 'selected', ...(replace === undefined ? {} : { replace }), appends }
}

/** A declaration whose transforms may run for the rows of a type. */
type OverlayTransformHost = { readonly hostPkg: Package; readonly hostResolution: TypeResolution }

/** The owner's own declaration first, then the overlays of other packages that have transforms. */
export function overlayTransformHosts(
  mountedTypeId: DomainTypeId,
  ownerPkg: Package,
  project: Pick<Project, 'typeIndex'>,
): readonly OverlayTransformHost[] {
  const own = project.typeIndex.resolvedTypeInPackage(ownerPkg, mountedTypeId)
  if (own?.canonicalType === undefined) return []
  const foreign = project.typeIndex
    .declarationsOfCanonicalType(own.canonicalType)
    .filter(({ pkg, resolution }) => pkg !== ownerPkg && hasTransforms(resolution))
    .map(({ pkg, resolution }) => ({ hostPkg: pkg, hostResolution: resolution }))
  return [{ hostPkg: ownerPkg, hostResolution: own }, ...foreign]
}

const hasTransforms = (resolution: TypeResolution): resolution is OverlayTypeResolution =>
  resolution.kind === 'overlay' && resolution.domainType.actionPropertyTransforms.size > 0

/** A transform with the declaration whose properties its arguments read. */
export type OverlayTransform = OverlayTransformCandidate & {
  readonly transform: ActionPropertyTransform
  readonly hostResolution: OverlayTypeResolution
}

/** The transforms that run where a resource of the package sends an action property. */
export function selectOverlayActionTransforms(
  { mountedTypeId, propertyId }: { readonly mountedTypeId: DomainTypeId; readonly propertyId: PropertyId },
  { pkg, project }: Pick<ProjectPackage, 'pkg' | 'project'>,
): OverlayTransformSelection<OverlayTransform> {
  const candidates = overlayTransformHosts(mountedTypeId, pkg, project).flatMap(
    ({ hostPkg, hostResolution }): readonly OverlayTransform[] => {
      if (!hasTransforms(hostResolution)) return []
      const transform = hostResolution.domainType.actionPropertyTransforms.get(propertyId)
      if (transform === undefined) return []
      const { declaration: hostDeclaration } = hostResolution
      return [{ mode: transform.mode, hostPackageId: hostPkg.id, hostDeclaration, transform, hostResolution }]
    },
  )
  return selectOverlayActionTransformCandidates(candidates, pkg.id)
}
