import type { BinderDraft } from '#codegen/binders/context/binder-data.ts'
import type { TypeToPlan } from '#codegen/binders/context/type-to-plan.ts'
import type { FailurePlace } from '#codegen/components/planning/generation-scope.ts'
import type { NamedProperty } from '#core/rows/checks/cell-causes.ts'
import type { BinderWarning } from '#core/validation/generated-code/binder-warnings.ts'
import { subjectOfResource } from '#core/validation/resources/resource-tree-checks.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { lowerFirst } from '#core/values/names/letter-case.ts'
import { subjectOfType } from './owner-subjects.ts'
import type { PackageWarning } from './package-plans.ts'

/** What authors should know of the binder of a type, also when there is none. Of a refused one the refusal tells. */
export function binderWarnings(packageId: PackageId, { type, result }: BinderDraft): readonly PackageWarning[] {
  const warnings = result.kind === 'ok' ? result.data.warnings : result.kind === 'skip' ? result.warnings : []
  return warnings.map((warning) => ({ ...placeOfWarning(packageId, type, warning), warning }))
}

/** Where people mend it: the property that lacks a value, else the resource, else the type. */
function placeOfWarning(packageId: PackageId, type: TypeToPlan, warning: BinderWarning): FailurePlace {
  const ofProperty = placeOfProperty(type, propertyMendedIn(warning))
  if (ofProperty !== undefined) return ofProperty
  const resource = 'resource' in warning ? warning.resource : 'resources' in warning ? warning.resources[0] : undefined
  if (resource === undefined) return { subject: subjectOfType(packageId, type.owner) }
  return {
    subject: subjectOfResource(resource.sourcePackageId, resource),
    ...('parameterName' in warning && {
      inside: { kind: 'field' as const, parameterName: warning.parameterName },
    }),
  }
}

/** The name of a property whose own settings end the warning: what master data loses can come with the assets. */
function propertyMendedIn(warning: BinderWarning): string | undefined {
  switch (warning.kind) {
    case 'propertyNotRestorable':
    case 'actionValueLost':
    case 'assetValueWithoutKey':
    case 'propertyWithoutClass':
    case 'compositeKeyUnusable':
      return warning.propertyName
    case 'requiredPropertyNotInEzModel':
      return warning.resource.resourceKind === 'masterData' ? warning.propertyName : undefined
    case 'unwrittenAssignment':
      return warning.resources[0]?.resourceKind === 'masterData' ? lowerFirst(warning.modelProperty) : undefined
    default:
      return undefined
  }
}

/** In the declaration that has the property, which another package may have added. */
export function placeOfProperty(
  { properties, owned, snapshot }: TypeToPlan,
  name: string | undefined,
): FailurePlace | undefined {
  const property = properties.ordered.find((one) => one.name === name)
  if (property === undefined) return undefined
  const steps = (owned?.steps ?? []).map(
    ({ propertyId, propertyName }): NamedProperty => ({ propertyId, propertyName }),
  )
  const path = [...steps, { propertyId: property.id, propertyName: property.name }]
  const declaration = path[0] && snapshot.resolved.properties.getDeclaringType(path[0].propertyId)
  return declaration && { subject: { kind: 'domainType', ...declaration }, inside: { kind: 'property', path } }
}
