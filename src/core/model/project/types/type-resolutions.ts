import type { DomainType, LocalDomainType, OverlayDomainType } from '#core/model/domain-types/domain-type.ts'
import type { DomainTypeCollection } from '#core/model/domain-types/domain-type-collection.ts'
import type { InactiveAlias } from '#core/model/domain-types/properties/overlay-aliases.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import {
  cachedCompute,
  cachedComputeTwoLevel,
  entryOf,
  recentVariant,
} from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { type DeclarationRoots, type DuplicateCanonicalOverlay, declarationRootsOf } from './declaration-roots.ts'
import type { UnlinkedCause } from './overlay-links.ts'
import type { PropertyIdConflict } from './overlay-properties.ts'
import { type ResolvedType, resolveLocalType, resolveOverlayType } from './resolved-type.ts'

export type TypeResolutionDiagnostic =
  | {
      readonly code: 'unresolved'
      readonly sourcePackageId: PackageId
      readonly sourceTypeId: DomainTypeId
      readonly cause: UnlinkedCause
    }
  | { readonly code: 'duplicateCanonicalOverlay'; readonly conflict: DuplicateCanonicalOverlay }
  /** Also those of the sources, which have another `hostDeclaration`. */
  | PropertyIdConflict

type LocalTypeResolution = {
  readonly kind: 'local'
  readonly declaration: PackageTypeKey
  readonly domainType: LocalDomainType
  readonly resolved: ResolvedType
  readonly canonicalType: PackageTypeKey
  readonly diagnostics: readonly TypeResolutionDiagnostic[]
}

export type OverlayTypeResolution = {
  readonly kind: 'overlay'
  readonly declaration: PackageTypeKey
  readonly domainType: OverlayDomainType
  readonly resolved: ResolvedType
  /** Absent behind a broken source, like `source`. */
  readonly canonicalType?: PackageTypeKey
  /** What the overlay builds on, which may be nearer than the source that it names. */
  readonly source?: TypeResolution
  readonly diagnostics: readonly TypeResolutionDiagnostic[]
  /** Packages whose overlays of the source compete, so that the overlay builds on none of them. */
  readonly ambiguousOverrides: readonly PackageId[]
  readonly inactiveAliases: readonly InactiveAlias[]
}

/** One declaration with all that it takes over from others. */
export type TypeResolution = LocalTypeResolution | OverlayTypeResolution

/** Whether the sources lead to a local type. */
export const isTypeResolutionOperable = ({ canonicalType }: TypeResolution): boolean => canonicalType !== undefined

/** What the declaration builds on, the nearest first. */
export function typeResolutionLineage(resolution: TypeResolution): readonly TypeResolution[] {
  const lineage: TypeResolution[] = []
  let at = resolution
  while (at.kind === 'overlay' && at.source !== undefined) {
    at = at.source
    lineage.push(at)
  }
  return lineage
}

type OverlayInputs = {
  readonly packageId: PackageId
  readonly source?: TypeResolution
  readonly unlinked?: { readonly cause: UnlinkedCause; readonly declaration: PackageTypeKey }
  readonly ambiguousOverrides: readonly PackageId[]
  readonly duplicate?: DuplicateCanonicalOverlay
}

/** Drafts, previews and undo alternate between few states. */
const MAX_OVERLAY_RESOLUTION_VARIANTS = 8
const MAX_PACKAGE_RESOLUTION_VARIANTS = 8

type OverlayVariant = { readonly key: string; readonly resolution: OverlayTypeResolution }
/** The resolutions of the types of a package, the same object as long as none of them changes. */
export type PackageResolutions = ReadonlyMap<DomainTypeId, TypeResolution>

const localResolutions = new WeakMap<LocalDomainType, Map<PackageId, LocalTypeResolution>>()
const overlayVariants = new WeakMap<OverlayDomainType, OverlayVariant[]>()
/** Of packages without overlays, where no other package decides anything. */
const localPackages = new WeakMap<DomainTypeCollection, Map<PackageId, PackageResolutions>>()
const packageVariants = new WeakMap<DomainTypeCollection, PackageResolutions[]>()
const resolutionsOfStructure = new WeakMap<ProjectStructure, TypeResolutions>()

export const typeResolutionsOf = (structure: ProjectStructure): TypeResolutions =>
  cachedCompute(resolutionsOfStructure, structure, () => new TypeResolutions(structure))

/** The resolutions of a project's types. Those that an edit does not touch are the same objects after it. */
export class TypeResolutions {
  readonly #structure: ProjectStructure
  readonly #roots: DeclarationRoots
  readonly #byDeclaration = new Map<string, TypeResolution>()
  readonly #byPackage = new Map<PackageId, PackageResolutions>()

  constructor(structure: ProjectStructure) {
    this.#structure = structure
    this.#roots = declarationRootsOf(structure)
  }

  /** Nothing for what no package declares. */
  at(declaration: PackageTypeKey): TypeResolution | undefined {
    const type = this.#structure.declarationAt(declaration)
    if (type?.kind !== 'overlay') return type && localResolutionOf(type, declaration.packageId)
    const known = this.#byDeclaration.get(PackageTypeKey.toKeyString(declaration))
    if (known !== undefined) return known
    const lineage = [declaration, ...this.#roots.selectedAncestors(declaration)]
    return lineage.reduceRight<TypeResolution | undefined>(
      (source, next) =>
        cachedCompute(this.#byDeclaration, PackageTypeKey.toKeyString(next), () => this.#resolve(next, source)),
      undefined,
    )
  }

  /** Local types, then overlays. */
  ofPackage(packageId: PackageId): PackageResolutions {
    const { domainTypes } = this.#structure.require(packageId)
    return domainTypes.getOverlayTypes().length === 0
      ? cachedComputeTwoLevel(localPackages, domainTypes, packageId, () => this.#resolveAll(packageId))
      : cachedCompute(this.#byPackage, packageId, () => this.#resolveAll(packageId))
  }

  #resolveAll(packageId: PackageId): PackageResolutions {
    const { domainTypes } = this.#structure.require(packageId)
    const declared: readonly DomainType[] = [...domainTypes.getLocalTypes(), ...domainTypes.getOverlayTypes()]
    const resolutions = new Map(
      declared.flatMap(({ id }) => {
        const resolution = this.at({ packageId, domainTypeId: id })
        return resolution === undefined ? [] : [[id, resolution] as const]
      }),
    )
    return recentVariant({
      variants: entryOf(packageVariants, domainTypes, () => []),
      limit: MAX_PACKAGE_RESOLUTION_VARIANTS,
      matches: (known) => [...resolutions].every(([id, resolution]) => known.get(id) === resolution),
      compute: () => resolutions,
    })
  }

  #resolve(declaration: PackageTypeKey, source: TypeResolution | undefined): TypeResolution {
    const { packageId, domainTypeId } = declaration
    const type =
      this.#structure.declarationAt(declaration) ??
      invariantViolation('Invariant violation: selected declaration must exist')
    if (type.kind === 'local') return localResolutionOf(type, packageId)
    const link = this.#roots.links.linkOf(declaration)
    return overlayResolution(type, {
      packageId,
      source,
      unlinked: link?.kind === 'unlinked' ? link : undefined,
      ambiguousOverrides: this.#roots.links.diamondOverridesOf(packageId).ambiguities.get(domainTypeId) ?? [],
      duplicate: this.#roots.duplicateCanonicalOverlaysOf(packageId).get(domainTypeId),
    })
  }
}

const localResolutionOf = (domainType: LocalDomainType, packageId: PackageId): LocalTypeResolution =>
  cachedComputeTwoLevel(localResolutions, domainType, packageId, () => {
    const declaration = { packageId, domainTypeId: domainType.id }
    return {
      kind: 'local',
      declaration,
      domainType,
      resolved: resolveLocalType(domainType, packageId),
      canonicalType: declaration,
      diagnostics: [],
    }
  })

function overlayResolution(overlay: OverlayDomainType, inputs: OverlayInputs): OverlayTypeResolution {
  const { source, ...others } = inputs
  const key = JSON.stringify(others)
  const { resolution } = recentVariant({
    variants: entryOf(overlayVariants, overlay, () => []),
    limit: MAX_OVERLAY_RESOLUTION_VARIANTS,
    matches: (variant) => variant.key === key && variant.resolution.source === source,
    compute: () => ({ key, resolution: composeOverlayResolution(overlay, inputs) }),
  })
  return resolution
}

function composeOverlayResolution(
  overlay: OverlayDomainType,
  { packageId, source, unlinked, ambiguousOverrides, duplicate }: OverlayInputs,
): OverlayTypeResolution {
  const { resolved, conflicts, inactiveAliases } = resolveOverlayType(overlay, packageId, source?.resolved)
  const diagnostics: TypeResolutionDiagnostic[] = []
  if (unlinked !== undefined) {
    const { cause, declaration } = unlinked
    const { packageId: sourcePackageId, domainTypeId: sourceTypeId } = declaration
    diagnostics.push({ code: 'unresolved', sourcePackageId, sourceTypeId, cause })
  }
  if (duplicate !== undefined) diagnostics.push({ code: 'duplicateCanonicalOverlay', conflict: duplicate })
  diagnostics.push(...conflicts)
  diagnostics.push(...(source?.diagnostics ?? []).filter(({ code }) => code === 'propertyIdConflict'))
  return {
    kind: 'overlay',
    declaration: { packageId, domainTypeId: overlay.id },
    domainType: overlay,
    resolved,
    canonicalType: source?.canonicalType,
    source,
    diagnostics,
    ambiguousOverrides,
    inactiveAliases,
  }
}
