import { CompositeKeyOrigin, IdentitySpec } from '#core/model/domain-types/identity/identity-spec.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { IdentityModeConflict } from '#core/model/project/types/canonical-identity.ts'
import { isTypeResolutionOperable } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { CanonicalContext } from './canonical-context.ts'
import { getCanonicalStructure, identityOfDeclaration } from './canonical-structure.ts'
import type { CompositionSource } from './composition-source.ts'
import { CanonicalTypeMethods } from './methods/canonical-type-methods.ts'

/** What the declarations of a type contradict each other about; absent where they agree. */
export type TypeCompositionSources = {
  readonly name?: CompositionSource
  readonly key?: CompositionSource
  readonly delegated?: CompositionSource
  readonly property?: CompositionSource
}

/** All of them, though the first is enough to disable the type. */
export function sourcesForType(
  { structure, snapshotReader }: Pick<CanonicalContext, 'structure' | 'snapshotReader'>,
  project: Project,
  type: PackageTypeKey,
): TypeCompositionSources {
  const identity = identityOfDeclaration(structure, type)
  const plan = identity && structure.plans.get(identity)
  const root = identity && structure.candidatesByIdentity.get(identity)?.type
  if (plan === undefined || root === undefined) return {}
  return {
    name: plan.nameSource,
    key: plan.keySource,
    delegated: CanonicalTypeMethods.ofType({ project, snapshotReader }, root).delegatedSource,
    property: plan.propertySource,
  }
}

export type ContestedKeyClaim = {
  readonly source: CompositionSource
  /** In the order of the claims. */
  readonly claimants: readonly Package[]
}

/** Nothing unless the declaration itself is one of several that decide the composite key of its type. */
export function contestedCompositeKeyClaim(
  project: Project,
  pkg: Package,
  typeId: DomainTypeId,
): ContestedKeyClaim | undefined {
  const resolution = project.typeIndex.resolvedTypeInPackage(pkg, typeId)
  if (resolution?.canonicalType === undefined) return undefined
  const { canonicalType, declaration, resolved } = resolution
  if (!CompositeKeyOrigin.isClaimed(resolved.identity.compositeKeyOrigin)) return undefined
  const source = structuralCompositeKeySourceForType(project, canonicalType)
  if (source?.kind !== 'contestedCompositeKey') return undefined
  if (!source.causes.some((cause) => PackageTypeKey.equals(cause, declaration))) return undefined
  const claimants = source.causes.map(
    ({ packageId }) =>
      project.getPackage(packageId) ?? invariantViolation('Contested key declaration package is missing'),
  )
  return { source, claimants }
}

export function structuralCompositeKeySourceForType(
  project: Project,
  type: PackageTypeKey,
): CompositionSource | undefined {
  const structure = getCanonicalStructure(project.structure)
  const identity = identityOfDeclaration(structure, type)
  return identity && structure.plans.get(identity)?.keySource
}

/** Nothing unless this very declaration makes the type a single entry that has a composite key. */
export function introducedModeConflictForDeclaration(
  project: Project,
  pkg: Package,
  typeId: DomainTypeId,
): Extract<IdentityModeConflict, { readonly kind: 'introduced' }> | undefined {
  const resolution = project.typeIndex.resolvedTypeInPackage(pkg, typeId)
  if (resolution?.canonicalType === undefined) return undefined
  const { singleEntry, compositeKey } = IdentitySpec.authored(resolution.domainType)
  if (!singleEntry && compositeKey === undefined) return undefined
  const { modeConflict } = project.typeIndex.typeIdentity(resolution.canonicalType)
  if (modeConflict.kind !== 'introduced') return undefined
  const isIntroducing = modeConflict.introducing.some(({ declaration }) =>
    PackageTypeKey.equals(declaration, resolution.declaration),
  )
  return isIntroducing ? modeConflict : undefined
}

/** Why an overlay shows nothing. */
export type InvalidOverlayKind =
  /** The package no longer reads the package of the source. */
  'orphaned' | 'unresolved'

export const detectInvalidOverlayTypes = (
  pkg: Package,
  project: Project,
): ReadonlyMap<DomainTypeId, InvalidOverlayKind> =>
  new Map(
    pkg.domainTypes.getOverlayTypes().flatMap(({ id, source }): readonly [DomainTypeId, InvalidOverlayKind][] => {
      if (!project.dependencyGraph.readsDependency(pkg, source.packageId)) return [[id, 'orphaned']]
      const resolution = project.typeIndex.resolvedTypeInPackage(pkg, id)
      return resolution !== undefined && isTypeResolutionOperable(resolution) ? [] : [[id, 'unresolved']]
    }),
  )
