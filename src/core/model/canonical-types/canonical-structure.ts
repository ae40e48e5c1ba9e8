/*
 * Decides, for each type that several packages may declare, which declaration gives the generated
 * class, under what name, and what the others add to it. Declarations are grouped by the type they
 * lead to, narrowed to the packages in scope, and run through the elections for name, emitter and
 * contributors. A contested name, a contested key or a property conflict does not stop the plan:
 * it is recorded as a source, which a consumer has to check before using the plan. Results are
 * cached by object identity on several levels, so an unchanged type can keep its plan object when
 * the structure around it is replaced.
 */
import {
  ComposedPropertyCollection,
  type ContributedProperties,
  collectContributedProperties,
} from '#core/model/compiled-types/composed-properties.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { DependencyFacts } from '#core/model/project/dependency-facts.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import {
  type CanonicalDeclaration,
  groupDeclarationsByCanonicalType,
} from '#core/model/project/types/canonical-declarations.ts'
import {
  type CompositeKeyElection,
  electCompositeKey,
  judgeSingleEntry,
} from '#core/model/project/types/canonical-identity.ts'
import type { TypeProperties } from '#core/model/project/types/overlay-properties.ts'
import { structureTypeIndexOf } from '#core/model/project/types/type-index.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { UiComponentCollection } from '#core/model/ui-components/component-definition.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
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

/**
 * One type with those of its declarations that lie in scope; the others are dropped before this is
 * built.
 */
type CanonicalCandidates = {
  readonly identity: CanonicalTypeNameKey
  readonly type: PackageTypeKey
  /** In the order of the packages. */
  readonly candidates: readonly CanonicalCandidate[]
}

/** What the declarations of one type decide together. A source tells what disables the type. */
export type CanonicalPlan = {
  readonly typeName: TypeNameElection
  /**
   * Judged over the declarations of all packages, even those outside the scope, unlike the name
   * and the emitter.
   */
  readonly compositeKey: CompositeKeyElection<CanonicalCandidate['pkg']>
  /**
   * Also judged over all declarations. The plan keeps just whether there is a single entry, not of
   * which kind.
   */
  readonly isSingleEntry: boolean
  readonly emitter: CanonicalCandidate
  /** What may add to the emitter's class. */
  readonly contributors: readonly CanonicalCandidate[]
  /**
   * What the contributors add to the emitter's own properties, together with the conflicts found
   * on the way.
   */
  readonly properties: ContributedProperties
  /**
   * The three sources are found independently, so one plan can carry several. An absent source
   * means that this part disables nothing.
   */
  readonly nameSource?: CompositionSource
  readonly keySource?: CompositionSource
  readonly propertySource?: CompositionSource
}

/**
 * Two ways to an identity: by the id of a declaration or by its local name. Both cover the
 * declarations in scope whose type has a plan.
 */
export type CanonicalLookups = {
  readonly identityByDeclaration: ReadonlyMap<PackageId, ReadonlyMap<DomainTypeId, CanonicalTypeNameKey>>
  readonly identityByPackageLocalName: ReadonlyMap<PackageLocalNameKey, CanonicalTypeNameKey>
}

/** The types of the whole project. Follows from no row and no catalog. */
export type CanonicalStructure = CanonicalLookups & {
  /**
   * Has the same keys as the plans, because both are filled in one step.
   */
  readonly candidatesByIdentity: ReadonlyMap<CanonicalTypeNameKey, CanonicalCandidates>
  /**
   * Has an entry for each package in scope, even if none of its types got a plan.
   */
  readonly lineageByPackage: ReadonlyMap<PackageId, PackageLineageMap>
  readonly plans: ReadonlyMap<CanonicalTypeNameKey, CanonicalPlan>
}

const structures = new WeakMap<ProjectStructure, CanonicalStructure>()

/**
 * The structure is passed twice because it is also the iterable of its packages, which makes the
 * whole project the scope.
 */
export const getCanonicalStructure = (structure: ProjectStructure): CanonicalStructure =>
  cachedCompute(structures, structure, () => buildCanonicalStructure(structure, structure))

/** Only the given packages can generate classes. A type to which none of them adds anything is left out. */
export function buildCanonicalStructure(
  structure: ProjectStructure,
  packages: Iterable<PackageStructure>,
): CanonicalStructure {
  // Membership goes by object identity. The packages must be the very objects that the structure
  // holds; an equal copy would leave its declarations outside the scope.
  const scope = new Set(packages)
  const typeIndex = structureTypeIndexOf(structure)
  // The inner maps are made up front, since the loop below fills them but never creates one. A
  // package without planned types keeps an empty map.
  const identityByDeclaration = new Map(
    Array.from(scope, ({ id }) => [id, new Map<DomainTypeId, CanonicalTypeNameKey>()] as const),
  )
  const identityByPackageLocalName = new Map<PackageLocalNameKey, CanonicalTypeNameKey>()
  const candidatesByIdentity = new Map<CanonicalTypeNameKey, CanonicalCandidates>()
  const plans = new Map<CanonicalTypeNameKey, CanonicalPlan>()
  for (const { plan, declared } of collectCandidates(structure, scope)) {
    // A type without a plan enters no lookup, so asking for its identity gives nothing, rather
    // than an identity that leads nowhere.
    if (plan === undefined) continue
    const { identity, candidates } = declared
    candidatesByIdentity.set(identity, declared)
    plans.set(identity, plan)
    for (const { pkg, resolution } of candidates) {
      identityByDeclaration.get(pkg.id)?.set(resolution.declaration.domainTypeId, identity)
      // Different local names can lead to one identity: if b declares an overlay Ware of base's
      // Item, both "b/Ware" and "base/Item" map to "base/Item".
      identityByPackageLocalName.set(PackageLocalNameKey.fromParts(pkg.id, resolution.resolved.name), identity)
    }
  }
  const lineageByPackage = new Map(
    Array.from(scope, (pkg) => [pkg.id, buildPackageLineageMap(typeIndex.resolvedTypesInPackage(pkg))]),
  )
  return { identityByDeclaration, identityByPackageLocalName, candidatesByIdentity, lineageByPackage, plans }
}

type PlannedType = {
  readonly declared: CanonicalCandidates
  /** Absent when no package can generate the class. */
  readonly plan: CanonicalPlan | undefined
}

/**
 * Shared by all structures and scopes; the keys used in collectCandidates keep the entries apart.
 */
const plannedTypes = new WeakChainCache<PlannedType>()

/** Broken sources are left out: nobody knows which type their overlays mean. */
function collectCandidates(structure: ProjectStructure, scope: ReadonlySet<PackageStructure>): readonly PlannedType[] {
  const { dependencies } = structure
  // Doubles as the test for the scope: a package without an entry is outside, while one in scope
  // without components has an empty set.
  const shownTypes = new Map(Array.from(scope, (pkg) => [pkg, typesShownByComponents(pkg.uiComponents)]))
  const roleOf = ({ pkg, domainType }: CanonicalDeclaration<PackageStructure>) => {
    const shown = shownTypes.get(pkg)
    if (shown === undefined) return 'outside'
    return shown.has(domainType.id) ? 'shown' : 'plain'
  }
  return Array.from(groupDeclarationsByCanonicalType(structure).values()).flatMap((declarations) => {
    const roles = declarations.map(roleOf)
    if (roles.every((role) => role === 'outside')) return []
    const resolutions = declarations.map(({ resolution }) => resolution)
    // The key has to cover all that planType reads, or a stale plan comes back. The roles tell
    // scopes apart: for declarations in base and a, where a shows the type in a component, the
    // whole project gives "plain,shown" and base alone "plain,outside".
    return cachedComputeWeakChain(plannedTypes, [dependencies, ...resolutions], roles.join(), () => {
      // Candidates are made for all declarations before the filter, because roles are matched by
      // index and an earlier filter would shift it.
      const all = declarations.map((declaration, index) => canonicalCandidateOf(declaration, roles[index] === 'shown'))
      const candidates = all.filter((_, index) => roles[index] !== 'outside')
      return planType(declarations, candidates, dependencies)
    })
  })
}

const typesOfComponents = new WeakMap<UiComponentCollection, ReadonlySet<DomainTypeId>>()

const typesShownByComponents = (components: UiComponentCollection): ReadonlySet<DomainTypeId> =>
  cachedCompute(typesOfComponents, components, () => new Set(Array.from(components, ({ target }) => target.hostTypeId)))

/**
 * The order of steps matters: the emitter election reads the name election, the contributors are
 * those beside the emitter found, and the properties are collected from both. A contested name
 * still goes through all steps unless the emitter election skips the type.
 */
function planType(
  declarations: readonly CanonicalDeclaration<PackageStructure>[],
  candidates: readonly CanonicalCandidate[],
  dependencies: DependencyFacts,
): PlannedType {
  const { canonicalType: type, resolved } = declarations[0]?.resolution ?? {}
  const rootName = resolved?.rootDefinitionName
  if (type === undefined || rootName === undefined) {
    return invariantViolation('Invariant violation: the declarations of a type lead to its root')
  }
  // Takes the name at the root, not the elected one, so the identity stays the same when an
  // overlay renames the class.
  const identity = CanonicalTypeNameKey.fromParts(type.packageId, rootName)
  const typeName = electTypeName(candidates, rootName, dependencies)
  const election = electCanonicalEmitter(candidates, typeName)
  const declared = { identity, type, candidates }
  if (election.kind === 'skip') return { declared, plan: undefined }
  const emitter = election.candidate
  const contributors = contributorsBeside(emitter, candidates)
  const properties = collectContributedProperties(
    emitter.resolution.resolved,
    contributors.map(({ resolution }) => resolution.resolved),
  )
  // Cuts each package down to its id, so that claims which end up in the cached plan cannot keep a
  // whole package structure alive.
  const slim = declarations.map((declaration) => ({ ...declaration, pkg: { id: declaration.pkg.id } }))
  const compositeKey = electCompositeKey(slim, dependencies)
  const plan = {
    typeName,
    compositeKey,
    isSingleEntry: judgeSingleEntry(slim).kind !== 'none',
    emitter,
    contributors,
    properties,
    nameSource: nameSourceOf(typeName),
    keySource: keySourceOf(compositeKey),
    propertySource: propertySourceOf(properties),
  }
  return { declared, plan }
}

const nameSourceOf = (election: TypeNameElection): CompositionSource | undefined =>
  election.kind === 'contested'
    ? { kind: 'contestedTypeName', causes: election.claims.map(({ resolution }) => resolution.declaration) }
    : undefined

const keySourceOf = (election: CanonicalPlan['compositeKey']): CompositionSource | undefined =>
  election.kind === 'contested'
    ? {
        kind: 'contestedCompositeKey',
        causes: election.claims.map(({ declaration }) => declaration),
        claims: election.claims,
      }
    : undefined

function propertySourceOf({ conflicts }: ContributedProperties): CompositionSource | undefined {
  if (conflicts.length === 0) return undefined
  // One declaration can take part in several conflicts. If a and b clash over two names, this
  // yields a, b, a, b, which the next step reduces to a and b.
  const causes = conflicts.flatMap(({ claims }) => claims.map(({ declaration }) => declaration))
  return { kind: 'contributorPropertyConflict', causes: PackageTypeKey.distinct(causes) }
}

/** The class of a declared type; nothing when its source is broken. */
export function canonicalPlanOf(structure: ProjectStructure, declaration: PackageTypeKey): CanonicalPlan | undefined {
  const canonical = getCanonicalStructure(structure)
  const identity = identityOfDeclaration(canonical, declaration)
  return identity && canonical.plans.get(identity)
}

/**
 * Keyed by the plan, so the collection is reused for as long as the caches above hand out the same
 * plan.
 */
const propertiesOfPlan = new WeakMap<CanonicalPlan, TypeProperties>()

/** As the game calls them, whatever the name is in other packages. */
export const classPropertiesOf = (plan: CanonicalPlan): TypeProperties =>
  cachedCompute(
    propertiesOfPlan,
    plan,
    ({ emitter, properties }) =>
      new ComposedPropertyCollection(emitter.resolution.resolved.properties, properties.properties),
  )

export const identityOfDeclaration = (
  { identityByDeclaration }: CanonicalLookups,
  { packageId, domainTypeId }: PackageTypeKey,
): CanonicalTypeNameKey | undefined => identityByDeclaration.get(packageId)?.get(domainTypeId)
