/*
 * Gathers what keeps the types of a project structure from being composed: contradictions between
 * the declarations of one type, clashes between single entry and composite key, and declarations
 * that are defective by themselves. The first two start from the candidates and plans of the
 * canonical structure, the last from the raw packages. Results are remembered by the identity of
 * the structure, so a structure must not be changed in place once it has been asked about; a
 * changed project needs a new structure object. A healthy project gives empty lists.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { NO_CATALOG } from '#core/model/compiled-types/enrichment-cache.ts'
import { enrichedTypesOf } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import { collectValidation, type DomainTypeValidation } from '#core/model/domain-types/domain-type-validation.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { canonicalIdentityOf, type IdentityModeConflict } from '#core/model/project/types/canonical-identity.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { getCanonicalStructure } from './canonical-structure.ts'
import type { CompositionSource } from './composition-source.ts'
import { CanonicalTypeMethods, linkedEntryOf } from './methods/canonical-type-methods.ts'

/** The declarations of a type contradict each other, so that the project gives it no class. */
export type TypeCompositionRefusal = { readonly type: PackageTypeKey; readonly source: CompositionSource }

/**
 * Looked up by structure and then by catalog, since the snapshots come from both. A call without a
 * catalog uses NO_CATALOG as its second key and so has a result of its own.
 */
const refusalsOfStructure = new WeakChainCache<readonly TypeCompositionRefusal[]>()

/** All of them, though the first is enough to disable a type. */
export const collectTypeCompositionRefusals = (
  structure: ProjectStructure,
  catalog?: Catalog,
): readonly TypeCompositionRefusal[] =>
  cachedComputeWeakChain(refusalsOfStructure, [structure, catalog ?? NO_CATALOG], '', () => {
    const { candidatesByIdentity, plans } = getCanonicalStructure(structure)
    const enriched = enrichedTypesOf(structure, catalog)
    return Array.from(candidatesByIdentity).flatMap(([identity, { type, candidates }]) => {
      // A candidate without a snapshot is left out here, so delegated actions are compared among
      // the remaining ones. The sources from the plan do not depend on these entries and are still
      // reported.
      const entries = candidates.flatMap((candidate) => {
        const snapshot = enriched.ofPackage(candidate.pkg.id).get(candidate.resolution.declaration.domainTypeId)
        return snapshot === undefined ? [] : [linkedEntryOf(candidate, snapshot)]
      })
      const plan = plans.get(identity)
      const { delegatedSource } = CanonicalTypeMethods.of(entries, structure.dependencies)
      // One type can give up to four refusals: with a contested name and a contested key it
      // appears twice, name first. Callers must not take the list for one entry per type.
      const sources = [plan?.nameSource, plan?.keySource, plan?.propertySource, delegatedSource]
      return sources.flatMap((source) => (source === undefined ? [] : [{ type, source }]))
    })
  })

export type EmittedIdentityModeConflict = {
  readonly type: PackageTypeKey
  readonly conflict: Exclude<IdentityModeConflict, { readonly kind: 'none' }>
}

const conflictsOfStructure = new WeakMap<ProjectStructure, readonly EmittedIdentityModeConflict[]>()

/** Types that are a single entry and have a composite key. */
export const collectEmittedIdentityModeConflicts = (
  structure: ProjectStructure,
): readonly EmittedIdentityModeConflict[] =>
  cachedCompute(conflictsOfStructure, structure, () =>
    Array.from(getCanonicalStructure(structure).candidatesByIdentity.values()).flatMap(({ type }) => {
      const { modeConflict: conflict } = canonicalIdentityOf(structure, type)
      // Dropping the kind 'none' also narrows the conflict to what EmittedIdentityModeConflict
      // admits.
      return conflict.kind === 'none' ? [] : [{ type, conflict }]
    }),
  )

/** A declaration that contradicts itself, so that no type can be made from it. */
type DeclarationDefectRefusal = {
  readonly declaration: PackageTypeKey
  readonly validation: DomainTypeValidation
}

/**
 * Kept by the type object rather than the structure, so a new structure that still holds the same
 * DomainType object reuses its validation.
 */
const validationOfType = new WeakMap<DomainType, DomainTypeValidation>()
const defectsOfStructure = new WeakMap<ProjectStructure, readonly DeclarationDefectRefusal[]>()

export const collectDeclarationDefectRefusals = (structure: ProjectStructure): readonly DeclarationDefectRefusal[] =>
  cachedCompute(defectsOfStructure, structure, () =>
    structure.toArray().flatMap(({ id: packageId, domainTypes }) =>
      Array.from(domainTypes).flatMap((type) => {
        const validation = cachedCompute(validationOfType, type, collectValidation)
        // The validation goes along with the refusal, so that a caller can tell the defects
        // without validating again.
        return validation.hasDefects ? [{ declaration: { packageId, domainTypeId: type.id }, validation }] : []
      }),
    ),
  )
