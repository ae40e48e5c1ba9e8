/*
 * Decides whether a referenced resource exists, whether it is mounted on the type that calls its
 * action, and which keys the call needs. A resolver bound to one package makes a pair of lookups
 * for each type resolution. Such a lookup picks the package that the reference names, builds a
 * lookup for it at first use and keeps that. Within a package the resource is found in the index
 * and its mount is tested against the host, and only then are the key requirements worked out and
 * turned into an answer.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectTypeIndex } from '#core/model/project/types/type-index.ts'
import type { TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { collectSourceChainLocalMounts, createHostMountMatcher } from './host-mounts.ts'
import { createHostNames, type HostNames } from './host-references.ts'
import {
  type KeyRequirementOutcome,
  type KeyRequirements,
  type KeyScope,
  keyRequirementsOfMasterData,
  keyRequirementsOfUserData,
  type MasterLinkBreak,
  type ParentChainBreak,
} from './key-requirements.ts'
import {
  buildPackageResourceIndex,
  type MasterDataEntry,
  type PackageResourceIndex,
  type UserDataEntry,
} from './resource-index.ts'

/**
 * The flag speaks of the resource's own effective mount. It can be false even in a found answer,
 * namely for user data whose mount comes from a linked master.
 */
type TargetResource = KvxResourceLocation & { readonly mountsHostDomainType: boolean }

/** All that a generated method needs to know of the resource whose action it calls. */
export type TargetInfo = TargetResource & KeyRequirements

export type TargetLookupAnswer =
  | { readonly kind: 'notFound' }
  | (KvxResourceLocation & { readonly kind: 'hostNotMounted'; readonly mountsHostDomainType: false })
  /** There is no catalog. */
  | (TargetResource & { readonly kind: 'keyRequirementsUnchecked' })
  | (TargetResource & { readonly kind: 'keyModelNotInCatalog'; readonly missingModel: KvxResourceLocation })
  | (TargetResource & { readonly kind: 'parentChainBroken'; readonly parentChainBreak: ParentChainBreak })
  | (TargetResource & {
      readonly kind: 'masterLinkBroken'
      readonly masterLinkBreak: MasterLinkBreak
      /**
       * True if the mount, too, depends on the broken link, and not only the keys.
       */
      readonly mountInheritedThroughLink: boolean
    })
  | { readonly kind: 'found'; readonly info: TargetInfo }

export type TargetLookup = (ref: ExternalResourceRef) => TargetLookupAnswer

export type TargetLookups = {
  /** For actions that the type states itself. */
  readonly authored: TargetLookup
  /** For actions of its sources, which also reach resources that are mounted on these. */
  readonly inherited: TargetLookup
}

/** The type whose generated class has the methods. */
type TargetHost = {
  readonly kind: 'ordinary' | 'inlineElement'
  /** Absent behind a broken source: then no resource mounts the type. */
  readonly mountsHost: ((mountPath: MountPath) => boolean) | undefined
}

/** Answers for the resources of one package. */
export function createTargetLookup({
  catalog,
  index,
  host: { kind, mountsHost = () => false },
  names,
}: {
  readonly catalog: Catalog | undefined
  readonly index: PackageResourceIndex
  /**
   * Without mountsHost the default matches no path, so only user data that inherits its mount
   * through a link gets past the mount check.
   */
  readonly host: TargetHost
  readonly names: HostNames
}): TargetLookup {
  const scope: KeyScope = {
    packageId: index.hostPackageId,
    matchesHost: mountsHost,
    // If two different paths both mount the host, they are equivalent for an inline element but
    // not for an ordinary type, which needs equal paths.
    equivalentMounts: (a, b) => MountPath.equals(a, b) || (kind === 'inlineElement' && mountsHost(a) && mountsHost(b)),
    names,
  }
  const keyRequirementsOf = (entry: MasterDataEntry | UserDataEntry): KeyRequirementOutcome => {
    // Becomes the answer keyRequirementsUnchecked, which says that nothing was examined and not
    // that something is broken.
    if (catalog === undefined) return { kind: 'catalogUnavailable' }
    return entry.kind === 'masterData'
      ? keyRequirementsOfMasterData({ entry, index, catalog, scope })
      : keyRequirementsOfUserData({ entry, index, catalog, scope })
  }
  return (ref) => {
    // Has to come before the lookup, which goes by resource id alone and could otherwise hit an
    // equal id in the wrong package.
    if (ref.sourcePackageId !== index.hostPackageId) return NOT_FOUND
    const entry =
      ref.resourceKind === 'masterData'
        ? index.masterByResourceId.get(ref.resourceId)
        : index.userIndex.get(ref.resourceId)
    if (entry === undefined) return NOT_FOUND
    const mountsHostDomainType = entry.effectiveMountPath !== undefined && mountsHost(entry.effectiveMountPath)
    // User data that inherits its mount goes on even if the host is not mounted, because a broken
    // link may be the reason and makes the better answer. If the link holds and merely leads to
    // another mount, the answer is found with mountsHostDomainType false.
    if (!mountsHostDomainType && !inheritsMountThroughLink(entry)) {
      const { service, modelName } = entry
      return { kind: 'hostNotMounted', service, modelName, mountsHostDomainType }
    }
    return classifyTargetLookup(entry, mountsHostDomainType, keyRequirementsOf(entry))
  }
}

const NOT_FOUND: TargetLookupAnswer = { kind: 'notFound' }

const inheritsMountThroughLink = (entry: MasterDataEntry | UserDataEntry): boolean =>
  entry.kind === 'userData' && entry.mountInheritedFromMasterLink

function classifyTargetLookup(
  entry: MasterDataEntry | UserDataEntry,
  mountsHostDomainType: boolean,
  outcome: KeyRequirementOutcome,
): TargetLookupAnswer {
  const { service, modelName } = entry
  const target = { service, modelName, mountsHostDomainType }
  const mountInheritedThroughLink = inheritsMountThroughLink(entry)
  switch (outcome.kind) {
    case 'catalogUnavailable':
      return { kind: 'keyRequirementsUnchecked', ...target }
    case 'modelNotInCatalog':
      return { kind: 'keyModelNotInCatalog', ...target, missingModel: outcome.missingModel }
    case 'parentChainBroken':
      // The outcome already has the kind and the break that the answer needs, and target adds only
      // the resource's location and the mount flag.
      return { ...outcome, ...target }
    case 'masterLinkBroken':
      return { ...outcome, ...target, mountInheritedThroughLink }
    case 'resolved': {
      // A resolved outcome can still carry a broken master link that the keys did not need. If the
      // mount is inherited but the host is mounted all the same, the answer stays found and the
      // break is dropped.
      const { ownKeyRequirements, parentChainKeyRequirements, unusedMasterLinkBreak: masterLinkBreak } = outcome
      // The broken link is why the type is not mounted.
      if (masterLinkBreak !== undefined && mountInheritedThroughLink && !mountsHostDomainType) {
        return { kind: 'masterLinkBroken', ...target, masterLinkBreak, mountInheritedThroughLink }
      }
      return { kind: 'found', info: { ...target, ownKeyRequirements, parentChainKeyRequirements } }
    }
    default:
      // A new kind of outcome without a case of its own is a type error here.
      return assertNever(outcome)
  }
}

type TargetLookupInputs = {
  readonly pkg: PackageStructure
  /** All packages below it. */
  readonly dependencyPackages: ReadonlyMap<PackageId, PackageStructure>
  readonly catalog: Catalog | undefined
  readonly typeIndex: ProjectTypeIndex<PackageStructure>
}

/** The lookups for the types of one package. */
export const createPerResolutionTargetLookupsResolver =
  ({ pkg, dependencyPackages, catalog, typeIndex }: TargetLookupInputs) =>
  (resolution: TypeResolution): TargetLookups => {
    const { canonicalType, declaration, resolved } = resolution
    // The names depend on the resolution and not on the target package, so one set serves every
    // lookup made below.
    const names = createHostNames({
      properties: resolved.effectiveProperties,
      declaringPackageOf: (propertyId) => resolved.properties.requireDeclaringType(propertyId).packageId,
      typeIndex,
    })
    const lookupIn = (target: PackageStructure, seenAs: PackageTypeKey | undefined) => {
      // A resolution without a canonical type leaves this undefined, and createTargetLookup then
      // treats no path as mounting the host.
      const mountsHost =
        canonicalType && createHostMountMatcher(typeIndex, target, { canonicalType, declaration: seenAs })
      const host: TargetHost = { kind: 'ordinary', mountsHost }
      return createTargetLookup({ catalog, index: buildPackageResourceIndex(target), host, names })
    }
    const lookupThrough = (declarations: ReadonlyMap<PackageId, PackageTypeKey>): TargetLookup => {
      // Each call of lookupThrough needs its own map, since a stored lookup has the declaration
      // built into its matcher. With a shared map, whichever of authored and inherited asked first
      // would decide for the other.
      const lookups = new Map<PackageId, TargetLookup>()
      return (ref) => {
        const { sourcePackageId } = ref
        const target = sourcePackageId === pkg.id ? pkg : dependencyPackages.get(sourcePackageId)
        // A package that is neither this one nor below it cannot be reached, even if the project
        // has it.
        if (target === undefined) return NOT_FOUND
        // In its own package the type is seen as its own declaration, elsewhere as the one that
        // the map gives for that package. The empty map of authored gives none, so for
        // dependencies the matcher has only the canonical type to go by.
        const seenAs = target === pkg ? declaration : declarations.get(sourcePackageId)
        return cachedCompute(lookups, sourcePackageId, () => lookupIn(target, seenAs))(ref)
      }
    }
    const sourceChain = collectSourceChainLocalMounts(resolution)
    const authored = lookupThrough(new Map())
    // With an empty source chain both lookups would get the same declarations, so one object
    // serves as both and its stored lookups are used twice.
    return { authored, inherited: sourceChain.size === 0 ? authored : lookupThrough(sourceChain) }
  }
