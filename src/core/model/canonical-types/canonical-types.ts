import type { Catalog } from '#core/catalog/catalog.ts'
import { effectiveResourceMounts } from '#core/model/bound-resources/effective-mounts.ts'
import type { CompiledSnapshot, CompiledSnapshots } from '#core/model/compiled-types/compiled-snapshot.ts'
import { NO_CATALOG } from '#core/model/compiled-types/enrichment-cache.ts'
import { enrichedTypesOf } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { DependencyFacts } from '#core/model/project/dependency-facts.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { composeElected } from './canonical-composition.ts'
import {
  type CanonicalCandidates,
  type CanonicalLookups,
  type CanonicalPlan,
  type CanonicalStructure,
  getCanonicalStructure,
} from './canonical-structure.ts'
import { CanonicalTypeMethods, linkedEntryOf } from './canonical-type-methods.ts'
import type { CanonicalTypeNameKey } from './canonical-type-name.ts'
import type { CompositionSource } from './composition-source.ts'
import { electOverrideClaims, type LinkedEntry } from './delegated-action-claims.ts'
import { type DelegatedActionClaim, gatherContributions } from './delegated-action-contributions.ts'
import type { CanonicalCandidate } from './emitter-election.ts'

/** The package that generates the class of a type. */
export type CanonicalEmitter = {
  readonly emitterPackageId: PackageId
  /** The declaration that gives the class. */
  readonly declaration: PackageTypeKey
  /** All for which the class stands. */
  readonly declarations: readonly PackageTypeKey[]
}

export type CanonicalTypeWarning = {
  readonly kind: 'canonicalAmbiguity' | 'compositeKeyContested'
  readonly identity: CanonicalTypeNameKey
  readonly causes: readonly PackageTypeKey[]
}

type ByIdentity<T> = ReadonlyMap<CanonicalTypeNameKey, T>

/** Which classes the types of a project get. Follows from no row. */
export type CanonicalTypes = CanonicalLookups & {
  readonly nameByIdentity: ByIdentity<DomainTypeName>
  readonly emitterByIdentity: ByIdentity<CanonicalEmitter>
  readonly composedSnapshotByIdentity: ByIdentity<CompiledSnapshot>
  /** By the stable keys of the actions. */
  readonly delegatedActionClaimantsByIdentity: ByIdentity<ReadonlyMap<string, DelegatedActionClaim>>
  /** Declarations that add properties or actions to the class. */
  readonly contributorSourcesByIdentity: ByIdentity<readonly CompiledSnapshot[]>
  /** Further declarations on which resources are mounted. */
  readonly resourceSourcesByIdentity: ByIdentity<readonly CompiledSnapshot[]>
  readonly disabledIdentities: ByIdentity<CompositionSource>
  readonly warnings: readonly CanonicalTypeWarning[]
}

type SnapshotsOfPackage = (packageId: PackageId) => CompiledSnapshots

const typesOfStructure = new WeakChainCache<CanonicalTypes>()

/** The same object for all revisions that differ in rows alone. */
export const canonicalTypesOf = (structure: ProjectStructure, catalog?: Catalog): CanonicalTypes =>
  cachedComputeWeakChain(typesOfStructure, [structure, catalog ?? NO_CATALOG], '', () => {
    const enriched = enrichedTypesOf(structure, catalog)
    return selectCanonicalTypes({
      structure: getCanonicalStructure(structure),
      snapshotsOf: (packageId) => enriched.ofPackage(packageId),
      dependencies: structure.dependencies,
      catalog,
    })
  })

type SelectionInputs = {
  readonly structure: CanonicalStructure
  readonly snapshotsOf: SnapshotsOfPackage
  readonly dependencies: DependencyFacts
  readonly catalog: Catalog | undefined
}

export function selectCanonicalTypes({
  structure,
  snapshotsOf,
  dependencies,
  catalog,
}: SelectionInputs): CanonicalTypes {
  const selection = initializeSelection()
  const linked = ({ pkg, key, ancestors, domainType }: CanonicalCandidate): LinkedEntry =>
    linkedEntryOf(
      { pkg, key, ancestors },
      snapshotsOf(pkg.id).get(domainType.id) ??
        invariantViolation(`Invariant violation: the type ${pkg.id}/${domainType.id} is not compiled`),
    )
  for (const [identity, { candidates }] of structure.candidatesByIdentity) {
    const plan = structure.plans.get(identity)
    if (plan === undefined || selectStructuralConflict(identity, plan, selection)) continue
    const entries = new Map(candidates.map((candidate) => [candidate, linked(candidate)]))
    const { delegatedSource } = CanonicalTypeMethods.of([...entries.values()], dependencies)
    const source = plan.propertySource ?? delegatedSource
    if (source !== undefined) {
      selection.disable(identity, source)
      continue
    }
    const { emitter } = plan
    const others = plan.contributors.map(linked)
    const elected = linked(emitter)
    const elections = electOverrideClaims([...entries.values()], dependencies)
    const contributions = gatherContributions(elected, others, plan.properties, elections)
    const { compositeKey, isSingleEntry } = plan
    const composition = { elected: elected.snapshot, contributions, compositeKey, isSingleEntry, catalog }
    selection.nameByIdentity.set(identity, emitter.resolution.resolved.name)
    selection.emitterByIdentity.set(identity, emitterOf(emitter, candidates))
    selection.composedSnapshotByIdentity.set(identity, composeElected(composition))
    selection.delegatedActionClaimantsByIdentity.set(identity, contributions.claims)
    selection.contributorSourcesByIdentity.set(identity, contributions.contributed)
    const known = new Set([elected.snapshot, ...contributions.contributed])
    selection.resourceSourcesByIdentity.set(
      identity,
      candidates
        .filter(mountsResources)
        .flatMap((candidate) => entries.get(candidate)?.snapshot ?? [])
        .filter((snapshot) => !known.has(snapshot)),
    )
  }
  const { disable, ...records } = selection
  const { identityByDeclaration, identityByPackageLocalName } = structure
  return { ...records, identityByDeclaration, identityByPackageLocalName }
}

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
  const kind = source === nameSource ? 'canonicalAmbiguity' : 'compositeKeyContested'
  warnings.push({ kind, identity, causes: source.causes })
  return true
}

const emitterOf = (
  { resolution: { declaration } }: CanonicalCandidate,
  candidates: CanonicalCandidates['candidates'],
): CanonicalEmitter => ({
  emitterPackageId: declaration.packageId,
  declaration,
  declarations: candidates.map(({ resolution }) => resolution.declaration),
})

/** Whether resources of the package read rows under the declaration, or elements of lists inside them. */
const mountsResources = ({ pkg, domainType }: CanonicalCandidate): boolean =>
  effectiveResourceMounts(pkg).some(({ effectiveMountPath }) => {
    const route = effectiveMountPath && MountPath.typeRoute(effectiveMountPath)
    return route?.kind === 'local' && route.typeId === domainType.id
  })
