import type { DomainType, LocalDomainType } from '#core/model/domain-types/domain-type.ts'
import type { Package, PackageStructure } from '#core/model/packages/package.ts'
import { unknownPackage } from '#core/model/project/dependency-facts.ts'
import { PackageDependencyGraph } from '#core/model/project/dependency-graph.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { Collection } from '#core/values/collections/collection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import type { DependencyMountPath } from '#core/values/paths/mount-path.ts'
import { type CanonicalDeclaration, canonicalDeclarationsOf } from './canonical-declarations.ts'
import { type CanonicalIdentity, canonicalIdentityOf } from './canonical-identity.ts'
import {
  type ClosureLookup,
  type ClosureLookups,
  type ClosureMatch,
  closureLookupsOf,
  type InstanceTypeDefinition,
  type PackageDeclaration,
  type ReferencedTypeDefiner,
} from './closure-lookups.ts'
import { type DeclarationRoots, type DuplicateCanonicalOverlay, declarationRootsOf } from './declaration-roots.ts'
import type { DiamondOverrides, RootResolution } from './overlay-links.ts'
import { type TypeResolution, type TypeResolutions, typeResolutionsOf } from './type-resolutions.ts'

/** What a package calls a type id. */
type ClosureTypeNaming<P = Package> =
  | { readonly kind: 'hosted'; readonly declaration: DomainType }
  | { readonly kind: 'closureDefinition'; readonly definition: PackageDeclaration<P, LocalDomainType> }
  | { readonly kind: 'ambiguous'; readonly definitions: readonly PackageDeclaration<P, LocalDomainType>[] }

/** A package or its structure. */
type IndexedPackage = Pick<PackageStructure, 'id' | 'name' | 'dependencies' | 'domainTypes'>

/**
 * The domain types of a project across its packages. The answers belong to the project's structure and outlive edits
 * of rows; this only tells them in the packages of one project.
 */
export class ProjectTypeIndex<P extends IndexedPackage = Package> {
  readonly packages: Collection<PackageId, P>
  readonly dependencyGraph: PackageDependencyGraph<P>
  readonly #structure: ProjectStructure
  readonly #roots: DeclarationRoots
  readonly #resolutions: TypeResolutions
  readonly #lookups: ClosureLookups

  constructor(
    packages: Collection<PackageId, P>,
    dependencyGraph: PackageDependencyGraph<P>,
    structure: ProjectStructure,
  ) {
    this.packages = packages
    this.dependencyGraph = dependencyGraph
    this.#structure = structure
    this.#roots = declarationRootsOf(structure)
    this.#resolutions = typeResolutionsOf(structure)
    this.#lookups = closureLookupsOf(structure)
  }

  /** Where the chain of sources that begins at a declaration ends. */
  resolve(declaration: PackageTypeKey): RootResolution {
    return this.#roots.links.resolve(declaration)
  }

  resolveInPackage(pkg: P, typeId: DomainTypeId): RootResolution {
    return this.resolve({ packageId: this.#idOf(pkg), domainTypeId: typeId })
  }

  /** Nothing when the package declares no such type. */
  resolvedTypeInPackage(pkg: P, typeId: DomainTypeId): TypeResolution | undefined {
    return this.#resolutions.at({ packageId: this.#idOf(pkg), domainTypeId: typeId })
  }

  resolvedTypesInPackage(pkg: P): ReadonlyMap<DomainTypeId, TypeResolution> {
    return this.#resolutions.ofPackage(this.#idOf(pkg))
  }

  diamondOverridesOf(pkg: P): DiamondOverrides {
    return this.#roots.links.diamondOverridesOf(this.#idOf(pkg))
  }

  duplicateCanonicalOverlaysOf(pkg: P): readonly DuplicateCanonicalOverlay[] {
    return [...this.#roots.duplicateCanonicalOverlaysOf(this.#idOf(pkg)).values()]
  }

  /** The type whose rows a declaration reads, also behind a broken source. */
  rowTypeOf(declaration: PackageTypeKey): PackageTypeKey {
    return this.#roots.rowTypeOf(declaration)
  }

  /** The package's own declarations of a type. */
  declarationsOfRoot(pkg: P, root: PackageTypeKey): readonly DomainType[] {
    return this.#roots.declarationsOfRoot(this.#idOf(pkg), root)
  }

  /** The package's own declarations by the id that their type has where it is introduced. */
  declarationsByResolvedRoot(pkg: P): ReadonlyMap<DomainTypeId, readonly DomainType[]> {
    return this.#roots.declarationsByResolvedRoot(this.#idOf(pkg))
  }

  definitionAppliesTo(pkg: P, typeId: DomainTypeId, type: PackageTypeKey): boolean {
    const resolution = this.resolveInPackage(pkg, typeId)
    return resolution.kind === 'resolved' && PackageTypeKey.equals(resolution.root, type)
  }

  /** The declaration under which a package reads rows of a type; `definition` is the one that the rows name. */
  selectInstanceTypeDefinition(
    rowPackage: P,
    type: PackageTypeKey,
    definition?: PackageTypeKey,
  ): InstanceTypeDefinition<P> {
    const selection = this.#lookups.instanceTypeDefinition(this.#idOf(rowPackage), type, definition)
    if (selection.kind !== 'selected') return selection
    return {
      ...selection,
      ownerPackage: this.#packageOf(selection.ownerPackage),
      definitionPackage: this.#packageOf(selection.definitionPackage),
    }
  }

  /** What a type id means to a package: "canonical" by the id of the type, "declaration" by that of a declaration. */
  resolveTypeIdInClosureOf(
    pkg: P,
    typeId: DomainTypeId,
    { lookup }: { readonly lookup: ClosureLookup },
  ): ClosureMatch<P> {
    return this.#ownMatch(this.#lookups.find(this.#idOf(pkg), typeId, lookup))
  }

  resolveCanonicalTypeInClosureOf(pkg: P, typeId: DomainTypeId): ClosureMatch<P> {
    return this.resolveTypeIdInClosureOf(pkg, typeId, { lookup: 'canonical' })
  }

  /** The type that the canonical lookup of an id finds. */
  canonicalType(pkg: P, typeId: DomainTypeId): PackageTypeKey | undefined {
    const found = this.#lookups.find(this.#idOf(pkg), typeId, 'canonical')
    if (found.kind !== 'resolved') return undefined
    return this.#roots.rootOf({ packageId: found.match.pkg.id, domainTypeId: found.match.domainType.id })
  }

  /** The package that introduces a type, when this one reaches it. */
  resolveCanonicalType(pkg: P, type: PackageTypeKey): PackageDeclaration<P, LocalDomainType> | undefined {
    const owner = this.#lookups.canonicalOwnerOf(this.#idOf(pkg), type)
    return owner && this.#own(owner)
  }

  /** The declarations of a type in these packages on which no other of them builds. */
  furthestDeclarationsOfRoot(packages: Iterable<P>, root: PackageTypeKey): readonly PackageDeclaration<P>[] {
    const packageIds = Array.from(packages, (pkg) => this.#idOf(pkg))
    return this.#lookups.furthestDeclarationsOfRoot(packageIds, root).map((declaration) => this.#own(declaration))
  }

  /** Local types of that id that a package can read, or all of the project, in project order. */
  localDefinitionsOf(typeId: DomainTypeId, pkg?: P): readonly PackageDeclaration<P, LocalDomainType>[] {
    const packageId = pkg && this.#idOf(pkg)
    return this.#lookups.localDefinitionsOf(typeId, packageId).map((declaration) => this.#own(declaration))
  }

  /** The declaration that a mount reads through a direct dependency. */
  resolveDependencyMount(pkg: P, { firstHopPackageId, typeId }: DependencyMountPath): ClosureMatch<P> {
    const firstHop = this.dependencyGraph.getDependencyPackages(pkg).get(firstHopPackageId)
    if (firstHop === undefined) return { kind: 'notFound' }
    return this.resolveTypeIdInClosureOf(firstHop, typeId, { lookup: 'declaration' })
  }

  resolveReferencedTypeDefinerForPackage(pkg: P, typeId: DomainTypeId): ReferencedTypeDefiner {
    return this.#lookups.referencedTypeDefiner(this.#idOf(pkg), typeId)
  }

  /** All declarations of a type, in project order. */
  declarationsOfCanonicalType(type: PackageTypeKey): readonly CanonicalDeclaration<P>[] {
    return canonicalDeclarationsOf(this.#structure, type).map((declaration) => this.#own(declaration))
  }

  /** How the rows of a type get their ids. */
  typeIdentity(type: PackageTypeKey): CanonicalIdentity<P> {
    const { deployKey, singleEntry, modeConflict } = canonicalIdentityOf(this.#structure, type)
    return {
      deployKey: deployKey.kind === 'elected' ? { ...deployKey, claim: this.#own(deployKey.claim) } : deployKey,
      singleEntry:
        singleEntry.kind === 'none'
          ? singleEntry
          : { ...singleEntry, declarations: singleEntry.declarations.map((declaration) => this.#own(declaration)) },
      modeConflict,
    }
  }

  /** Nothing when the package cannot name the type. */
  resolveClosureTypeNaming(pkg: P, typeId: DomainTypeId): ClosureTypeNaming<P> | undefined {
    const [filed, ...others] = this.declarationsByResolvedRoot(pkg).get(typeId) ?? []
    const declaration = pkg.domainTypes.get(typeId) ?? (others.length === 0 ? filed : undefined)
    if (declaration !== undefined) return { kind: 'hosted', declaration }
    const definitions = this.localDefinitionsOf(typeId, pkg)
    const [definition] = definitions
    if (definition === undefined) return undefined
    return definitions.length === 1 ? { kind: 'closureDefinition', definition } : { kind: 'ambiguous', definitions }
  }

  #idOf(pkg: P): PackageId {
    this.dependencyGraph.requireRegistered(pkg)
    return pkg.id
  }

  #packageOf({ id }: PackageStructure): P {
    return this.packages.get(id) ?? unknownPackage(id)
  }

  #own<D extends { readonly pkg: PackageStructure }>(declaration: D): Omit<D, 'pkg'> & { readonly pkg: P } {
    return { ...declaration, pkg: this.#packageOf(declaration.pkg) }
  }

  #ownMatch(found: ClosureMatch<PackageStructure>): ClosureMatch<P> {
    if (found.kind === 'resolved') return { kind: 'resolved', match: this.#own(found.match) }
    if (found.kind !== 'ambiguous') return found
    return { kind: 'ambiguous', declarations: found.declarations.map((declaration) => this.#own(declaration)) }
  }
}

const indexOfStructure = new WeakMap<ProjectStructure, ProjectTypeIndex<PackageStructure>>()

/** For what is remembered for a project's structure and so must hold no rows. */
export const structureTypeIndexOf = (structure: ProjectStructure): ProjectTypeIndex<PackageStructure> =>
  cachedCompute(
    indexOfStructure,
    structure,
    () => new ProjectTypeIndex(structure, new PackageDependencyGraph(structure, structure.dependencies), structure),
  )

/** Without a project only the package's own declarations are known. */
export function lookupClosureTypeNaming(
  pkg: Package,
  typeId: DomainTypeId,
  project: { readonly typeIndex: ProjectTypeIndex } | undefined,
): ClosureTypeNaming | undefined {
  if (project !== undefined) return project.typeIndex.resolveClosureTypeNaming(pkg, typeId)
  const declaration = pkg.domainTypes.get(typeId)
  return declaration && { kind: 'hosted', declaration }
}

export type RefTargetOwner =
  | { readonly kind: 'resolved'; readonly ownerPackageId: PackageId }
  | { readonly kind: 'ambiguous'; readonly ownerPackageIds: readonly PackageId[] }
  | { readonly kind: 'notFound' }

/** Tells which package defines the type that a reference of another package names. */
export const buildRefTargetOwnerResolver =
  <P extends IndexedPackage>(index: ProjectTypeIndex<P>) =>
  (declaringPackageId: PackageId, typeId: DomainTypeId): RefTargetOwner => {
    const declaring =
      index.packages.get(declaringPackageId) ??
      invariantViolation(`reference declaring package "${declaringPackageId}" is not registered`)
    if (declaring.domainTypes.getLocalById(typeId) !== undefined) {
      return { kind: 'resolved', ownerPackageId: declaringPackageId }
    }
    const ownerPackageIds = index.localDefinitionsOf(typeId, declaring).map(({ pkg }) => pkg.id)
    const [ownerPackageId, ...others] = ownerPackageIds
    if (ownerPackageId === undefined) return { kind: 'notFound' }
    return others.length === 0 ? { kind: 'resolved', ownerPackageId } : { kind: 'ambiguous', ownerPackageIds }
  }
