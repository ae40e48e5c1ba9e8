/*
 * Works out which declaration a type id or type coordinate stands for when seen from one package,
 * by searching that package's dependency closure. `DeclarationRoots` tells which local type each
 * declaration leads back to, and the code here adds what the asking package can reach and which
 * declaration wins there. Id lookups first gather candidates, then compare their distinct roots,
 * and only with a single root go on to choose a declaration. Results are kept per project
 * structure, so a structure must not change once it has been queried.
 */
import type { DomainType, LocalDomainType } from '#core/model/domain-types/domain-type.ts'
import type { Package, PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { type DeclarationRoots, declarationRootsOf } from './declaration-roots.ts'

/** A declaration with the package that holds it. */
export type PackageDeclaration<P = Package, T extends DomainType = DomainType> = {
  readonly pkg: P
  readonly domainType: T
}

/** What a type id means to a package. */
export type ClosureMatch<P = Package> =
  | { readonly kind: 'resolved'; readonly match: PackageDeclaration<P> }
  | { readonly kind: 'ambiguous'; readonly declarations: readonly PackageDeclaration<P>[] }
  /** The id is declared, but only behind a broken source. */
  | { readonly kind: 'unresolvedImport' }
  | { readonly kind: 'notFound' }

/** By the id that a type has where it is introduced, or by the id of one of its declarations. */
export type ClosureLookup = 'canonical' | 'declaration'

/** The declaration under which a package reads the rows of a type. */
export type InstanceTypeDefinition<P = Package> =
  | {
      readonly kind: 'selected'
      readonly ownerPackage: P
      readonly canonicalDomainType: LocalDomainType
      readonly definitionPackage: P
      /**
       * Equals the canonical type when no overlay is chosen, in which case both packages are the
       * same too.
       */
      readonly definitionDomainType: DomainType
    }
  | { readonly kind: 'canonicalOwnerMissing' }
  | { readonly kind: 'definitionMissing' | 'definitionMismatch'; readonly definition: PackageTypeKey }
  | { readonly kind: 'definitionAmbiguous'; readonly candidateDefinitions: readonly PackageTypeKey[] }

/** The type that a reference means, wherever the referring package finds it. */
export type ReferencedTypeDefiner =
  | { readonly kind: 'resolved'; readonly type: PackageTypeKey }
  | {
      readonly kind: 'unresolved'
      /**
       * Owners of the candidate types when the referring package finds any; otherwise every
       * package of the project that has a local type of that id.
       */
      readonly definerPackageIds: readonly PackageId[]
      /** The one package that defines the type, when the referring package does not depend on it. */
      readonly outsideDefiner?: PackageId
    }

type Declaration = PackageDeclaration<PackageStructure>

/**
 * Each value holds its own key, but a WeakMap entry does not keep its key alive, so a structure
 * and its lookups can be collected together.
 */
const lookupsOfStructure = new WeakMap<ProjectStructure, ClosureLookups>()

export const closureLookupsOf = (structure: ProjectStructure): ClosureLookups =>
  cachedCompute(lookupsOfStructure, structure, () => new ClosureLookups(structure))

const keyOf = PackageTypeKey.toKeyString
const NOT_FOUND = { kind: 'notFound' } as const
const UNRESOLVED_IMPORT = { kind: 'unresolvedImport' } as const

/** What type ids mean, seen from one package: itself and all that it reaches, the most derived first. */
export class ClosureLookups {
  readonly #structure: ProjectStructure
  readonly #roots: DeclarationRoots
  readonly #matches = new Map<string, ClosureMatch<PackageStructure>>()
  readonly #definitions = new Map<string, InstanceTypeDefinition<PackageStructure>>()

  constructor(structure: ProjectStructure) {
    this.#structure = structure
    this.#roots = declarationRootsOf(structure)
  }

  find(packageId: PackageId, typeId: DomainTypeId, lookup: ClosureLookup): ClosureMatch<PackageStructure> {
    // The lookup kind belongs in the key because one id can differ between the two. If `app` has
    // overlay `b` on type `a` of `core`, `b` resolves as a declaration but is not found as a
    // canonical id, unless another type has that id.
    return cachedCompute(this.#matches, `${lookup}/${packageId}/${typeId}`, () => {
      const pkg = this.#structure.require(packageId)
      return lookup === 'canonical' ? this.#findCanonical(pkg, typeId) : this.#findDeclaration(pkg, typeId)
    })
  }

  /** The package that introduces the type, with its declaration, when this package reaches it. */
  canonicalOwnerOf(
    packageId: PackageId,
    type: PackageTypeKey,
  ): PackageDeclaration<PackageStructure, LocalDomainType> | undefined {
    // Unreachable owners give undefined even when they exist in the project, so callers can tell
    // visibility from this result alone.
    if (!this.#structure.dependencies.closureIncludes(packageId, type.packageId)) return undefined
    const pkg = this.#structure.require(type.packageId)
    // Accepts local types only, so the coordinate of an overlay yields undefined, not the type it
    // extends.
    const domainType = pkg.domainTypes.getLocalById(type.domainTypeId)
    return domainType && { pkg, domainType }
  }

  firstDeclarationOfRoot(packageId: PackageId, root: PackageTypeKey): ClosureMatch<PackageStructure> {
    // The search stops at the first package that declares the root, so the closure order decides.
    // With `app` on `ext` on `core`, an overlay in `ext` hides the type in `core`. Ambiguity
    // arises here only from two declarations within one package, not from two packages.
    for (const pkg of this.#closureOf(packageId)) {
      const declarations = this.#declarationsOfRoot(pkg, root)
      const [match, ...others] = declarations
      if (match !== undefined) {
        return others.length === 0 ? { kind: 'resolved', match } : { kind: 'ambiguous', declarations }
      }
    }
    return NOT_FOUND
  }

  /** The declarations of the type in these packages on which no other of them builds. */
  furthestDeclarationsOfRoot(packageIds: readonly PackageId[], root: PackageTypeKey): readonly Declaration[] {
    const declarations = packageIds.flatMap((id) => this.#declarationsOfRoot(this.#structure.require(id), root))
    // Collects the whole chain below each declaration, not just its direct source. If `app`
    // extends an overlay in `ext` that extends `core`, the set holds the `ext` and `core`
    // declarations and only `app` remains. Two overlays that both extend `core` directly both
    // remain.
    const ancestors = new Set(
      declarations.flatMap((declaration) => this.#roots.selectedAncestors(coordinateOf(declaration)).map(keyOf)),
    )
    return declarations.filter((declaration) => !ancestors.has(keyOf(coordinateOf(declaration))))
  }

  /** Local types of that id in the packages that this one reaches, or in all, in project order. */
  localDefinitionsOf(
    typeId: DomainTypeId,
    packageId?: PackageId,
  ): readonly PackageDeclaration<PackageStructure, LocalDomainType>[] {
    const { dependencies } = this.#structure
    return this.#structure.toArray().flatMap((pkg) => {
      const domainType = pkg.domainTypes.getLocalById(typeId)
      const isRead = packageId === undefined || dependencies.closureIncludes(packageId, pkg.id)
      return domainType !== undefined && isRead ? [{ pkg, domainType }] : []
    })
  }

  /** `definition` is the declaration that the rows name. */
  instanceTypeDefinition(
    packageId: PackageId,
    type: PackageTypeKey,
    definition?: PackageTypeKey,
  ): InstanceTypeDefinition<PackageStructure> {
    const key = [packageId, keyOf(type), definition === undefined ? '' : keyOf(definition)].join(' ')
    return cachedCompute(this.#definitions, key, () => {
      // Checked before the named definition, so an unreachable owner is reported even when the
      // definition is missing as well.
      const owner = this.canonicalOwnerOf(packageId, type)
      if (owner === undefined) return { kind: 'canonicalOwnerMissing' }
      if (definition !== undefined) return this.#namedDefinition(owner, type, definition)
      const candidates = this.#definitionCandidates(packageId, type)
      const [selected, ...others] = candidates
      // A reachable owner lies in the closure and its local type is its own root, so at least one
      // candidate must exist by now.
      if (selected === undefined) {
        return invariantViolation(
          `no declaration of '${type.domainTypeId}' remains in the closure of '${packageId}' that reaches its owner '${type.packageId}'`,
        )
      }
      return others.length === 0
        ? selectedDefinition(owner, selected)
        : { kind: 'definitionAmbiguous', candidateDefinitions: candidates.map(coordinateOf) }
    })
  }

  referencedTypeDefiner(packageId: PackageId, typeId: DomainTypeId): ReferencedTypeDefiner {
    const candidates = this.#referenceRootCandidates(packageId, typeId)
    if (candidates.length === 0) {
      // No candidate means that nothing in the closure declares the id, so the packages found here
      // all lie outside it.
      const definerPackageIds = this.localDefinitionsOf(typeId).map(({ pkg }) => pkg.id)
      const [definer, ...others] = definerPackageIds
      // With no definer at all, `definer` is itself undefined, so both none and several leave
      // `outsideDefiner` unset.
      return { kind: 'unresolved', definerPackageIds, outsideDefiner: others.length === 0 ? definer : undefined }
    }
    const roots = distinctRoots(candidates)
    const owners = roots.flatMap((root) => this.canonicalOwnerOf(packageId, root) ?? [])
    const [type] = roots
    // One broken candidate is enough to withhold an answer. Two candidates rooted in `core`
    // resolve to that type, but one rooted there beside one without a root gives `unresolved` with
    // `core` as definer.
    const isCertain = type !== undefined && roots.length === 1 && owners.length === 1 && !candidates.includes(undefined)
    return isCertain
      ? { kind: 'resolved', type }
      : { kind: 'unresolved', definerPackageIds: owners.map(({ pkg }) => pkg.id) }
  }

  #findCanonical(pkg: PackageStructure, typeId: DomainTypeId): ClosureMatch<PackageStructure> {
    const local = pkg.domainTypes.getLocalById(typeId)
    if (local !== undefined) return { kind: 'resolved', match: { pkg, domainType: local } }
    // Overlays in the package itself come before the rest of the closure, so an unrelated type of
    // the same id further down does not make the id ambiguous.
    const own = this.#declarationsOfRootId(pkg, typeId)
    const closure = this.#closureOf(pkg.id)
    const candidates = own.length > 0 ? own : closure.flatMap((other) => this.#declarationsOfRootId(other, typeId))
    // Counts types, not declarations: several overlays of one type share a root and pass on to the
    // choice by closure order.
    const [root, ...otherRoots] = distinctRoots(candidates.map((candidate) => this.#rootOf(candidate)))
    if (otherRoots.length > 0) return { kind: 'ambiguous', declarations: candidates }
    if (root !== undefined) return this.firstDeclarationOfRoot(pkg.id, root)
    // Grouping by root leaves out declarations without one, so a broken declaration can only be
    // found by its own id. This separates a broken import from an id that nobody declares.
    const isBroken = declarationsOf(closure, typeId).some((declaration) => this.#rootOf(declaration) === undefined)
    return isBroken ? UNRESOLVED_IMPORT : NOT_FOUND
  }

  #findDeclaration(pkg: PackageStructure, typeId: DomainTypeId): ClosureMatch<PackageStructure> {
    const [own] = declarationsOf([pkg], typeId)
    if (own !== undefined) {
      // The package's own declaration is returned as it is, without looking for another one of the
      // same root.
      return this.#rootOf(own) === undefined ? UNRESOLVED_IMPORT : { kind: 'resolved', match: own }
    }
    const candidates = declarationsOf(this.#closureOf(pkg.id), typeId)
    const candidateRoots = candidates.map((candidate) => this.#rootOf(candidate))
    const [root, ...otherRoots] = distinctRoots(candidateRoots)
    if (otherRoots.length > 0) return { kind: 'ambiguous', declarations: candidates }
    // Must come before the next check, which would report an empty candidate list as an unresolved
    // import.
    if (candidates.length === 0) return NOT_FOUND
    if (root === undefined || candidateRoots.includes(undefined)) return UNRESOLVED_IMPORT
    // The match can carry another id than the one asked for. If `core` declares `a` and the nearer
    // `ext` extends it as `b`, asking for `a` gives `b`.
    return this.firstDeclarationOfRoot(pkg.id, root)
  }

  #namedDefinition(
    owner: PackageDeclaration<PackageStructure, LocalDomainType>,
    type: PackageTypeKey,
    definition: PackageTypeKey,
  ): InstanceTypeDefinition<PackageStructure> {
    // Uses `get` because the definition may name a package that the project does not have, which
    // is an ordinary result here.
    const pkg = this.#structure.get(definition.packageId)
    const domainType = pkg?.domainTypes.get(definition.domainTypeId)
    if (pkg === undefined || domainType === undefined) return { kind: 'definitionMissing', definition }
    const root = this.#roots.rootOf(definition)
    // A definition behind a broken source has no root and counts as a mismatch, not as missing.
    if (root === undefined || !PackageTypeKey.equals(root, type)) return { kind: 'definitionMismatch', definition }
    return selectedDefinition(owner, { pkg, domainType })
  }

  /** A package above competing overlays can settle by an overlay of its own under which it reads the rows. */
  #definitionCandidates(packageId: PackageId, type: PackageTypeKey): readonly Declaration[] {
    const own = this.#declarationsOfRoot(this.#structure.require(packageId), type)
    const closure = this.#structure.dependencies.closureOf(packageId)
    // Exactly one own declaration settles the matter. With none or several, the whole closure
    // competes, so two own overlays that do not build on each other stay ambiguous.
    return own.length === 1 ? own : this.furthestDeclarationsOfRoot(closure, type)
  }

  /** The roots of all declarations that the id can mean; absent for one behind a broken source. */
  #referenceRootCandidates(packageId: PackageId, typeId: DomainTypeId): readonly (PackageTypeKey | undefined)[] {
    const pkg = this.#structure.require(packageId)
    const own = declarationsOf([pkg], typeId)
    // Each stage runs only when the one before found nothing. An own declaration behind a broken
    // source still counts as found, so the search does not move on to dependencies that may
    // resolve the id.
    const extended = own.length > 0 ? own : this.#declarationsOfRootId(pkg, typeId)
    const candidates = extended.length > 0 ? extended : declarationsOf(this.#closureOf(packageId), typeId)
    return candidates.map((candidate) => this.#rootOf(candidate))
  }

  #rootOf(declaration: Declaration): PackageTypeKey | undefined {
    return this.#roots.rootOf(coordinateOf(declaration))
  }

  #declarationsOfRoot(pkg: PackageStructure, root: PackageTypeKey): readonly Declaration[] {
    return this.#roots.declarationsOfRoot(pkg.id, root).map((domainType) => ({ pkg, domainType }))
  }

  #declarationsOfRootId(pkg: PackageStructure, typeId: DomainTypeId): readonly Declaration[] {
    const declarations = this.#roots.declarationsByResolvedRoot(pkg.id).get(typeId) ?? []
    return declarations.map((domainType) => ({ pkg, domainType }))
  }

  #closureOf(packageId: PackageId): readonly PackageStructure[] {
    // Keeps the order of the closure, on which `firstDeclarationOfRoot` relies to take the most
    // derived package.
    return this.#structure.dependencies.closureOf(packageId).map((id) => this.#structure.require(id))
  }
}

export const coordinateOf = ({ pkg, domainType }: PackageDeclaration<{ readonly id: PackageId }>): PackageTypeKey => ({
  packageId: pkg.id,
  domainTypeId: domainType.id,
})

/**
 * Matches the id of the declaration itself, at most one per package, and includes those behind a
 * broken source, unlike the searches by root.
 */
const declarationsOf = (packages: readonly PackageStructure[], typeId: DomainTypeId): readonly Declaration[] =>
  packages.flatMap((pkg) => {
    const domainType = pkg.domainTypes.get(typeId)
    return domainType === undefined ? [] : [{ pkg, domainType }]
  })

/**
 * Drops absent roots, so a caller that must notice broken declarations has to check the unfiltered
 * list as well.
 */
const distinctRoots = (roots: readonly (PackageTypeKey | undefined)[]): readonly PackageTypeKey[] =>
  PackageTypeKey.distinct(roots.filter((root) => root !== undefined))

const selectedDefinition = (
  owner: PackageDeclaration<PackageStructure, LocalDomainType>,
  definition: Declaration,
): InstanceTypeDefinition<PackageStructure> => ({
  kind: 'selected',
  ownerPackage: owner.pkg,
  canonicalDomainType: owner.domainType,
  definitionPackage: definition.pkg,
  definitionDomainType: definition.domainType,
})
