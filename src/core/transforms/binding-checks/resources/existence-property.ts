import { resolveUserDataMountContext } from '#core/model/bound-resources/user-data-mounts.ts'
import { resolveDiagnosticMountLabel } from '#core/model/canonical-types/mount-labels.ts'
import {
  type PackageReadScope,
  resolveMountPathToPropertyContext,
} from '#core/model/compiled-types/package-read-scope.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { ExistencePropertyIssue } from '#core/transforms/binding-checks/binding-warnings.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

/** Whether a property can tell if the player has the record. */
export function evaluateExistencePropertyIssue(
  resource: UserDataResource,
  propertyId: PropertyId,
  scope: PackageReadScope,
): ExistencePropertyIssue | undefined {
  const { effectiveTypeMount: mount } = resolveUserDataMountContext(scope.pkg.structure, resource)
  if (mount === undefined) return { kind: 'mountMissing' }
  const context = resolveMountPathToPropertyContext(scope, mount)
  if (context === undefined) return { kind: 'mountUnresolved', mount: resolveDiagnosticMountLabel(mount, scope) }
  const property = context.effectiveProperties.byId.get(propertyId)
  if (property === undefined) return { kind: 'propertyNotFound' }
  return PropertyType.isBoolPrimitive(property.type)
    ? undefined
    : { kind: 'propertyNotBool', propertyName: property.name }
}
