/*
 * Finds the declaration under which a package writes rows of a type, and words the errors for when
 * that does not work. A failed resolution is translated case by case into an application error.
 * The readiness check and the error for an unknown property stand apart, so that code which
 * already has a context can use them without resolving again.
 */
import { resolveRowTypeInScope } from '#core/editing/grid/commands/grid-scope.ts'
import type { InstanceDefinitionScope } from '#core/editing/grid/grid-payload.ts'
import { projectCanonicalTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { InstanceTypeContext, UnresolvedInstanceType } from '#core/rows/identity/instance-type-resolution.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'

/** The declaration by which the edited package reads and writes rows of the type. */
export function rowTypeForUpdate(
  scope: InstanceDefinitionScope,
  type: PackageTypeKey,
): Result<InstanceTypeContext, ApplicationError> {
  const { pkg } = requirePackage(scope.project, scope.packageId)
  const resolution = resolveRowTypeInScope(pkg, type, scope)
  return resolution.kind === 'resolved'
    ? Result.success(resolution.context)
    : Result.failure(toRowTypeResolutionError(resolution, scope))
}

/**
 * The scope's definition may be absent, so the errors that do not need it take their type from the
 * failure itself.
 */
function toRowTypeResolutionError(
  failure: UnresolvedInstanceType,
  { project, definition }: Pick<InstanceDefinitionScope, 'project' | 'definition'>,
): ApplicationError {
  switch (failure.kind) {
    case 'canonicalOwnerMissing':
      return ApplicationError.notFound('DomainType', failure.type.domainTypeId)
    case 'definitionMissing':
      return ApplicationError.notFound('DomainType', failure.definition.domainTypeId)
    case 'definitionMismatch':
    case 'definitionAmbiguous': {
      const domainType = definition?.domainType
      const resolved = definition && project.typeIndex.resolvedTypeInPackage(definition.pkg, definition.domainType.id)
      // A mismatch counts as a dependency problem only if the edited definition is an overlay for
      // which the index gives no canonical type. The error then names the package that the overlay
      // points to directly. In the other cases, an overlay with a canonical type included, the
      // name is reported as ambiguous.
      if (failure.kind === 'definitionMismatch' && domainType?.kind === 'overlay' && !resolved?.canonicalType) {
        return ApplicationError.dependencyResolutionFailed({
          firstHopPackageId: domainType.source.packageId,
          typeLabel: { kind: 'resolved', name: domainType.name },
        })
      }
      return ApplicationError.ambiguousTypeName({
        typeLabel: projectCanonicalTypeLabel(project, failure.type.domainTypeId),
      })
    }
    // Makes the compiler complain when a new kind of failure has no case here.
    default:
      return assertNever(failure)
  }
}

/** Nothing when rows can be written under the declaration. */
export const sourceReadinessError = ({ snapshot, definitionRef }: InstanceTypeContext): ApplicationError | undefined =>
  CompiledSnapshot.isSourceOperable(snapshot)
    ? undefined
    : ApplicationError.unresolvedImport({ typeLabel: { kind: 'resolved', name: definitionRef.typeName } })

/**
 * Takes plain text, because a caller may have a property name that matched nothing and so never
 * became an id.
 */
export const unknownEditedPropertyError = (propertyId: string): ApplicationError =>
  ApplicationError.notFound('Property', propertyId)
