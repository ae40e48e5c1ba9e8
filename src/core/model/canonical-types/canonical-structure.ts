import {
  type ContributedProperties,
  collectContributedProperties,
} from '#core/model/compiled-types/composed-properties.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import {
  type CanonicalDeclaration,
  canonicalDeclarationGroupsOf,
} from '#core/model/project/types/canonical-declarations.ts'
import { type CompositeKeyElection, canonicalIdentityOf } from '#core/model/project/types/canonical-identity.ts'
import { structureTypeIndexOf } from '#core/model/project/types/type-index.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildPackageLineageMap, type PackageLineageMap } from './ancestor-chain.ts'
import { CanonicalTypeNameKey, PackageLocalNameKey } from './canonical-type-name.ts'
import type { CompositionSource } from './composition-source.ts'
import {
  type CanonicalCandidate,
  canonicalCandidateOf,
  contributorsBeside,
  electCanonicalEmitter,
  electTypeName,
  type TypeNameElection,
} from './emitter-election.ts'

export type CanonicalCandidates = {
  readonly type: PackageTypeKey
  /** In the order of the packages. */
  readonly candidates: readonly CanonicalCandidate[]
}

/** What the declarations of one type decide together. A source tells what disables the type. */
export type CanonicalPlan = {
  readonly typeName: TypeNameElection
  readonly compositeKey: CompositeKeyElection<PackageStructure>
  readonly isSingleEntry: boolean
  readonly emitter: CanonicalCandidate
  /** What may add to the emitter's class. */
  readonly contributors: readonly CanonicalCandidate[]
  readonly properties: ContributedProperties
  readonly nameSource?: CompositionSource
  readonly keySource?: CompositionSource
  readonly propertySource?: CompositionSource
}

export type CanonicalLookups = {
  readonly identityByDeclaration: ReadonlyMap<PackageId, ReadonlyMap<DomainTypeId, CanonicalTypeNameKey>>
  readonly identityByPackageLocalName: ReadonlyMap<PackageLocalNameKey, CanonicalTypeNameKey>
}

/** The types of the whole project. Follows from no row and no catalog. */
export type CanonicalStructure = CanonicalLookups & {
  readonly candidatesByIdentity: ReadonlyMap<CanonicalTypeNameKey, CanonicalCandidates>
  readonly lineageByPackage: ReadonlyMap<PackageId, PackageLineageMap>
  readonly plans: ReadonlyMap<CanonicalTypeNameKey, CanonicalPlan>
}

const structures = new WeakMap<ProjectStructure, CanonicalStructure>()

export const getCanonicalStructure = (structure: ProjectStructure): CanonicalStructure =>
  cachedCompute(structures, structure, () => buildCanonicalStructure(structure, structure))

/** Only the given packages can generate classes. A type to which none of them adds anything is left out. */
export function buildCanonicalStructure(
  structure: ProjectStructure,
  packages: Iterable<PackageStructure>,
): CanonicalStructure {
  const scope = new Set(packages)
  const typeIndex = structureTypeIndexOf(structure)
  const identityByDeclaration = new Map(
    Array.from(scope, ({ id }) => [id, new Map<DomainTypeId, CanonicalTypeNameKey>()] as const),
  )
  const identityByPackageLocalName = new Map<PackageLocalNameKey, CanonicalTypeNameKey>()
  const candidatesByIdentity = new Map<CanonicalTypeNameKey, CanonicalCandidates>()
  const plans = new Map<CanonicalTypeNameKey, CanonicalPlan>()
  for (const [identity, collected] of collectCandidates(structure, scope)) {
    const plan = planOf(collected, structure)
    if (plan === undefined) continue
    candidatesByIdentity.set(identity, collected)
    plans.set(identity, plan)
    for (const { pkg, domainType } of collected.candidates) {
      identityByDeclaration.get(pkg.id)?.set(domainType.id, identity)
      identityByPackageLocalName.set(PackageLocalNameKey.fromParts(pkg.id, domainType.name), identity)
    }
  }
  const lineageByPackage = new Map(
    Array.from(scope, (pkg) => [pkg.id, buildPackageLineageMap(typeIndex.resolvedTypesInPackage(pkg).values())]),
  )
  return { identityByDeclaration, identityByPackageLocalName, candidatesByIdentity, lineageByPackage, plans }
}

/** Broken sources are left out: nobody knows which type their overlays mean. */
export function collectCandidates(
  structure: ProjectStructure,
  scope: ReadonlySet<PackageStructure>,
): ReadonlyMap<CanonicalTypeNameKey, CanonicalCandidates> {
  const collected = new Map<CanonicalTypeNameKey, CanonicalCandidates>()
  for (const declarations of canonicalDeclarationGroupsOf(structure).values()) {
    const candidates = declarations.filter(({ pkg }) => scope.has(pkg)).map(canonicalCandidateOf)
    const [first] = candidates
    if (first === undefined) continue
    const { type, identity } = rootOf(first)
    collected.set(identity, { type, candidates })
  }
  return collected
}

function rootOf({ resolution }: CanonicalDeclaration<PackageStructure>) {
  const { canonicalType: type, resolved } = resolution
  if (type === undefined || resolved.rootDefinitionName === undefined) {
    return invariantViolation(`Invariant violation: '${resolved.name}' is grouped without its source`)
  }
  return { type, identity: CanonicalTypeNameKey.fromParts(type.packageId, resolved.rootDefinitionName) }
}

/** Nothing when no package can generate the class. */
function planOf({ type, candidates }: CanonicalCandidates, structure: ProjectStructure): CanonicalPlan | undefined {
  const rootName = structure.declarationAt(type)?.name ?? invariantViolation('Invariant violation: a root is declared')
  const typeName = electTypeName(candidates, rootName, structure.dependencies)
  const election = electCanonicalEmitter(candidates, typeName)
  if (election.kind === 'skip') return undefined
  const emitter = election.candidate
  const contributors = contributorsBeside(emitter, candidates)
  const properties = collectContributedProperties(
    emitter.resolution.resolved,
    contributors.map(({ resolution }) => resolution.resolved),
  )
  const { deployKey: compositeKey, singleEntry } = canonicalIdentityOf(structure, type)
  return {
    typeName,
    compositeKey,
    isSingleEntry: singleEntry.kind !== 'none',
    emitter,
    contributors,
    properties,
    nameSource: nameSourceOf(typeName),
    keySource: keySourceOf(compositeKey),
    propertySource: propertySourceOf(properties),
  }
}

const nameSourceOf = (election: TypeNameElection): CompositionSource | undefined =>
  election.kind === 'contested'
    ? { kind: 'contestedTypeName', causes: election.claims.map(({ resolution }) => resolution.declaration) }
    : undefined

const keySourceOf = (election: CompositeKeyElection<PackageStructure>): CompositionSource | undefined =>
  election.kind === 'contested'
    ? {
        kind: 'contestedCompositeKey',
        causes: election.claims.map(({ declaration }) => declaration),
        claims: election.claims,
      }
    : undefined

function propertySourceOf({ conflicts }: ContributedProperties): CompositionSource | undefined {
  if (conflicts.length === 0) return undefined
  const causes = conflicts.flatMap(({ claims }) => claims.map(({ declaration }) => declaration))
  return { kind: 'contributorPropertyConflict', causes: distinctTypes(causes) }
}

export const distinctTypes = (types: readonly PackageTypeKey[]): readonly PackageTypeKey[] => [
  ...new Map(types.map((type) => [PackageTypeKey.toKeyString(type), type])).values(),
]

export const identityOfDeclaration = (
  { identityByDeclaration }: CanonicalLookups,
  { packageId, domainTypeId }: PackageTypeKey,
): CanonicalTypeNameKey | undefined => identityByDeclaration.get(packageId)?.get(domainTypeId)

/** The given types, then all other declarations of the same types. */
export function expandCanonicalIdentityTypes(
  structure: CanonicalStructure,
  types: readonly PackageTypeKey[],
): readonly PackageTypeKey[] {
  const identities = new Set(types.map((type) => identityOfDeclaration(structure, type)))
  const declarations = Array.from(structure.identityByDeclaration).flatMap(([packageId, identityByType]) =>
    Array.from(identityByType)
      .filter(([, identity]) => identities.has(identity))
      .map(([domainTypeId]) => ({ packageId, domainTypeId })),
  )
  return distinctTypes([...types, ...declarations])
}
