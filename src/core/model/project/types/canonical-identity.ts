/*
 * Decides for one type, over all packages that declare it, which composite key its rows get,
 * whether it is a single entry, and whether these two clash. `canonicalIdentityOf` gathers the
 * declarations, elects a key among the claims that stand, judges the single entry and comes to the
 * conflict last, since that needs both outcomes. All of it is computed from the structure, so
 * edits of rows leave the remembered result valid. Disagreement between packages is returned as a
 * value for the caller to report, while states that resolved declarations must not have end in
 * `invariantViolation`.
 */
import { CompositeKeyOrigin, IdentitySpec } from '#core/model/domain-types/identity/identity-spec.ts'
import type { Package, PackageStructure } from '#core/model/packages/package.ts'
import type { DependencyFacts } from '#core/model/project/dependency-facts.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { type CanonicalDeclaration, canonicalDeclarationsOf } from './canonical-declarations.ts'
import { coordinateOf, type PackageDeclaration } from './closure-lookups.ts'

/** Which composite key the rows of a type are deployed with. */
export type CompositeKeyElection<P = Package> =
  | { readonly kind: 'unclaimed' }
  /** Without a key when the claim suppresses it. */
  | { readonly kind: 'elected'; readonly claim: PackageDeclaration<P>; readonly key?: readonly PropertyId[] }
  | { readonly kind: 'contested'; readonly claims: readonly CompositeKeyClaim[] }

/**
 * The key is undefined where the claim suppresses it.
 */
export type CompositeKeyClaim = { readonly declaration: PackageTypeKey; readonly key?: readonly PropertyId[] }

/** Whether declarations make the type a single entry, and the id of its one row. */
export type SingleEntryJudgement<P = Package> =
  | { readonly kind: 'none' }
  | ({ readonly declarations: readonly PackageDeclaration<P>[] } & (
      | { readonly kind: 'singleEntry'; readonly fixedId: DomainTypeInstanceId }
      | { readonly kind: 'invalidName'; readonly rootDefinitionName: DomainTypeName }
      | { readonly kind: 'unresolved' }
    ))

/**
 * `authored` is what the declaration states itself, without what it takes over from those it
 * builds on.
 */
export type IdentityModeAuthor = { readonly declaration: PackageTypeKey; readonly authored: IdentitySpec }

/** The type is a single entry and has a composite key. */
export type IdentityModeConflict =
  | { readonly kind: 'none' }
  /** No declaration has both modes, but all of them together do. */
  | { readonly kind: 'combined'; readonly authors: readonly IdentityModeAuthor[] }
  | {
      readonly kind: 'introduced'
      /**
       * Whether the elected key and the single entry also meet in the project as a whole. This is
       * false when the key is contested or suppressed, even though some declaration has both
       * modes.
       */
      readonly combinedByProject: boolean
      /** Those that have both modes already where they stand. */
      readonly introducing: readonly IdentityModeAuthor[]
      /**
       * All declarations that state a mode themselves, in the order of the packages; `introducing`
       * is a part of them.
       */
      readonly authors: readonly IdentityModeAuthor[]
    }

/** How the rows of a type get their ids, as all its declarations decide together. */
export type CanonicalIdentity<P = Package> = {
  readonly deployKey: CompositeKeyElection<P>
  readonly singleEntry: SingleEntryJudgement<P>
  readonly modeConflict: IdentityModeConflict
}

/**
 * The inner map is keyed by text, because two `PackageTypeKey` objects with equal members would be
 * different keys of a `Map`.
 */
const identitiesOfStructure = new WeakMap<ProjectStructure, Map<string, CanonicalIdentity<PackageStructure>>>()

export const canonicalIdentityOf = (
  structure: ProjectStructure,
  type: PackageTypeKey,
): CanonicalIdentity<PackageStructure> =>
  cachedComputeTwoLevel(identitiesOfStructure, structure, PackageTypeKey.toKeyString(type), () => {
    // A type that no package declares gives an empty list, and with it an identity without key,
    // single entry or conflict.
    const declarations = canonicalDeclarationsOf(structure, type)
    const deployKey = electCompositeKey(declarations, structure.dependencies)
    const singleEntry = judgeSingleEntry(declarations)
    return { deployKey, singleEntry, modeConflict: judgeModeConflict(declarations, deployKey, singleEntry) }
  })

/** What decides which of several claims to the same thing stand. */
type Claimant = Pick<CanonicalDeclaration<{ readonly id: PackageId }>, 'pkg' | 'key' | 'ancestors'>

/**
 * A claim gives way to those that build on it and to those of packages that strictly depend on its package; else two
 * packages that nobody here can edit could disable a type for good.
 */
export const standingClaims = <C extends Claimant>(claims: readonly C[], dependencies: DependencyFacts): readonly C[] =>
  claims.filter(
    ({ key, pkg }) =>
      !claims.some((other) => other.ancestors.has(key) || dependencies.strictlyDependsOn(other.pkg.id, pkg.id)),
  )

export function electCompositeKey<P extends { readonly id: PackageId }>(
  declarations: readonly CanonicalDeclaration<P>[],
  dependencies: DependencyFacts,
): CompositeKeyElection<P> {
  // A declaration that merely takes over a key makes no claim, but one that suppresses it does.
  const claiming = declarations.filter(({ resolution }) =>
    CompositeKeyOrigin.isClaimed(resolution.resolved.identity.compositeKeyOrigin),
  )
  // If `base` claims x and its overlays in `a` and `b` claim y and z, `base` gives way and two
  // claims stand. A claim in `c`, which depends on both, removes these as well and stands alone.
  const standing = standingClaims(claiming, dependencies)
  const [claim, ...others] = standing
  if (claim === undefined) return { kind: 'unclaimed' }
  if (others.length === 0) return { kind: 'elected', claim: declarationOf(claim), key: keyOf(claim) }
  // The keys are not compared, so two standing claims are contested even when they agree.
  return {
    kind: 'contested',
    claims: standing.map((contestant) => ({ declaration: coordinateOf(contestant), key: keyOf(contestant) })),
  }
}

export function judgeSingleEntry<P>(declarations: readonly CanonicalDeclaration<P>[]): SingleEntryJudgement<P> {
  const visited: PackageDeclaration<P>[] = []
  let fixedId: DomainTypeInstanceId | undefined
  for (const declaration of declarations) {
    const { identity, fixedInstanceId } = declaration.resolution.resolved
    // Declarations that only take over the single entry are passed over, so the result lists just
    // those that state it.
    if (identity.singleEntryOrigin !== 'authored') continue
    visited.push(declarationOf(declaration))
    const fixed = fixedInstanceId()
    if (fixed.kind === 'none') {
      return invariantViolation('Invariant violation: authored single entry has no identity mode')
    }
    // The first id that cannot be fixed decides the outcome. The list then ends with the
    // declaration at fault and lacks any later ones.
    if (fixed.kind !== 'fixed') return { ...fixed, declarations: visited }
    if (fixedId !== undefined && fixedId !== fixed.id) {
      return invariantViolation(
        'Invariant violation: declarations of one canonical type fix different single-entry ids',
      )
    }
    fixedId = fixed.id
  }
  return fixedId === undefined ? { kind: 'none' } : { kind: 'singleEntry', declarations: visited, fixedId }
}

function judgeModeConflict<P extends { readonly id: PackageId }>(
  declarations: readonly CanonicalDeclaration<P>[],
  election: CompositeKeyElection<P>,
  singleEntry: SingleEntryJudgement<P>,
): IdentityModeConflict {
  // Conflicts are looked for in the resolved identity, but authors are listed by what they state.
  // An overlay that adds a single entry to a keyed base introduces the conflict, although it
  // states only one mode; the base is an author without introducing it.
  const authoring = declarations
    .map((declaration) => ({
      author: { declaration: coordinateOf(declaration), authored: IdentitySpec.authored(declaration.domainType) },
      isIntroducing: IdentitySpec.hasConflict(declaration.resolution.resolved.identity),
    }))
    .filter(({ author: { authored } }) => authored.singleEntry || authored.compositeKey !== undefined)
  const authors = authoring.map(({ author }) => author)
  const introducing = authoring.filter(({ isIntroducing }) => isIntroducing).map(({ author }) => author)
  // A claim that suppresses the key is elected without one, and then leaves nothing for a single
  // entry to clash with.
  const isKeyed = election.kind === 'elected' && election.key !== undefined
  const combinedByProject = isKeyed && singleEntry.kind !== 'none'
  // Tested first because a declaration that already has both modes is the more precise finding;
  // `combinedByProject` keeps the other one.
  if (introducing.length > 0) return { kind: 'introduced', combinedByProject, introducing, authors }
  return combinedByProject ? { kind: 'combined', authors } : { kind: 'none' }
}

const keyOf = ({ resolution }: CanonicalDeclaration<unknown>): readonly PropertyId[] | undefined =>
  resolution.resolved.identity.compositeKey

/**
 * Drops the resolution and the texts used for the election, so that results hold only the package
 * and its type.
 */
const declarationOf = <P>({ pkg, domainType }: CanonicalDeclaration<P>): PackageDeclaration<P> => ({ pkg, domainType })
