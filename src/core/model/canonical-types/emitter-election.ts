import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { DependencyFacts } from '#core/model/project/dependency-facts.ts'
import type { CanonicalDeclaration } from '#core/model/project/types/canonical-declarations.ts'
import { standingClaims } from '#core/model/project/types/canonical-identity.ts'
import type { TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'

/** One of the declarations of a type, any of which may give the type its class. */
export type CanonicalCandidate = Pick<CanonicalDeclaration, 'resolution' | 'key' | 'ancestors'> & {
  /** Only the id, so that what is remembered for the declarations holds no old package. */
  readonly pkg: { readonly id: PackageId }
  /** An overlay that is named otherwise than what it builds on claims the name of the class. */
  readonly isRename: boolean
  /** Whether the class would lack something without the declaration. */
  readonly contributesComposition: boolean
}

/** Under which name the class of a type is generated. */
export type TypeNameElection =
  | { readonly kind: 'unclaimed'; readonly name: DomainTypeName }
  | { readonly kind: 'elected'; readonly name: DomainTypeName; readonly candidate: CanonicalCandidate | undefined }
  | { readonly kind: 'contested'; readonly claims: readonly CanonicalCandidate[] }

type EmitterElection =
  | { readonly kind: 'winner'; readonly candidate: CanonicalCandidate }
  /** None of the packages introduces the type, and none adds to it. */
  | { readonly kind: 'skip' }

/** A component that shows the type needs the class in its own package. */
export function canonicalCandidateOf(
  { pkg, resolution, key, ancestors }: Omit<CanonicalCandidate, 'isRename' | 'contributesComposition'>,
  isShownByComponent: boolean,
): CanonicalCandidate {
  const isRename =
    resolution.kind === 'overlay' &&
    resolution.source !== undefined &&
    resolution.source.resolved.name !== resolution.resolved.name
  const contributesComposition = isRename || isShownByComponent || resolutionContributesComposition(resolution)
  return { pkg: { id: pkg.id }, resolution, key, ancestors, isRename, contributesComposition }
}

const resolutionContributesComposition = ({ domainType, resolved }: TypeResolution): boolean =>
  statesContent(domainType) || resolved.properties.held().some(({ alias }) => alias?.kind === 'applied')

const statesContent = (type: DomainType): boolean =>
  type.declared.size > 0 ||
  type.delegatedActions.size > 0 ||
  type.singleEntry ||
  type.sort.kind !== 'id' ||
  type.sort.direction !== 'asc' ||
  (type.kind === 'local'
    ? type.compositeKey !== undefined
    : type.compositeKeyMode.kind !== 'inherit' || type.actionPropertyTransforms.size > 0)

/** Those on which no other one builds, in their order. */
export const foldAncestorClaims = <C extends Pick<CanonicalCandidate, 'key' | 'ancestors'>>(
  claims: readonly C[],
): readonly C[] => claims.filter(({ key }) => !claims.some(({ ancestors }) => ancestors.has(key)))

/** Equal claims agree; without any the type keeps the name that it has where it is introduced. */
export function electTypeName(
  candidates: readonly CanonicalCandidate[],
  rootName: DomainTypeName,
  dependencies: DependencyFacts,
): TypeNameElection {
  const claims = standingClaims(
    candidates.filter(({ isRename }) => isRename),
    dependencies,
  )
  const [name, ...others] = new Set(claims.map(nameOf))
  if (name === undefined) return { kind: 'unclaimed', name: rootName }
  if (others.length > 0) return { kind: 'contested', claims }
  // Another declaration could belong to a package in which the name means another type.
  const bearers = furthestContributing(candidates).filter((candidate) => nameOf(candidate) === name)
  return { kind: 'elected', name, candidate: ofSmallestPackageId(bearers) }
}

/** The declaration that gives the class, in whose package it is generated. */
export function electCanonicalEmitter(
  candidates: readonly CanonicalCandidate[],
  preferred?: TypeNameElection,
): EmitterElection {
  const furthest = furthestContributing(candidates)
  const preferredKey = preferred?.kind === 'elected' ? preferred.candidate?.key : undefined
  const winner =
    furthest.find(({ key }) => key === preferredKey) ??
    ofSmallestPackageId(furthest) ??
    candidates.find(({ resolution }) => resolution.kind === 'local')
  return winner === undefined ? { kind: 'skip' } : { kind: 'winner', candidate: winner }
}

/** What the class gains beside its emitter: the declarations on which no other builds, by package id. */
export const contributorsBeside = (
  emitter: CanonicalCandidate,
  candidates: readonly CanonicalCandidate[],
): readonly CanonicalCandidate[] =>
  foldAncestorClaims(candidates)
    // What builds on the emitter adds nothing, or it would be the emitter.
    .filter((candidate) => candidate !== emitter && !candidate.ancestors.has(emitter.key))
    .toSorted(byPackageId)

const furthestContributing = (candidates: readonly CanonicalCandidate[]): readonly CanonicalCandidate[] =>
  foldAncestorClaims(candidates.filter(({ contributesComposition }) => contributesComposition))

const nameOf = ({ resolution }: CanonicalCandidate): DomainTypeName => resolution.resolved.name

const byPackageId = (a: CanonicalCandidate, b: CanonicalCandidate): number =>
  compareIdentifierOrdinal(a.pkg.id, b.pkg.id)

const ofSmallestPackageId = (candidates: readonly CanonicalCandidate[]): CanonicalCandidate | undefined =>
  candidates.toSorted(byPackageId)[0]
