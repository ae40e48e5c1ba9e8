/*
 * Turns the plans of a project's types into finished classes, or into the reason why a type gets
 * none. A plan with a contested name or key is turned down first; for the others the compiled
 * snapshots of the candidates are merged into one, and conflicts over properties or methods show
 * up at that step. The outcomes are collected in maps by identity, in which a type is either
 * disabled or has a name, an emitter and a composed snapshot. One cache holds the result for a
 * structure and catalog, another holds the single classes, so a changed structure can reuse those
 * whose inputs stayed the same.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { effectiveResourceMounts } from '#core/model/bound-resources/effective-mounts.ts'
import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import { NO_CATALOG } from '#core/model/compiled-types/enrichment-cache.ts'
import { enrichedTypesOf } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { DependencyFacts } from '#core/model/project/dependency-facts.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { composeElected } from './canonical-composition.ts'
import {
  type CanonicalLookups,
  type CanonicalPlan,
  type CanonicalStructure,
  getCanonicalStructure,
} from './canonical-structure.ts'
import type { CanonicalTypeNameKey } from './canonical-type-name.ts'
import type { CompositionSource } from './composition-source.ts'
import type { CanonicalCandidate } from './emitter-election.ts'
import { CanonicalTypeMethods, linkedEntryOf } from './methods/canonical-type-methods.ts'
import { electOverrideClaims, type LinkedEntry } from './methods/delegated-action-claims.ts'
import {
  type Contributions,
  type DelegatedActionClaim,
  gatherContributions,
} from './methods/delegated-action-contributions.ts'

/** The package that generates the class of a type. */
export type CanonicalEmitter = {
  readonly emitterPackageId: PackageId
  /** The declaration that gives the class. */
  readonly declaration: PackageTypeKey
  /** All for which the class stands. */
  readonly declarations: readonly PackageTypeKey[]
}

/**
 * Raised for a contested name or key. Conflicts over properties or methods disable a type without
 * adding a warning here.
 */
type CanonicalTypeWarning = {
  readonly kind: 'canonicalAmbiguity' | 'compositeKeyContested'
  readonly identity: CanonicalTypeNameKey
  readonly causes: readonly PackageTypeKey[]
}

type ByIdentity<T> = ReadonlyMap<CanonicalTypeNameKey, T>

/** Which classes the types of a project get. Follows from no row. */
export type CanonicalTypes = CanonicalLookups & {
  readonly nameByIdentity: ByIdentity<DomainTypeName>
  readonly emitterByIdentity: ByIdentity<CanonicalEmitter>
  /**
   * The snapshot of the emitter's declaration with the contributions of the others merged in.
   */
  readonly composedSnapshotByIdentity: ByIdentity<CompiledSnapshot>
  /** By the stable keys of the actions. */
  readonly delegatedActionClaimantsByIdentity: ByIdentity<ReadonlyMap<string, DelegatedActionClaim>>
  /** Declarations that add properties or actions to the class. */
  readonly contributorSourcesByIdentity: ByIdentity<readonly CompiledSnapshot[]>
  /** Further declarations on which resources are mounted. */
  readonly resourceSourcesByIdentity: ByIdentity<readonly CompiledSnapshot[]>
  /**
   * An identity found here is in none of the maps above, so a reader that finds no class can ask
   * here for the reason.
   */
  readonly disabledIdentities: ByIdentity<CompositionSource>
  readonly warnings: readonly CanonicalTypeWarning[]
}

/**
 * Weak keys must be objects, so NO_CATALOG takes the place of an absent catalog in the key, while
 * the computation itself still receives undefined.
 */
const typesOfStructure = new WeakChainCache<CanonicalTypes>()

/** The same object for all revisions that differ in rows alone. */
export const canonicalTypesOf = (structure: ProjectStructure, catalog?: Catalog): CanonicalTypes =>
  cachedComputeWeakChain(typesOfStructure, [structure, catalog ?? NO_CATALOG], '', () =>
    selectCanonicalTypes(structure, getCanonicalStructure(structure), catalog),
  )

function selectCanonicalTypes(
  structure: ProjectStructure,
  { candidatesByIdentity, plans, identityByDeclaration, identityByPackageLocalName }: CanonicalStructure,
  catalog?: Catalog,
): CanonicalTypes {
  const enriched = enrichedTypesOf(structure, catalog)
  const selection = initializeSelection()
  for (const [identity, { candidates }] of candidatesByIdentity) {
    const plan = plans.get(identity)
    // The check also acts: on a conflict it disables the identity and adds the warning, so nothing
    // more is to be done for the type here.
    if (plan === undefined || selectStructuralConflict(identity, plan, selection)) continue
    // Keeps the order of the candidates. Both composeClass and the filter for resource sources
    // pair snapshots with candidates by index.
    const snapshots = candidates.map(
      ({ pkg, resolution }) =>
        enriched.ofPackage(pkg.id).get(resolution.declaration.domainTypeId) ??
        invariantViolation(`Invariant violation: the type ${resolution.resolved.name} of ${pkg.id} is not compiled`),
    )
    // The dependencies are missing from the key on purpose of reuse alone being decided by the
    // plan: plans are cached per dependencies object, so other dependencies bring another plan and
    // with it a new entry.
    const outcome = cachedComputeWeakChain(classes, [catalog ?? NO_CATALOG, plan, ...snapshots], '', () =>
      composeClass({ plan, candidates, snapshots, dependencies: structure.dependencies, catalog }),
    )
    if (outcome.kind === 'disabled') {
      selection.disable(identity, outcome.source)
      continue
    }
    const { composed, contributions, emitter } = outcome
    // The class is named as the emitter's declaration names the type. If b renames Item to Ware
    // and is elected, the name is Ware, while the identity still carries Item.
    selection.nameByIdentity.set(identity, plan.emitter.resolution.resolved.name)
    selection.emitterByIdentity.set(identity, emitter)
    selection.composedSnapshotByIdentity.set(identity, composed)
    selection.delegatedActionClaimantsByIdentity.set(identity, contributions.claims)
    selection.contributorSourcesByIdentity.set(identity, contributions.contributed)
    // Leaves out the emitter and the declarations that already count as contributors, so no
    // declaration is listed twice. An overlay without members of its own qualifies if its package
    // mounts resources on it.
    const resourceSources = snapshots.filter(
      (snapshot, index) =>
        candidates[index] !== plan.emitter &&
        !contributions.contributed.includes(snapshot) &&
        mountsResources(structure.require(snapshot.packageId), snapshot.id),
    )
    selection.resourceSourcesByIdentity.set(identity, resourceSources)
  }
  // Splits off the helper function, so that just the maps and the warnings go into the result.
  const { disable, ...records } = selection
  return { ...records, identityByDeclaration, identityByPackageLocalName }
}

type ComposedClass =
  | { readonly kind: 'disabled'; readonly source: CompositionSource }
  | {
      readonly kind: 'composed'
      readonly composed: CompiledSnapshot
      readonly contributions: Contributions
      readonly emitter: CanonicalEmitter
    }

/**
 * Candidates and snapshots run in parallel: the same index means the same declaration.
 */
type ClassInputs = {
  readonly plan: CanonicalPlan
  readonly candidates: readonly CanonicalCandidate[]
  /** One for each candidate. */
  readonly snapshots: readonly CompiledSnapshot[]
  readonly dependencies: DependencyFacts
  readonly catalog: Catalog | undefined
}

/**
 * Outlives a single structure: a type whose plan, snapshots and catalog are the same objects as
 * before is not composed again.
 */
const classes = new WeakChainCache<ComposedClass>()

/**
 * Pairs each candidate with its snapshot, looks for conflicts, and then merges what the
 * contributors bring into the elected entry. Conflicts have to be ruled out first, since a
 * disabled type must not reach the composition.
 */
function composeClass({ plan, candidates, snapshots, dependencies, catalog }: ClassInputs): ComposedClass {
  const entries = snapshots.flatMap((snapshot, index): readonly LinkedEntry[] => {
    const candidate = candidates[index]
    return candidate === undefined ? [] : [linkedEntryOf(candidate, snapshot)]
  })
  // A property conflict wins, and the methods are then not examined at all. If a and b clash over
  // both, the source names the properties.
  const source = plan.propertySource ?? CanonicalTypeMethods.of(entries, dependencies).delegatedSource
  if (source !== undefined) return { kind: 'disabled', source }
  // Finds entries by the key of the candidate, which links the candidates named in the plan to
  // their snapshots. A candidate of the plan without an entry breaks an invariant.
  const entryOf = ({ key }: CanonicalCandidate): LinkedEntry =>
    entries.find((entry) => entry.key === key) ??
    invariantViolation('Invariant violation: a class is made of candidates')
  const elected = entryOf(plan.emitter)
  // The claims on overrides are elected among all entries, not just the emitter and its
  // contributors.
  const contributions = gatherContributions(
    elected,
    plan.contributors.map(entryOf),
    plan.properties,
    electOverrideClaims(entries, dependencies),
  )
  const { compositeKey, isSingleEntry } = plan
  const composed = composeElected({ elected: elected.snapshot, contributions, compositeKey, isSingleEntry, catalog })
  const { declaration } = plan.emitter.resolution
  // Lists all candidates, even overlays that add nothing, because the class stands for them too.
  const declarations = candidates.map(({ resolution }) => resolution.declaration)
  return {
    kind: 'composed',
    composed,
    contributions,
    emitter: { emitterPackageId: declaration.packageId, declaration, declarations },
  }
}

/**
 * Makes fresh maps for each run. They are filled while the types are walked through and are handed
 * out as read-only afterwards.
 */
function initializeSelection() {
  const disabledIdentities = new Map<CanonicalTypeNameKey, CompositionSource>()
  const warnings: CanonicalTypeWarning[] = []
  return {
    nameByIdentity: new Map<CanonicalTypeNameKey, DomainTypeName>(),
    emitterByIdentity: new Map<CanonicalTypeNameKey, CanonicalEmitter>(),
    composedSnapshotByIdentity: new Map<CanonicalTypeNameKey, CompiledSnapshot>(),
    delegatedActionClaimantsByIdentity: new Map<CanonicalTypeNameKey, ReadonlyMap<string, DelegatedActionClaim>>(),
    contributorSourcesByIdentity: new Map<CanonicalTypeNameKey, readonly CompiledSnapshot[]>(),
    resourceSourcesByIdentity: new Map<CanonicalTypeNameKey, readonly CompiledSnapshot[]>(),
    disabledIdentities,
    warnings,
    // Reaches the map through the closure and not through "this", so it still works when
    // selectStructuralConflict takes it out of the object.
    disable(identity: CanonicalTypeNameKey, source: CompositionSource): void {
      disabledIdentities.set(identity, source)
    },
  }
}

/** The name is judged first: two names are two classes, whatever their keys are. */
function selectStructuralConflict(
  identity: CanonicalTypeNameKey,
  { nameSource, keySource }: CanonicalPlan,
  { disable, warnings }: ReturnType<typeof initializeSelection>,
): boolean {
  const source = nameSource ?? keySource
  if (source === undefined) return false
  disable(identity, source)
  // Comparing by reference is enough: the source is the name's whenever there is one. With name
  // and key both contested, the warning is canonicalAmbiguity and the key goes unmentioned.
  const kind = source === nameSource ? 'canonicalAmbiguity' : 'compositeKeyContested'
  warnings.push({ kind, identity, causes: source.causes })
  return true
}

/** Whether resources of the package read rows under the declaration, or elements of lists inside them. */
const mountsResources = (pkg: PackageStructure, typeId: DomainTypeId): boolean =>
  effectiveResourceMounts(pkg).some(({ effectiveMountPath }) => {
    // A resource without an effective mount path gives no route and so does not count; neither
    // does a route that is not local.
    const route = effectiveMountPath && MountPath.typeRoute(effectiveMountPath)
    return route?.kind === 'local' && route.typeId === typeId
  })
