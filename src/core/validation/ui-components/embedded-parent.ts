/*
 * Finds, for a type whose rows are stored as elements of a list in another row's record, that
 * other row and the reference that leads to it. `resolveRowElementTarget` asks
 * `resolveEmbeddedElementParent`, which collects the placements of the type, demands exactly one,
 * resolves the type that its holder is mounted on, and looks for the one reference to that type.
 * `embeddedListOf` decides whether a resource is such a list at all. Each step ends early with an
 * issue, so later steps can rely on earlier ones.
 */
import type { ArrayLoaderSurface, BindElementKey } from '#core/catalog/bind/bind-surface.ts'
import { getLoaderEntry } from '#core/catalog/bind/loader-entry.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { isTransactionServiceName } from '#core/catalog/models/transaction-models.ts'
import { type BoundMasterDataResource, boundMasterDataResources } from '#core/model/bound-resources/bound-resources.ts'
import type { DomainTypeProperty, EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import { bindPackage, type ProjectPackage } from '#core/model/project/project-package.ts'
import { type TypeResolution, typeResolutionLineage } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { type DomainTypeId, type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { EmbeddedElementIssue } from './embedded-parent-issue.ts'

/** A list inside the one record of the parent, in which the client SDK finds the records of a resource. */
type EmbeddedList = { readonly surface: ArrayLoaderSurface; readonly elementKey: BindElementKey }

/** Nothing for records that the SDK loads or lists by themselves. */
export function embeddedListOf(element: BoundMasterDataResource, catalog: Catalog): EmbeddedList | undefined {
  // A resource without a parent has no holder model and ends at the check below, as does one whose
  // model the catalog does not know.
  const holder = element.parent()
  const model = catalog.getModelFor(element.location)
  const holderModel = holder && catalog.getModelFor(holder.location)
  if (model === undefined || holderModel === undefined) return undefined
  const entry = getLoaderEntry(model, catalog)
  const hasOwnList = (catalog.bind.getLoaderSurfaceForModel(model)?.arrays ?? []).length > 0
  if (hasOwnList || (entry.kind === 'loader' && entry.collapsesToParent)) return undefined
  const { parent } = element.resource
  // Service and model name must both match, since the name alone could point to a model of another
  // service. The first match is used just when there is no second.
  const [list, ...others] = holderModel
    .getModelRefs('array')
    .filter(({ targetService, targetModel }) => targetService === model.serviceName && targetModel === model.name)
  // A parent that names its array decides directly. Otherwise the model must be referenced by
  // exactly one array of the holder: with two candidates the property stays undefined and so does
  // the result.
  const property =
    parent.kind === 'arrayElement' ? parent.arrayProperty : others.length === 0 ? list?.propertyName : undefined
  const loader = property && catalog.bind.getLoaderSurfaceForEmbeddedPath(holderModel, [property])
  const surface = loader?.arrays[0]
  const elementKey = loader?.standalone?.elementKey
  // Without a surface or without an element key there is no way to address an element, so the
  // resource does not count as an embedded list.
  return surface && elementKey && { surface, elementKey }
}

/** The row in whose record the rows of a type are elements. */
type EmbeddedElementParent = {
  readonly host: TypeResolution
  /**
   * The canonical key of the host's type, which stays comparable when different packages refer to
   * the type under ids of their own.
   */
  readonly hostType: PackageTypeKey
  /** The one reference of an element to it. */
  readonly parentRef: DomainTypeProperty
  readonly list: EmbeddedList
  /** Of the elements. */
  readonly resource: BoundMasterDataResource
}

/**
 * Keeps the package next to the resource because the two may differ from the package that asks.
 * `hostOf` resolves the holder's mount in this package, where its type id has its meaning.
 */
type Placement = {
  readonly resource: BoundMasterDataResource
  readonly pkg: ProjectPackage
  readonly list: EmbeddedList
}

export function resolveEmbeddedElementParent(
  type: TypeResolution,
  bound: ProjectPackage,
  catalog: Catalog,
): Result<EmbeddedElementParent, EmbeddedElementIssue> {
  const placements = placementsAlongLineage(type, bound, catalog)
  const [placement] = placements
  // Two places would leave open in which list a row stands, so several are refused just like none.
  // The count tells the two apart.
  if (placement === undefined || placements.length > 1) {
    return Result.failure({ kind: 'placementCount', count: placements.length })
  }
  const shapeIssue = placementIssue(placement)
  if (shapeIssue !== undefined) return Result.failure(shapeIssue)
  const host = hostOf(placement)
  if (host.kind === 'failure') return host
  const { canonicalType: hostType, resolved } = host.value
  // Without a canonical host type nothing passes the filter, so the count in the failure below is
  // 0. The references are taken from the effective properties, which include those that an
  // extension takes over.
  const refs = type.resolved.effectiveProperties.ordered.filter(
    ({ id }) => hostType !== undefined && isRefTargetingCanonicalType(type, id, hostType, bound),
  )
  const [parentRef] = refs
  // Exactly one reference must remain. With `clan` and `former` both pointing to the host, the
  // count is 2 and neither is chosen.
  return hostType === undefined || parentRef === undefined || refs.length > 1
    ? Result.failure({ kind: 'parentRefCount', count: refs.length, hostTypeName: resolved.name })
    : Result.success({ host: host.value, hostType, parentRef, list: placement.list, resource: placement.resource })
}

/** Resources of the type's own package and of all on whose declarations it builds. */
const placementsAlongLineage = (
  type: TypeResolution,
  { project }: ProjectPackage,
  catalog: Catalog,
): readonly Placement[] =>
  [type, ...typeResolutionLineage(type)].flatMap(({ declaration }): readonly Placement[] => {
    // A type in the lineage may belong to another package. If that package is not in the project,
    // it adds no placements.
    const pkg = project.getPackage(declaration.packageId)
    if (pkg === undefined) return []
    return boundMasterDataResources(pkg.structure).flatMap((resource) => {
      // The mount is compared with the id in the declaration at hand, not with the id of the type
      // that was asked for, as each step of the lineage has its own declaration.
      const list = isMountedOn(resource, declaration.domainTypeId) && embeddedListOf(resource, catalog)
      return list ? [{ resource, pkg: bindPackage(project, pkg), list }] : []
    })
  })

const isMountedOn = ({ resource: { ownMountPath } }: BoundMasterDataResource, typeId: DomainTypeId): boolean =>
  ownMountPath?.kind === 'local' && ownMountPath.typeId === typeId

/**
 * Gives the first issue in a fixed order: transaction service, then fan-out, then ancestor. The
 * last one names the ancestor, the others the resource itself.
 */
function placementIssue({ resource }: Placement): EmbeddedElementIssue | undefined {
  const { packageId: ownerPackageId, id: resourceId, location } = resource
  const { ownMountPath, rowSelection } = resource.resource
  if (isTransactionServiceName(location.service)) return { kind: 'transactionActionArray', ownerPackageId, resourceId }
  if (MasterDataRowSelection.fanoutOf(rowSelection)) return { kind: 'fanOutPlacement', ownerPackageId, resourceId }
  // Looks for the same type further up. If roles are mounted in `Roles` and also in its parent
  // `Clans`, the issue carries `md_Clans`.
  const namesake = resource.ancestors.ancestors.find(
    (ancestor) => ownMountPath?.kind === 'local' && isMountedOn(ancestor, ownMountPath.typeId),
  )
  return namesake && { kind: 'sameTypeAncestor', ownerPackageId, resourceId: namesake.id }
}

function hostOf({ resource, pkg }: Placement): Result<TypeResolution, EmbeddedElementIssue> {
  const { packageId: ownerPackageId, id: resourceId } = resource
  const holder = resource.parent()
  if (holder === undefined) return Result.failure({ kind: 'arrayHostMissing', ownerPackageId, resourceId })
  // The holder's effective mount is used here, whereas placements are found by the mount that a
  // resource declares itself.
  const mount = holder.effectiveMountPath()
  const host = mount?.kind === 'local' ? pkg.project.typeIndex.resolvedTypeInPackage(pkg.pkg, mount.typeId) : undefined
  // A mount that is missing, not local or not resolvable ends in the same issue, which names the
  // holder instead of the resource.
  return host === undefined
    ? Result.failure({ kind: 'hostNotMounted', ownerPackageId, resourceId: holder.id })
    : Result.success(host)
}

/** The target is what the package means by it that declares the property. */
export function isRefTargetingCanonicalType(
  { declaration, resolved }: TypeResolution,
  propertyId: PropertyId,
  type: PackageTypeKey,
  { project }: ProjectPackage,
): boolean {
  const property = resolved.effectiveProperties.byId.get(propertyId)?.type
  // A property that an extension takes over is read in the package that declares it, because its
  // target id belongs there. Where no declaring type is known, the package of the type's own
  // declaration is used.
  const declaring = project.getPackage((resolved.properties.getDeclaringType(propertyId) ?? declaration).packageId)
  if (property?.kind !== 'ref' || property.targetTypeId === undefined || declaring === undefined) return false
  const target = project.typeIndex.resolveReferencedTypeDefinerForPackage(declaring, property.targetTypeId)
  // Compares the resolved definer and not the written id, so two packages that name the type
  // differently still agree. An unresolved target counts as no match.
  return target.kind === 'resolved' && PackageTypeKey.equals(target.type, type)
}

type EmbeddedListParentRefIssue = 'hostKeyNotRef' | 'parentRefCount' | 'parentRefNotAssetDelivery'

/** The asset of an element must always say in which row it stands, and no other way may lead there. */
export function validateEmbeddedListParentRef(
  { ordered }: EffectiveProperties,
  hostKey: DomainTypeProperty | undefined,
): EmbeddedListParentRefIssue | undefined {
  // A missing key is treated like one that is no reference, so callers may pass undefined.
  if (hostKey?.type.kind !== 'ref') return 'hostKeyNotRef'
  const { targetTypeId } = hostKey.type
  // Counts the key itself as well, so exactly 1 means that no second reference has the same
  // target. A key without a target is refused even if it is the sole one.
  const alike = ordered.filter(({ type }) => type.kind === 'ref' && type.targetTypeId === targetTypeId)
  if (targetTypeId === undefined || alike.length !== 1) return 'parentRefCount'
  // Both parts are needed: the asset has to carry the reference, and the reference must not be
  // optional.
  const isAlwaysInAsset = hostKey.bindingHint === 'assetDelivery' && Requirement.isAlwaysRequired(hostKey.requirement)
  return isAlwaysInAsset ? undefined : 'parentRefNotAssetDelivery'
}

/** How a condition gets from a row to its place in a list of the row above. */
export type RowElementTarget =
  | {
      readonly kind: 'ok'
      readonly coordinate: RowSourceCoordinate
      readonly displayName: string
      readonly parentRefId: PropertyId
    }
  /** The issue is absent where the game does not tell the rows at which position they stand. */
  | { readonly kind: 'unsupported'; readonly issue?: EmbeddedElementIssue }

/** The game finds the rows of such records by their ids, and asks for no position. */
const namesItsRows = ({ resource: { declaredBindings } }: BoundMasterDataResource): boolean =>
  declaredBindings.preferredBindings
    .filterByKind('domainProperty')
    .some(({ source: { scopes, terminal } }) => scopes.length === 0 && terminal.propertyId === RESERVED_ID)

/** The elements of a list that a type declares know no position, so that only types have such a row above. */
export function resolveRowElementTarget(
  typeId: DomainTypeId,
  bound: ProjectPackage,
  catalog: Catalog,
): RowElementTarget {
  const type = bound.requireTypeResolution(bound.pkg, typeId)
  const parent = resolveEmbeddedElementParent(type, bound, catalog)
  // The issue is passed on here, so the caller can say what is wrong with the placement. The
  // refusal at the end comes without one.
  if (parent.kind === 'failure') return { kind: 'unsupported', issue: parent.error }
  const { host, hostType, parentRef, list, resource } = parent.value
  const { effectiveProperties, identity } = type.resolved
  // All four must hold: elements are addressed by index, the records do not name their rows by id,
  // the type has no composite key, and the reference is present in each asset. If one fails, the
  // position of a row in the list cannot be told.
  const hasPosition =
    list.elementKey.kind === 'index' &&
    !namesItsRows(resource) &&
    identity.compositeKey === undefined &&
    validateEmbeddedListParentRef(effectiveProperties, parentRef) === undefined
  return hasPosition
    ? {
        kind: 'ok',
        coordinate: { kind: 'ordinary', type: hostType },
        displayName: host.resolved.name,
        parentRefId: parentRef.id,
      }
    : { kind: 'unsupported' }
}
