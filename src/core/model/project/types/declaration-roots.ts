import type { DomainType, OverlayDomainType } from '#core/model/domain-types/domain-type.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { OverlayLinks } from './overlay-links.ts'

/** Two overlays of one package extend the same type, so that its rows could follow either. */
export type DuplicateCanonicalOverlay = {
  readonly kind: 'duplicateCanonicalOverlay'
  readonly packageId: PackageId
  readonly canonicalType: PackageTypeKey
  readonly firstOverlayId: DomainTypeId
  readonly firstOverlayName: DomainTypeName
  readonly duplicateOverlayId: DomainTypeId
  readonly duplicateOverlayName: DomainTypeName
}

const rootsOfStructure = new WeakMap<ProjectStructure, DeclarationRoots>()

export const declarationRootsOf = (structure: ProjectStructure): DeclarationRoots =>
  cachedCompute(rootsOfStructure, structure, () => new DeclarationRoots(structure))

const keyOf = PackageTypeKey.toKeyString

/** To which types the declarations of a project belong. */
export class DeclarationRoots {
  readonly links: OverlayLinks
  readonly #structure: ProjectStructure
  readonly #byRoot = new Map<PackageId, ReadonlyMap<string, readonly DomainType[]>>()
  readonly #byRootId = new Map<PackageId, ReadonlyMap<DomainTypeId, readonly DomainType[]>>()
  readonly #duplicates = new Map<PackageId, ReadonlyMap<DomainTypeId, DuplicateCanonicalOverlay>>()

  constructor(structure: ProjectStructure) {
    this.#structure = structure
    this.links = new OverlayLinks(structure)
  }

  rootOf(declaration: PackageTypeKey): PackageTypeKey | undefined {
    const resolution = this.links.resolve(declaration)
    return resolution.kind === 'resolved' ? resolution.root : undefined
  }

  /** The declarations that this one builds on, the nearest first. */
  selectedAncestors(declaration: PackageTypeKey): readonly PackageTypeKey[] {
    const ancestors: PackageTypeKey[] = []
    let link = this.links.linkOf(declaration)
    while (link?.kind === 'linked') {
      ancestors.push(link.source)
      link = this.links.linkOf(link.source)
    }
    return ancestors
  }

  /**
   * The type whose rows a declaration reads. Behind a broken source it is the last one that the stored sources name,
   * so that the rows of such a declaration are still known to be its own.
   */
  rowTypeOf(declaration: PackageTypeKey): PackageTypeKey {
    const passed = new Set<string>()
    let at = declaration
    let type = this.#structure.declarationAt(at)
    while (type?.kind === 'overlay' && !passed.has(keyOf(at))) {
      passed.add(keyOf(at))
      at = type.source
      type = this.#structure.declarationAt(at)
    }
    return at
  }

  /** The package's declarations of the type at `root`. */
  declarationsOfRoot(packageId: PackageId, root: PackageTypeKey): readonly DomainType[] {
    const byRoot = cachedCompute(this.#byRoot, packageId, () => this.#groupByRoot(packageId, keyOf))
    return byRoot.get(keyOf(root)) ?? []
  }

  /** The package's declarations by the id that their type has where it is introduced. */
  declarationsByResolvedRoot(packageId: PackageId): ReadonlyMap<DomainTypeId, readonly DomainType[]> {
    return cachedCompute(this.#byRootId, packageId, () =>
      this.#groupByRoot(packageId, ({ domainTypeId }) => domainTypeId),
    )
  }

  /** By the id of the overlay whose type an overlay before it extends already. */
  duplicateCanonicalOverlaysOf(packageId: PackageId): ReadonlyMap<DomainTypeId, DuplicateCanonicalOverlay> {
    return cachedCompute(this.#duplicates, packageId, () => {
      const firstByRoot = new Map<string, OverlayDomainType>()
      const duplicates = new Map<DomainTypeId, DuplicateCanonicalOverlay>()
      for (const overlay of this.#structure.require(packageId).domainTypes.getOverlayTypes()) {
        const canonicalType = this.rootOf({ packageId, domainTypeId: overlay.id })
        if (canonicalType === undefined) continue
        const first = entryOf(firstByRoot, keyOf(canonicalType), () => overlay)
        if (first === overlay) continue
        duplicates.set(overlay.id, {
          kind: 'duplicateCanonicalOverlay',
          packageId,
          canonicalType,
          firstOverlayId: first.id,
          firstOverlayName: first.name,
          duplicateOverlayId: overlay.id,
          duplicateOverlayName: overlay.name,
        })
      }
      return duplicates
    })
  }

  #groupByRoot<K>(packageId: PackageId, groupOf: (root: PackageTypeKey) => K): ReadonlyMap<K, readonly DomainType[]> {
    const groups = new Map<K, DomainType[]>()
    for (const type of this.#structure.require(packageId).domainTypes) {
      const root = this.rootOf({ packageId, domainTypeId: type.id })
      if (root !== undefined) entryOf(groups, groupOf(root), () => []).push(type)
    }
    return groups
  }
}
