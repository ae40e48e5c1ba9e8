/*
 * Gathers what is wrong with the types a package declares and turns it into faults, independent of
 * any rows. For each type it joins defects of the declaration, issues from the compiled snapshot,
 * composition issues, unfinished or unreachable property types, lists without keys and unbound
 * hints. Issues and definition errors become errors, a missing order property a warning and an
 * unbound hint a notice. The result is cached per package for the pair of project structure and
 * catalog, so every check called from here may depend on nothing else that changes.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { collectDeclarationDefectRefusals } from '#core/model/canonical-types/composition-refusals.ts'
import { CanonicalTypeMethods } from '#core/model/canonical-types/methods/canonical-type-methods.ts'
import { ownedInlineElementDelegatedActions } from '#core/model/canonical-types/methods/owned-inline-actions.ts'
import { diagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { CompiledSnapshot, CompiledSnapshotDiagnostic } from '#core/model/compiled-types/compiled-snapshot.ts'
import { isBlockingDelegatedActionDiagnostic } from '#core/model/compiled-types/delegated-actions/delegated-action-diagnostics.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import { classifySortKey } from '#core/model/domain-types/properties/held-properties.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { validateCompositeKeyResolvability } from '#core/rows/identity/keys/composite-key-resolvability.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { Result } from '#core/values/result.ts'
import { labelCompositeKeyIssue } from './composite-key-issues.ts'
import { compositionIssuesOf } from './composition-issues.ts'
import { unkeyedListsOf } from './list-keys.ts'
import { type PropertyDefinitionError, typeDefinitionErrorOf, unreachableTargetsOf } from './type-definition-errors.ts'
import type { TypeIssue } from './type-issues.ts'
import { detectUnboundBindingHintProperties } from './unbound-hints.ts'

/**
 * Unlike the faults of rows, these are not keyed by row collections. A check that reads rows would
 * keep giving its old answer after an edit that leaves structure and catalog as they are.
 */
const faultsOfPackages = new WeakChainCache<readonly Fault[]>()

/** What is wrong with the types of a package, whatever rows there are. */
export function typeFaults({ bound, catalog }: CheckedPackage): readonly Fault[] {
  const { pkg, project } = bound
  // Leaves before the cache and the snapshots are touched, as there is no type a fault could be
  // told at.
  if (pkg.domainTypes.isEmpty) return NO_FAULTS
  return cachedComputeWeakChain(faultsOfPackages, [project.structure, catalog], pkg.id, () => {
    const snapshots = projectSnapshotReaderFor(project, catalog).getCompiledSnapshots(pkg)
    // Evaluated once for the whole package, and the outcome is a Result: on failure no type gets
    // hint notices, and the end of this function tells of the failure instead.
    const unbound = detectUnboundBindingHintProperties(bound, catalog)
    const ofTypes = Array.from(pkg.domainTypes).flatMap((type) => {
      const subject = { kind: 'domainType', packageId: pkg.id, domainTypeId: type.id } as const
      const declaration = { packageId: pkg.id, domainTypeId: type.id }
      // A type may have no snapshot. It then skips the snapshot issues and the order check, but
      // its defects, composition and definitions are still checked.
      const snapshot = snapshots.get(type.id)
      const issues = [
        ...defectIssues(declaration, type, project),
        ...(snapshot === undefined ? [] : snapshotIssues(snapshot, { bound, catalog })),
        ...compositionIssuesOf({ project, catalog, declaration }),
      ]
      // One type can give faults of several families. Unkeyed lists go with the definition errors
      // because both name the property at which they are told.
      return [
        ...issues.map((source): Fault => ({ family: 'typeIssue', subject, tier: 'error', source })),
        ...(snapshot !== undefined && lacksOrder(type, snapshot)
          ? [
              {
                family: 'typeIssue',
                subject,
                tier: 'warning',
                source: { kind: 'orderPropertyMissing' },
              } satisfies Fault,
            ]
          : []),
        ...[...definitionErrors(type, bound), ...unkeyedListsOf(project, declaration)].map(
          (source): Fault => ({ family: 'typeDefinition', subject, tier: 'error', source }),
        ),
        ...(Result.valueOrUndefined(unbound)?.get(type.id) ?? []).map(
          // Types are made before the resources that read them.
          (source): Fault => ({ family: 'unboundHint', subject, tier: 'notice', source }),
        ),
      ]
    })
    // A failed evaluation takes nothing from the faults found so far; it adds one uncounted
    // warning at the package, whose subject names no type.
    if (unbound.kind === 'success') return ofTypes
    const source = { kind: 'unboundBindingHintEvaluationFailure', counted: false, error: unbound.error } as const
    return [...ofTypes, { family: 'package', subject: { kind: 'package', packageId: pkg.id }, tier: 'warning', source }]
  })
}

/** Its rows are shown by their ids instead. */
const lacksOrder = ({ sort }: DomainType, { resolved }: CompiledSnapshot): boolean =>
  sort.kind === 'property' && classifySortKey(resolved.effectiveProperties, sort.propertyId) === 'missing'

function defectIssues(declaration: PackageTypeKey, type: DomainType, { structure }: Project): readonly TypeIssue[] {
  // The refusals cover the whole project structure, so the one for this declaration has to be
  // picked out by package and type id together.
  const defect = collectDeclarationDefectRefusals(structure).find((refusal) =>
    PackageTypeKey.equals(refusal.declaration, declaration),
  )
  if (defect === undefined) return []
  const { propertyErrors, identityConflict, compositeKey, inlineSchemaDiagnostics } = defect.validation
  // What is wrong with a single member of the key is told with where it leads.
  const keyErrors = compositeKey.flatMap(({ kind, errors }) => (kind === 'shape' ? errors : []))
  // The identity conflict is a single optional value while the others are lists, so it is wrapped
  // to join them.
  const errors = [...propertyErrors, ...(identityConflict === undefined ? [] : [identityConflict]), ...keyErrors]
  return [
    ...errors.map((error): TypeIssue => {
      const name = 'propertyName' in error ? error.propertyName : undefined
      // Of several with one name the first one keeps it.
      const property = type.declared.toArray().findLast((declared) => declared.name === name)
      // Errors name a property, but a name need not be unique. With the properties Level, Cost and
      // Level, an error about Level gets the id of the third. An error that carries no property
      // name matches nothing and passes unchanged.
      const named = property === undefined ? error : { ...error, propertyId: property.id }
      return { kind: 'authoredTypeInvalid', error: named }
    }),
    ...inlineSchemaDiagnostics.map(({ propertyPath, propertyNames, cause: error }) => ({
      kind: 'inlineElementSchemaInvalid' as const,
      hostType: declaration,
      declaringHost: declaration,
      hostName: type.name,
      propertyPath,
      propertyNames,
      error,
    })),
  ]
}

/** What the type takes over is told at the declaration that states it. */
function snapshotIssues(snapshot: CompiledSnapshot, { bound, catalog }: CheckedPackage): readonly TypeIssue[] {
  const { name } = snapshot.resolved
  // A diagnostic that is to be told elsewhere comes back as undefined, which the fallback to an
  // empty list drops.
  return [
    ...snapshot.diagnostics.flatMap((diagnostic) => diagnosticIssue(diagnostic, snapshot, bound) ?? []),
    ...ownedInlineElementDelegatedActions(bound, snapshot, catalog).flatMap(
      ({ coordinate: { propertyPath }, propertyNames, diagnostics }) =>
        diagnostics.filter(isBlockingDelegatedActionDiagnostic).map((diagnostic) => ({
          kind: 'inlineElementDelegatedActionBlocking' as const,
          typeName: name,
          propertyPath,
          propertyNames,
          diagnostic,
        })),
    ),
    ...keyIssues(snapshot, bound),
    ...takenMethodNames(snapshot, { project: bound.project, catalog }),
  ]
}

function takenMethodNames(
  { canonicalType, resolved, resolvedDelegatedActions }: CompiledSnapshot,
  { project, catalog }: { readonly project: Project; readonly catalog: Catalog },
): readonly TypeIssue[] {
  // Collisions are looked for only when the type has a canonical type and at least one resolved
  // delegated action; otherwise no methods are gathered.
  if (canonicalType === undefined || resolvedDelegatedActions.length === 0) return []
  const snapshotReader = projectSnapshotReaderFor(project, catalog)
  // The methods are gathered for the canonical type, which several declarations can share, so the
  // collisions are narrowed to the host of this snapshot.
  return CanonicalTypeMethods.ofType({ project, snapshotReader }, canonicalType)
    .collisionsOf(resolved.host)
    .map((diagnostic) => ({ kind: 'delegatedActionBlocking', diagnostic }))
}

/**
 * Gives undefined when the diagnostic belongs to another declaration than the one the snapshot is
 * for.
 */
function diagnosticIssue(
  diagnostic: CompiledSnapshotDiagnostic,
  { resolved }: CompiledSnapshot,
  { project }: ProjectPackage,
): TypeIssue | undefined {
  switch (diagnostic.code) {
    case 'unresolved': {
      const { cause, sourcePackageId, sourceTypeId } = diagnostic
      // The source package itself may be absent. Then just the type id can be told; with the
      // package at hand, the label is looked up there.
      const source = project.getPackage(sourcePackageId)
      return {
        kind: 'overlaySourceUnresolved',
        cause,
        sourcePackage: project.possiblyAbsentPackageRef(sourcePackageId),
        sourceType:
          source === undefined
            ? { kind: 'unresolved', typeId: sourceTypeId }
            : diagnosticTypeLabel(source, sourceTypeId, project),
      }
    }
    case 'duplicateCanonicalOverlay':
      return { kind: 'authoredTypeInvalid', error: diagnostic.conflict }
    case 'propertyIdConflict':
      // The conflict is told only where the declaration that hosts it is this one, so other
      // declarations whose snapshots carry it don't repeat it.
      return PackageTypeKey.equals(diagnostic.hostDeclaration, resolved.host)
        ? { kind: 'propertyIdConflict', diagnostic }
        : undefined
    // Every code without a case above is told as a blocking delegated action, so a new diagnostic
    // about something else needs its own case.
    default:
      return { kind: 'delegatedActionBlocking', diagnostic }
  }
}

function keyIssues({ canonicalType, resolved }: CompiledSnapshot, bound: ProjectPackage): readonly TypeIssue[] {
  // A key that the type takes over, or doesn't have, is not checked here; only one authored at
  // this declaration is.
  if (resolved.identity.compositeKeyOrigin !== 'authored') return []
  const lookup = bound.createRefTargetIdentityLookup()
  return validateCompositeKeyResolvability({ target: { canonicalType, resolved }, lookup }).map((issue) =>
    labelCompositeKeyIssue(issue, bound.project),
  )
}

/**
 * Unfinished types are told in any case, unreachable targets only when no package in the
 * dependency closure misses a dependency. If A depends on B and B lacks C, an empty enum in A is
 * still an error, but a target that A cannot reach is held back.
 */
function definitionErrors(type: DomainType, { pkg, project }: ProjectPackage): readonly PropertyDefinitionError[] {
  // A package that is missing for now may have the type.
  const isComplete = !project.structure.dependencies.missingDependencies.some(({ dependentId }) =>
    project.structure.dependencies.closureIncludes(pkg.id, dependentId),
  )
  return type.declared.toArray().flatMap((property) => {
    // This gives at most one error for a property, the first one found, while unreachable targets
    // give one for each member concerned. An inline property with two unset members and two
    // unreachable ones therefore yields three errors.
    const unfinished = typeDefinitionErrorOf(property.type)
    const errors = [
      ...(unfinished === undefined ? [] : [unfinished]),
      ...(isComplete ? unreachableTargetsOf(property, { project, packageId: pkg.id }) : []),
    ]
    // Id and name are those of the outermost property, also when the error lies in a member of its
    // inline elements; the member is found through the member path.
    return errors.map((error) => ({ ...error, propertyId: property.id, propertyName: property.name }))
  })
}
