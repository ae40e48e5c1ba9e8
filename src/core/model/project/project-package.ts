import type { InlineElementSchemaPathFailure } from '#core/model/instances/inline-element-slot.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ExternalResourceRef, ResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { cachedCompute, cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type {
  ActionTransformId,
  DomainTypeId,
  MasterDataResourceId,
  PackageId,
  PropertyId,
} from '#core/values/names/identifiers.ts'
import {
  type DependencyMountPath,
  type DomainTypeMountPath,
  type InlineElementMountPath,
  MountPath,
} from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { unknownPackage } from './dependency-facts.ts'
import {
  type InlineElementSite,
  type MountedSite,
  type MountResolution,
  mountedSiteEffectiveProperties,
  mountedSiteRowSourceKey,
} from './mounted-site.ts'
import type { Project } from './project.ts'
import type { CompositeKeyElection } from './types/canonical-identity.ts'
import type { ClosureMatch, PackageDeclaration } from './types/closure-lookups.ts'
import type { TypeResolution } from './types/type-resolutions.ts'
import {
  createVisibleTransformLookup,
  type TransformResolution,
  type VisibleTransformLookup,
} from './visible-transforms.ts'

export type InlineElementSiteFailure = InlineElementSchemaPathFailure | { readonly kind: 'hostUnavailable' }

/** Through which package a reference looks for its target type. */
type RefTargetRoute =
  { readonly kind: 'local' } | { readonly kind: 'dependency'; readonly firstHopPackageId: PackageId }

type MountedRefTarget = MountResolution & { readonly mountPath: DomainTypeMountPath }

/** A type id as the package means it that declares the reference. */
export type RefTargetRequest = { readonly declaringPackageId: PackageId; readonly targetTypeId: DomainTypeId }

export type RefTargetIdentity = {
  readonly type: PackageTypeKey
  /** The declaration under which the asking package reads the type's rows. */
  readonly resolution: TypeResolution
}

/** A resource with the package that holds it. */
export type ResourceTarget =
  | { readonly kind: 'masterData'; readonly resource: MasterDataResource; readonly pkg: Package }
  | { readonly kind: 'userData'; readonly resource: UserDataResource; readonly pkg: Package }

/** What a resource id without its package means. */
type MasterDataResourceIdResolution =
  | Extract<ResourceTarget, { readonly kind: 'masterData' }>
  | { readonly kind: 'ambiguous'; readonly ownerPackageIds: readonly PackageId[] }
  | { readonly kind: 'notFound' }

const boundPackages = new WeakMap<Project, Map<PackageId, ProjectPackage>>()

/** The package must be the revision that the project holds. */
export function bindPackage(project: Project, pkg: Package): ProjectPackage {
  project.dependencyGraph.requireRegistered(pkg)
  return cachedComputeTwoLevel(boundPackages, project, pkg.id, () => new ProjectPackage(project, pkg))
}

export const requirePackage = (project: Project, packageId: PackageId): ProjectPackage =>
  bindPackage(project, project.getPackage(packageId) ?? unknownPackage(packageId))

/** A draft is bound into the project in which it stands in the place of the package of its id. */
export function requirePackageRevision(project: Project, pkg: Package): ProjectPackage {
  if (project.getPackage(pkg.id) === pkg) return bindPackage(project, pkg)
  const revision = Result.unwrapInvariant(project.forPackageRevision(pkg), 'a revision has its package in the project')
  return bindPackage(revision.project, revision.pkg)
}

/** What mounts, resources and references mean from the point of view of one package. */
export class ProjectPackage {
  readonly project: Project
  readonly pkg: Package
  readonly #sites = new Map<string, MountedSite | null>()
  #visibleTransforms?: VisibleTransformLookup

  /** Use `bindPackage`, which gives the same object for the same package. */
  constructor(project: Project, pkg: Package) {
    this.project = project
    this.pkg = pkg
  }

  /** The same project, seen from another of its packages. */
  withPackage(pkg: Package): ProjectPackage {
    return bindPackage(this.project, pkg)
  }

  /** The declaration that a mount of a domain type names; nothing for an inline list. */
  resolveMountPath(mountPath: MountPath): PackageDeclaration | undefined {
    if (mountPath.kind === 'inlineElement') return undefined
    if (mountPath.kind === 'dependency') {
      const found = this.resolveDependencyMount(mountPath)
      return found.kind === 'resolved' ? found.match : undefined
    }
    const domainType = this.pkg.domainTypes.get(mountPath.typeId)
    return domainType && { pkg: this.pkg, domainType }
  }

  resolveDependencyMount(mountPath: DependencyMountPath): ClosureMatch {
    return this.project.typeIndex.resolveDependencyMount(this.pkg, mountPath)
  }

  /** Nothing for an inline list, as for `resolveMountPath`. */
  resolveMountPathToTypeResolution(mountPath: MountPath): MountResolution | undefined {
    const declaration = this.resolveMountPath(mountPath)
    return declaration && this.#resolutionOf(declaration)
  }

  resolveMountPathToSite(mountPath: MountPath): MountedSite | undefined {
    const site = cachedCompute(this.#sites, MountPath.toResolutionKey(mountPath), (): MountedSite | null => {
      if (mountPath.kind === 'inlineElement') {
        return Result.valueOrUndefined(this.resolveInlineElementSite(mountPath)) ?? null
      }
      const mounted = this.resolveMountPathToTypeResolution(mountPath)
      return mounted === undefined ? null : { kind: 'domainType', ...mounted }
    })
    return site ?? undefined
  }

  resolveInlineElementSite({
    host: hostPath,
    propertyPath,
  }: InlineElementMountPath): Result<InlineElementSite, InlineElementSiteFailure> {
    const host = this.resolveMountPathToSite(hostPath)
    if (host?.kind !== 'domainType') return Result.failure({ kind: 'hostUnavailable' })
    return Result.map(host.resolution.resolved.resolveInlineElementSchema(propertyPath), (site) => ({
      kind: 'inlineElement',
      ...site,
      propertyPath,
      host,
    }))
  }

  requireTypeResolution(pkg: Package, typeId: DomainTypeId): TypeResolution {
    return (
      this.project.typeIndex.resolvedTypeInPackage(pkg, typeId) ??
      invariantViolation(`Invariant violation: package ${pkg.id} declares no type ${typeId}`)
    )
  }

  /** Two mounts share a key when they read the same rows. */
  mountRootKey(mountPath: MountPath): string | undefined {
    const site = this.resolveMountPathToSite(mountPath)
    return site && mountedSiteRowSourceKey(site)
  }

  mountPropertyKey(mountPath: MountPath, propertyId: PropertyId): string | undefined {
    const site = this.resolveMountPathToSite(mountPath)
    return site && this.sitePropertyKey(site, propertyId)
  }

  /** Names the declaration that declares the property, so that it has one key over all mounts that show it. */
  sitePropertyKey(site: MountedSite, propertyId: PropertyId): string | undefined {
    const rowSourceKey = mountedSiteRowSourceKey(site)
    if (rowSourceKey === undefined || !mountedSiteEffectiveProperties(site).byId.has(propertyId)) return undefined
    if (site.kind === 'inlineElement') return JSON.stringify([rowSourceKey, propertyId])
    const declaring = site.resolution.resolved.properties.getDeclaringType(propertyId)
    return declaring && JSON.stringify([rowSourceKey, declaring.packageId, declaring.domainTypeId, propertyId])
  }

  /** The type that a reference property means to the package that declares the property. */
  refTargetTypeForProperty(site: MountedSite, propertyId: PropertyId): PackageTypeKey | undefined {
    const type = mountedSiteEffectiveProperties(site).byId.get(propertyId)?.type
    return type?.kind === 'ref' ? this.#targetTypeOf(type, site, propertyId) : undefined
  }

  /** The type whose rows a list of references names. */
  listedTypeForProperty(site: MountedSite, propertyId: PropertyId): PackageTypeKey | undefined {
    const type = mountedSiteEffectiveProperties(site).byId.get(propertyId)?.type
    return type?.kind === 'list' && type.elementType.kind === 'ref'
      ? this.#targetTypeOf(type.elementType, site, propertyId)
      : undefined
  }

  /** Follows references from type to type. */
  createRefTargetIdentityLookup(): (request: RefTargetRequest) => RefTargetIdentity | undefined {
    const { typeIndex } = this.project
    return (request) => {
      const type = this.#referencedType(request)
      const owner = type && typeIndex.resolveCanonicalType(this.pkg, type)
      if (type === undefined || owner === undefined) return undefined
      const selection = typeIndex.selectInstanceTypeDefinition(this.pkg, type)
      // Competing overlays leave the declaration that introduces the type.
      const resolution =
        selection.kind === 'selected'
          ? this.requireTypeResolution(selection.definitionPackage, selection.definitionDomainType.id)
          : this.requireTypeResolution(owner.pkg, owner.domainType.id)
      return { type, resolution }
    }
  }

  /** The mount through which the package reads the type that a reference names. */
  resolveMountedRefTarget(route: RefTargetRoute, typeId: DomainTypeId): MountedRefTarget | undefined {
    const { typeIndex, dependencyGraph } = this.project
    const dependencies = dependencyGraph.getDependencyPackages(this.pkg)
    const start = route.kind === 'dependency' ? dependencies.get(route.firstHopPackageId) : this.pkg
    const target = start && typeIndex.resolveCanonicalTypeInClosureOf(start, typeId)
    if (target?.kind !== 'resolved') return undefined
    const { pkg, domainType } = target.match
    if (route.kind === 'dependency') {
      return this.#mountOf(target.match, MountPath.dependency(route.firstHopPackageId, domainType.id))
    }
    if (pkg === this.pkg) return this.#mountOf(target.match, MountPath.local(domainType.id))
    for (const dependency of dependencies.values()) {
      const seen = typeIndex.resolveCanonicalTypeInClosureOf(dependency, typeId)
      if (seen.kind !== 'resolved' || !isSameDeclaration(seen.match, target.match)) continue
      const mounted = this.#mountOf(target.match, MountPath.dependency(dependency.id, domainType.id))
      if (mounted !== undefined) return mounted
    }
    return undefined
  }

  /** How the rows of a type get their ids. */
  resolveCanonicalIdentity(type: PackageTypeKey): CompositeKeyElection {
    return this.project.typeIndex.typeIdentity(type).deployKey
  }

  /** The rows that a master data resource reads, its own or those of an ancestor. */
  resolveEffectiveMountPath(resource: MasterDataResource): MountPath | undefined {
    return this.pkg.masterDataResources.resolveEffectiveMountPath(resource)
  }

  /** Resources of the package itself and of all that it reaches. */
  resolveResourceRef(ref: ResourceRef | ExternalResourceRef): ResourceTarget | undefined {
    const pkg = 'sourcePackageId' in ref ? this.#reachedPackage(ref.sourcePackageId) : this.pkg
    if (pkg === undefined) return undefined
    if (ref.resourceKind === 'masterData') {
      const resource = pkg.masterDataResources.get(ref.resourceId)
      return resource && { kind: 'masterData', resource, pkg }
    }
    const resource = pkg.userDataResources.get(ref.resourceId)
    return resource && { kind: 'userData', resource, pkg }
  }

  /** The package's own resource of that id, else that of a dependency. */
  resolveMasterDataResourceId(id: MasterDataResourceId): MasterDataResourceIdResolution {
    const resource = this.pkg.masterDataResources.get(id)
    return resource === undefined
      ? this.resolveDependencyMasterDataResourceId(id)
      : { kind: 'masterData', resource, pkg: this.pkg }
  }

  resolveDependencyMasterDataResourceId(id: MasterDataResourceId): MasterDataResourceIdResolution {
    const closure = this.project.dependencyGraph.getDependencyClosurePackages(this.pkg)
    const owners = closure.filter((pkg) => pkg !== this.pkg && pkg.masterDataResources.has(id))
    const [pkg, ...others] = owners
    if (others.length > 0) return { kind: 'ambiguous', ownerPackageIds: owners.map((owner) => owner.id) }
    const resource = pkg?.masterDataResources.get(id)
    return pkg === undefined || resource === undefined ? { kind: 'notFound' } : { kind: 'masterData', resource, pkg }
  }

  resolveCrossPackageRef(packageId: PackageId, transformId: ActionTransformId): TransformResolution {
    return this.visibleTransformLookup().resolveCrossPackageRef(packageId, transformId)
  }

  visibleTransformLookup(): VisibleTransformLookup {
    this.#visibleTransforms ??= createVisibleTransformLookup(this.project, this.pkg)
    return this.#visibleTransforms
  }

  #targetTypeOf(
    { targetTypeId }: { readonly targetTypeId?: DomainTypeId | undefined },
    site: MountedSite,
    propertyId: PropertyId,
  ): PackageTypeKey | undefined {
    const declaring =
      site.kind === 'inlineElement'
        ? site.declaringHost
        : site.resolution.resolved.properties.getDeclaringType(propertyId)
    if (targetTypeId === undefined || declaring === undefined) return undefined
    return this.#referencedType({ declaringPackageId: declaring.packageId, targetTypeId })
  }

  #referencedType({ declaringPackageId, targetTypeId }: RefTargetRequest): PackageTypeKey | undefined {
    const declaringPackage = this.project.getPackage(declaringPackageId)
    if (declaringPackage === undefined) return undefined
    const definer = this.project.typeIndex.resolveReferencedTypeDefinerForPackage(declaringPackage, targetTypeId)
    return definer.kind === 'resolved' ? definer.type : undefined
  }

  #reachedPackage(packageId: PackageId): Package | undefined {
    const isReached = this.project.dependencyGraph.closureIncludes(this.pkg, packageId)
    return isReached ? this.project.getPackage(packageId) : undefined
  }

  #resolutionOf({ pkg, domainType }: PackageDeclaration): MountResolution {
    return { resolution: this.requireTypeResolution(pkg, domainType.id), mountedPackage: pkg }
  }

  /** Nothing when the mount leads to another declaration. */
  #mountOf(declaration: PackageDeclaration, mountPath: DomainTypeMountPath): MountedRefTarget | undefined {
    const mounted = this.resolveMountPath(mountPath)
    if (mounted === undefined || !isSameDeclaration(mounted, declaration)) return undefined
    return { ...this.#resolutionOf(mounted), mountPath }
  }
}

const isSameDeclaration = (a: PackageDeclaration, b: PackageDeclaration): boolean =>
  a.pkg === b.pkg && a.domainType.id === b.domainType.id
