/*
 * Finds the array memberships of a user data resource that no generated code writes, and says why.
 * Each projection is first routed to the type whose rows it would fill; the resource as a whole is
 * then checked for a usable model and a linked master. A type that the package does not declare
 * blocks its own projections whatever the state of the resource, while a blocked resource blocks
 * all its routed ones. The results are grouped by type, so that one report covers all flags that
 * share a target and a reason.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { classifyModel } from '#core/catalog/models/model-classification.ts'
import type { ArrayMembershipProjection } from '#core/model/bindings/user-data/user-data-projection.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PackageName } from '#core/values/names/names.ts'

type ModelFields = { readonly service: KvxServiceName; readonly modelName: KvxModelName }

/** Why no generated code writes the array memberships of a user data resource. */
export type ArrayMembershipBlocker =
  | ({ readonly kind: 'userModelMissing' | 'notRootModel' } & ModelFields)
  | ({
      readonly kind: 'noLinkedMaster'
      /** Absent when the model takes no master data. */
      readonly masterModelName?: KvxModelName
    } & ModelFields)
  | {
      readonly kind: 'linkedMasterNotInPackage'
      readonly linkedMasterResourceId: MasterDataResourceId
      readonly packageName: PackageName
    }
  | {
      readonly kind: 'targetTypeNotDeclared'
      readonly targetTypeName: DomainTypeName
      readonly packageName: PackageName
      readonly packageEditable: boolean
    }

/**
 * An adoptable result carries the model and the master that the check had to find anyway, so
 * callers need no second lookup.
 */
export type ArrayMembershipAdoption =
  | {
      readonly kind: 'adoptable'
      readonly userModel: ModelCatalog
      readonly linkedMasterResource: MasterDataResource
    }
  | { readonly kind: 'blocked'; readonly blocker: ArrayMembershipBlocker }

const blocked = (blocker: ArrayMembershipBlocker): ArrayMembershipAdoption => ({ kind: 'blocked', blocker })

/** Whether the generated class that loads the linked master can write the array memberships of a resource. */
export function checkArrayMembershipAdoption(
  { location, linkedMasterResourceId }: UserDataResource,
  { name: packageName, masterDataResources }: Pick<PackageStructure, 'name' | 'masterDataResources'>,
  catalog: Catalog,
): ArrayMembershipAdoption {
  // The order of the checks decides which blocker is reported, since only the first failure is
  // returned. A resource whose model is missing and whose master is gone is reported as
  // `userModelMissing`.
  const userModel = catalog.getModelFor(location)
  if (userModel === undefined) return blocked({ kind: 'userModelMissing', ...location })
  if (classifyModel(userModel, catalog) !== 'rootModel') return blocked({ kind: 'notRootModel', ...location })
  // The model is known by now, so the blocker can name the master model that would fit. That name
  // may still be undefined.
  if (linkedMasterResourceId === undefined) {
    return blocked({ kind: 'noLinkedMaster', ...location, masterModelName: userModel.masterModelName })
  }
  // The lookup covers the given package alone; a master of the same id in a dependency does not
  // count.
  const linkedMasterResource = masterDataResources.get(linkedMasterResourceId)
  return linkedMasterResource === undefined
    ? blocked({ kind: 'linkedMasterNotInPackage', linkedMasterResourceId, packageName })
    : { kind: 'adoptable', userModel, linkedMasterResource }
}

/** The type into whose rows a projection writes, and whether the package of the resource declares it. */
type ArrayMembershipRoute =
  | { readonly kind: 'routed'; readonly type: PackageTypeKey }
  | { readonly kind: 'unrouted'; readonly type: PackageTypeKey; readonly typeName: DomainTypeName }

/** Nothing when the target does not resolve. `bound` is the package of the resource. */
export function routeArrayMembership(
  { targetMountPath }: ArrayMembershipProjection,
  bound: ProjectPackage,
): ArrayMembershipRoute | undefined {
  // Mount paths are resolved from the package of the resource, so the same path can lead elsewhere
  // when `bound` is another package.
  const mounted = bound.resolveMountPathToTypeResolution(targetMountPath)
  if (mounted === undefined) return undefined
  const { canonicalType: type, declaration, resolved } = mounted.resolution
  // A local target belongs to the package by definition and is always routed. Its own declaration
  // stands in when no canonical type is known, as the report still needs a key to group by.
  if (targetMountPath.kind === 'local') return { kind: 'routed', type: type ?? declaration }
  // A target in another package has no such substitute: without a canonical type nothing tells
  // whether this package declares it.
  if (type === undefined) return undefined
  // One local declaration of the same root is enough. With an overlay of `core.Base` in the
  // package, a mount on `core.Base` is routed like a mount on the overlay.
  const isDeclared = bound.project.typeIndex.declarationsOfRoot(bound.pkg, type).length > 0
  return isDeclared ? { kind: 'routed', type } : { kind: 'unrouted', type, typeName: resolved.name }
}

/** Projections into the rows of one type that no generated code writes. */
export type UnadoptedArrayMembership = {
  readonly resource: ExternalResourceRef
  /**
   * The type as routed, which for a mount on an overlay is the canonical type where one is known.
   */
  readonly target: PackageTypeKey
  readonly mappings: readonly ArrayMembershipProjection[]
  /** Their parameter names. */
  readonly flags: readonly KvxPropertyName[]
  readonly blocker: ArrayMembershipBlocker
}

/**
 * One shared empty list, returned when no projection has a target that resolves.
 */
const NONE: readonly UnadoptedArrayMembership[] = []

export function resolveUnadoptedArrayMemberships(
  resource: UserDataResource,
  bound: ProjectPackage,
  catalog: Catalog,
): readonly UnadoptedArrayMembership[] {
  const { pkg } = bound
  // Targets that do not resolve drop out here without a report.
  const routed = resource.projectionBindings.ofKind('arrayMembership').flatMap((mapping) => {
    const route = routeArrayMembership(mapping, bound)
    return route === undefined ? [] : [{ mapping, route }]
  })
  if (routed.length === 0) return NONE
  // Depends on the resource and not on a target, so one check serves all groups.
  const adoption = checkArrayMembershipAdoption(resource, pkg, catalog)
  const blockerOf = (route: ArrayMembershipRoute): ArrayMembershipBlocker | undefined => {
    // A routed group is reported only when the resource is blocked; undefined means that the group
    // can be written and is left out below.
    if (route.kind === 'routed') return adoption.kind === 'blocked' ? adoption.blocker : undefined
    const { name: packageName, isEditable: packageEditable } = pkg
    return { kind: 'targetTypeNotDeclared', targetTypeName: route.typeName, packageName, packageEditable }
  }
  // The route kind is part of the key because the blocker is taken from the first route of a group
  // and has to hold for the others too. `Map.groupBy` keeps the order of first appearance, which
  // becomes the order of the reports.
  const groups = Map.groupBy(routed, ({ route }) => `${route.kind}/${PackageTypeKey.toKeyString(route.type)}`)
  return [...groups.values()].flatMap((group) => {
    const [first] = group
    const blocker = first && blockerOf(first.route)
    // Groups made by `Map.groupBy` have at least one member, so the test of `first` only satisfies
    // the type checker; the blocker is what decides.
    if (first === undefined || blocker === undefined) return []
    // `mappings` and `flags` keep the order of the bindings and match by index.
    const mappings = group.map(({ mapping }) => mapping)
    return [
      {
        resource: ExternalResourceRef.userData(pkg.id, resource.id),
        target: first.route.type,
        mappings,
        flags: mappings.map(({ parameterName }) => parameterName),
        blocker,
      },
    ]
  })
}
