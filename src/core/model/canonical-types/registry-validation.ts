import { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import type { CanonicalContext, ProjectSnapshotIndex, SnapshotsByName } from './canonical-context.ts'
import { identityOfDeclaration } from './canonical-structure.ts'
import { CanonicalTypeNameKey, PackageLocalNameKey } from './canonical-type-name.ts'
import type { CanonicalTypeRegistry } from './canonical-type-registry.ts'
import type { CanonicalTypes } from './canonical-types.ts'
import type { CompositionSource } from './composition-source.ts'

/** Types that get no class, sorted. */
export type CanonicalTypesRefused = { readonly disabledIdentities: readonly CanonicalTypeNameKey[] }

/** Whether every type of the project gets a class. */
export const validateCanonicalContext = ({ registry, index }: CanonicalContext): Result<void, CanonicalTypesRefused> =>
  validateCanonicalTypeRegistry(registry.types, index)

export function validateCanonicalTypeRegistry(
  types: CanonicalTypes,
  index: ProjectSnapshotIndex,
): Result<void, CanonicalTypesRefused> {
  const refused = new Set(types.warnings.map(({ identity }) => identity))
  const named = lookupIdentities(types)
  for (const identity of named) {
    if (types.disabledIdentities.has(identity)) continue
    if (!types.emitterByIdentity.has(identity)) identityRecordsDisagree('identityEmitterMissing', identity)
    if (!types.nameByIdentity.has(identity)) identityRecordsDisagree('identityNameMissing', identity)
  }
  for (const identity of [...types.emitterByIdentity.keys(), ...types.nameByIdentity.keys()]) {
    if (!named.has(identity)) identityRecordsDisagree('identityLookupMissing', identity)
  }
  for (const [packageId, snapshots] of index.snapshotsByPackage) {
    for (const snapshot of snapshots.values()) {
      const disabled = validateGenerationSnapshotLookup(types, packageId, snapshot)
      if (disabled !== undefined) refused.add(disabled)
    }
  }
  if (refused.size === 0) return Result.success(undefined)
  return Result.failure({ disabledIdentities: [...refused].sort(byFormat) })
}

/** The type of the declaration when it gets no class. Broken sources and types out of scope are told elsewhere. */
export function validateGenerationSnapshotLookup(
  types: CanonicalTypes,
  packageId: PackageId,
  snapshot: CompiledSnapshot,
): CanonicalTypeNameKey | undefined {
  const { name } = snapshot.resolved
  const identity = types.identityByPackageLocalName.get(PackageLocalNameKey.fromParts(packageId, name))
  const declared = identityOfDeclaration(types, { packageId, domainTypeId: snapshot.id })
  if (!CompiledSnapshot.isSourceOperable(snapshot) || (identity === undefined && declared === undefined)) {
    return undefined
  }
  if (identity === undefined) return registryRecordsDisagree('viewIdentityMissing', packageId, name)
  if (types.disabledIdentities.has(identity)) return identity
  if (declared === undefined) return registryRecordsDisagree('viewDeclarationIdentityMissing', packageId, name)
  if (declared !== identity) return registryRecordsDisagree('viewIdentityAxesDisagree', packageId, name)
  if (!types.nameByIdentity.has(identity)) return registryRecordsDisagree('viewNameMissing', packageId, name)
  if (!types.emitterByIdentity.has(identity)) return registryRecordsDisagree('viewEmitterMissing', packageId, name)
  return undefined
}

const identityRecordsDisagree = (code: string, identity: CanonicalTypeNameKey): never =>
  invariantViolation(`Invariant violation: ${code} for type '${CanonicalTypeNameKey.format(identity)}'`)

const registryRecordsDisagree = (code: string, packageId: PackageId, typeName: DomainTypeName): never =>
  invariantViolation(`Invariant violation: ${code} for type '${typeName}' of package '${packageId}'`)

const lookupIdentities = ({
  identityByDeclaration,
  identityByPackageLocalName,
}: CanonicalTypes): ReadonlySet<CanonicalTypeNameKey> =>
  new Set([
    ...identityByPackageLocalName.values(),
    ...Array.from(identityByDeclaration.values()).flatMap((identities) => [...identities.values()]),
  ])

const byFormat = (a: CanonicalTypeNameKey, b: CanonicalTypeNameKey): number =>
  compareIdentifierOrdinal(CanonicalTypeNameKey.format(a), CanonicalTypeNameKey.format(b))

export type ForecastScope = {
  readonly state: CanonicalTypes
  readonly input: { readonly snapshotsByPackage: ReadonlyMap<PackageId, SnapshotsByName> }
}

/** What can be generated as long as some types get no class: all that has nothing to do with these. */
export function forecastCanonicalScope({ registry, index }: CanonicalContext): {
  readonly registry: CanonicalTypeRegistry
  readonly snapshotsByPackage: ReadonlyMap<PackageId, SnapshotsByName>
} {
  const { state, input } = forecastScopeState(registry.types, index)
  return { registry: registry.withTypes(state), snapshotsByPackage: input.snapshotsByPackage }
}

export function forecastScopeState(types: CanonicalTypes, index: ProjectSnapshotIndex): ForecastScope {
  const isKept = (identity: CanonicalTypeNameKey) => !types.disabledIdentities.has(identity)
  const ofKept = <T>(answers: ReadonlyMap<CanonicalTypeNameKey, T>) => filterMap(answers, (_, key) => isKept(key))
  const identityByPackageLocalName = filterMap(types.identityByPackageLocalName, isKept)
  const state: CanonicalTypes = {
    nameByIdentity: ofKept(types.nameByIdentity),
    emitterByIdentity: ofKept(types.emitterByIdentity),
    composedSnapshotByIdentity: ofKept(types.composedSnapshotByIdentity),
    delegatedActionClaimantsByIdentity: ofKept(types.delegatedActionClaimantsByIdentity),
    contributorSourcesByIdentity: ofKept(types.contributorSourcesByIdentity),
    resourceSourcesByIdentity: ofKept(types.resourceSourcesByIdentity),
    disabledIdentities: new Map(),
    identityByDeclaration: new Map(
      Array.from(types.identityByDeclaration, ([packageId, identities]) => [packageId, filterMap(identities, isKept)]),
    ),
    identityByPackageLocalName,
    warnings: [],
  }
  const snapshotsByPackage = new Map(
    Array.from(index.snapshotsByPackage, ([packageId, snapshots]) => [
      packageId,
      filterMap(
        snapshots,
        (snapshot, name) =>
          CompiledSnapshot.isSourceOperable(snapshot) &&
          identityByPackageLocalName.has(PackageLocalNameKey.fromParts(packageId, name)),
      ),
    ]),
  )
  return { state, input: { snapshotsByPackage } }
}

const filterMap = <K, V>(map: ReadonlyMap<K, V>, keep: (value: V, key: K) => boolean): ReadonlyMap<K, V> =>
  new Map(Array.from(map).filter(([key, value]) => keep(value, key)))

/** A type that gets no class, as messages name it. */
export type DisabledCompositionTarget = {
  readonly source: CompositionSource
  readonly typeName: DomainTypeName
  /** Another target has the same name. */
  readonly distinguishById: boolean
}

/** One for each source, in the order in which they are met. */
export function collectDisabledCompositionTargets(
  registry: CanonicalTypeRegistry,
  refused: readonly CanonicalTypeNameKey[],
): readonly DisabledCompositionTarget[] {
  const nameBySource = new Map<CompositionSource, DomainTypeName>()
  for (const identity of refused) {
    const source =
      registry.disabledCompositionOf(identity) ?? invariantViolation('refused identity has no composition source')
    if (!nameBySource.has(source)) nameBySource.set(source, CanonicalTypeNameKey.parts(identity).typeName)
  }
  const sourcesByName = Map.groupBy(nameBySource, ([, typeName]) => typeName)
  return Array.from(nameBySource, ([source, typeName]) => ({
    source,
    typeName,
    distinguishById: (sourcesByName.get(typeName)?.length ?? 0) > 1,
  }))
}
