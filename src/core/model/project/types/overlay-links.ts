import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'

/** The local declaration at the end of a chain of overlays, or the declaration at which the chain breaks. */
export type RootResolution =
  | { readonly kind: 'resolved'; readonly root: PackageTypeKey }
  | { readonly kind: 'unresolved'; readonly source: PackageTypeKey }

export type UnlinkedCause =
  /** The package cannot read the source, or nothing declares it. */
  'directSourceMissing' | 'directSourceUnresolved' | 'diamondOverrideUnresolved'

/** What an overlay builds on. */
type OverlayLink =
  | { readonly kind: 'linked'; readonly source: PackageTypeKey }
  | { readonly kind: 'unlinked'; readonly cause: UnlinkedCause; readonly declaration: PackageTypeKey }

/** An overlay of a dependency that stands between an overlay and the source that this one names. */
type DiamondOverride = { readonly overridingPackageId: PackageId; readonly overridingTypeId: DomainTypeId }

/** Both by the id of the package's own overlay. */
export type DiamondOverrides = {
  readonly overrides: ReadonlyMap<DomainTypeId, DiamondOverride>
  /** Packages whose overlays compete, so that none of them is taken. */
  readonly ambiguities: ReadonlyMap<DomainTypeId, readonly PackageId[]>
}

type TracedDeclaration = { readonly resolution: RootResolution; readonly link?: OverlayLink }

const keyOf = PackageTypeKey.toKeyString

/** What each overlay of a project builds on, and whether that leads to a local type. */
export class OverlayLinks {
  readonly #structure: ProjectStructure
  readonly #traced = new Map<string, TracedDeclaration>()
  readonly #overlaysOn = new Map<string, PackageTypeKey[]>()
  readonly #overrides = new Map<PackageId, Map<DomainTypeId, DiamondOverride>>()
  readonly #ambiguities = new Map<PackageId, Map<DomainTypeId, readonly PackageId[]>>()

  /** Dependencies come first, so that an overlay finds those that may stand between it and its source. */
  constructor(structure: ProjectStructure) {
    this.#structure = structure
    for (const packageId of structure.dependencies.dependenciesFirst) {
      for (const { id } of structure.require(packageId).domainTypes.getOverlayTypes()) {
        this.#trace({ packageId, domainTypeId: id })
      }
    }
  }

  resolve(declaration: PackageTypeKey): RootResolution {
    return this.#resolutionOf(declaration) ?? { kind: 'unresolved', source: declaration }
  }

  /** None for a local type. */
  linkOf(declaration: PackageTypeKey): OverlayLink | undefined {
    return this.#traced.get(keyOf(declaration))?.link
  }

  diamondOverridesOf(packageId: PackageId): DiamondOverrides {
    return {
      overrides: this.#overrides.get(packageId) ?? new Map(),
      ambiguities: this.#ambiguities.get(packageId) ?? new Map(),
    }
  }

  /** Follows the named sources with a stack of its own, since a chain of overlays can have any length. */
  #trace(start: PackageTypeKey): void {
    const stack = [start]
    const waiting = new Set<string>()
    for (let at = stack.at(-1); at !== undefined; at = stack.at(-1)) {
      const untraced = this.#traced.has(keyOf(at)) ? undefined : this.#traceOne(at, waiting)
      if (untraced === undefined) {
        stack.pop()
      } else {
        waiting.add(keyOf(at))
        stack.push(untraced)
      }
    }
  }

  /** Local types are their own roots; an overlay has none before it is traced. */
  #resolutionOf({ packageId, domainTypeId }: PackageTypeKey): RootResolution | undefined {
    const declaration = { packageId, domainTypeId }
    const isLocal = this.#structure.declarationAt(declaration)?.kind === 'local'
    return isLocal ? { kind: 'resolved', root: declaration } : this.#traced.get(keyOf(declaration))?.resolution
  }

  /** Gives the named source when that has to be traced before. */
  #traceOne(at: PackageTypeKey, waiting: ReadonlySet<string>): PackageTypeKey | undefined {
    const type = this.#structure.declarationAt(at)
    if (type?.kind !== 'overlay') return undefined
    const { source } = type
    const brokenAtSource = { kind: 'unresolved', source } as const
    if (!this.#canRead(at.packageId, source)) return this.#unlink(at, 'directSourceMissing', source, brokenAtSource)
    // Packages that depend on each other can make a ring of sources. It breaks where it closes.
    const isRing = waiting.has(keyOf(source))
    const direct = this.#resolutionOf(source) ?? (isRing ? brokenAtSource : undefined)
    if (direct === undefined) return source
    if (direct.kind === 'unresolved') return this.#unlink(at, 'directSourceUnresolved', source, direct)
    const selected = this.#selectSource(at, source)
    const resolution = this.resolve(selected)
    if (resolution.kind === 'unresolved') return this.#unlink(at, 'diamondOverrideUnresolved', selected, resolution)
    return this.#record(at, selected, { resolution, link: { kind: 'linked', source: selected } })
  }

  #canRead(packageId: PackageId, source: PackageTypeKey): boolean {
    const { dependencies } = this.#structure
    return (
      dependencies.closureIncludes(packageId, source.packageId) && this.#structure.declarationAt(source) !== undefined
    )
  }

  #unlink(
    at: PackageTypeKey,
    cause: UnlinkedCause,
    declaration: PackageTypeKey,
    resolution: RootResolution,
  ): undefined {
    return this.#record(at, declaration, { resolution, link: { kind: 'unlinked', cause, declaration } })
  }

  #record(overlay: PackageTypeKey, source: PackageTypeKey, traced: TracedDeclaration): undefined {
    this.#traced.set(keyOf(overlay), traced)
    entryOf(this.#overlaysOn, keyOf(source), () => []).push(overlay)
  }

  /**
   * The nearest overlay of the source among the packages on which the overlay's package strictly depends. Packages of
   * one circle are left out: their overlays would wait for each other.
   */
  #selectSource({ packageId, domainTypeId }: PackageTypeKey, source: PackageTypeKey): PackageTypeKey {
    const { dependencies } = this.#structure
    const candidates = new Map<PackageId, PackageTypeKey>()
    const reached = [source]
    for (const declaration of reached) {
      for (const overlay of this.#overlaysOn.get(keyOf(declaration)) ?? []) {
        reached.push(overlay)
        const isBelow = dependencies.strictlyDependsOn(packageId, overlay.packageId)
        if (isBelow) entryOf(candidates, overlay.packageId, () => overlay)
      }
    }
    const nearest = dependencies.maximalFrontier(candidates.keys())
    const override = nearest.length === 1 && nearest[0] !== undefined ? candidates.get(nearest[0]) : undefined
    if (override !== undefined) {
      const { packageId: overridingPackageId, domainTypeId: overridingTypeId } = override
      entryOf(this.#overrides, packageId, () => new Map()).set(domainTypeId, {
        overridingPackageId,
        overridingTypeId,
      })
    } else if (nearest.length > 1) {
      entryOf(this.#ambiguities, packageId, () => new Map()).set(domainTypeId, nearest)
    }
    return override ?? source
  }
}
