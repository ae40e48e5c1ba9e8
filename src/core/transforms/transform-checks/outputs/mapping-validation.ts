/*
 * Checks one mapping of a request at a time: its path must lead to a field, and the parameter or
 * static value it supplies must fit there. The path arrives already resolved to a leaf, and the
 * requirement resolver is built beforehand from all the mappings, since whether a field is
 * required can depend on what the others supply. The checks run from the path to the outer value
 * to its inner members and stop at the first fault, so a mapping gives at most one error.
 */
import {
  CatalogRequirementEvaluation,
  type ConditionContribution,
} from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import { CatalogSchemaProperty } from '#core/catalog/schema/schema-path.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { createStaticValueValidationContext } from '#core/catalog/values/static-slot-check.ts'
import { validateStaticValue } from '#core/catalog/values/static-value-fit.ts'
import { issueDetail, StaticValueIssue, type StaticValueIssueDetail } from '#core/catalog/values/static-value-issue.ts'
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import { propertyTypeExpression } from '#core/model/canonical-types/type-labels.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { MappingLeaf, MappingLeafFailure, RequestField } from '#core/transforms/requests/mapping-leaf.ts'
import type {
  MappingPlace,
  TransformValidationError,
} from '#core/transforms/transform-checks/transform-validation-error.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { Requirement } from '#core/values/conditions/requirement.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import { PropertyPath } from '#core/values/paths/property-path.ts'
import type { Result } from '#core/values/result.ts'
import type { ParameterType } from '#core/values/types/property-type.ts'
import { gradeTransformCatalogAssignment } from './mapping-assignment.ts'

/** What the conditions of request fields learn from a mapping of each kind. */
const CONDITION_CONTRIBUTIONS: Readonly<Record<OutputParameterMapping['kind'], ConditionContribution>> = {
  static: 'authored',
  parameter: 'computed',
  placeholder: 'computed',
  resourceKey: 'computed',
  mountedResourceProperty: 'computed',
}

/** What the conditions of a request's fields learn from its mappings. */
export const mappingConditions = (mappings: readonly OutputParameterMapping[]): CatalogRequirementEvaluation =>
  CatalogRequirementEvaluation.fromBindings(mappings, CONDITION_CONTRIBUTIONS)

/**
 * The leaf has to be the one that the path resolves to, because the path's last name is looked up
 * among the leaf's level fields.
 */
type MappingRequirementResolver = (path: PropertyPath, leaf: MappingLeaf) => Requirement

/** Tells whether the fields that an output fills are required. */
export function createMappingRequirementResolver(
  mappings: readonly OutputParameterMapping[],
): MappingRequirementResolver {
  const evaluation = mappingConditions(mappings)
  // Requirements are worked out once per level and kept by its prefix: `a.b` and `a.c` share the
  // entry for `a`. The first leaf asked about supplies `levelFields`, so leaves with the same
  // prefix must carry the same fields. The mappings are fixed when the resolver is made; changed
  // mappings need a new one.
  const levels = new Map<string, readonly RequestField[]>()
  return (path, { levelFields }) => {
    const prefix = PropertyPath.prefix(path, path.segments.length - 1)
    // A path with a single segment belongs to the top level of the request, which is passed as
    // undefined rather than as a prefix.
    const level = cachedCompute(levels, prefix, () =>
      evaluation.fieldRequirements(levelFields, prefix === '' ? undefined : prefix),
    )
    const name = path.segments.at(-1)?.name
    // A leaf's own field must be in its level. If it isn't, path and leaf don't belong together,
    // and that is raised instead of passing for an optional field.
    return (
      level.find((field) => field.name === name)?.requirement ??
      invariantViolation(`Invariant violation: the level "${prefix}" of a request has no field "${name}"`)
    )
  }
}

/** Whether a mapping leads to a field of the request and fits it. */
export function validateCatalogMapping({
  mapping,
  where,
  path,
  resolved,
  resolveRequirement,
  requestSlots,
  transform,
  owner,
}: {
  readonly mapping: OutputParameterMapping
  readonly where: MappingPlace
  readonly path: PropertyPath
  readonly resolved: Result<MappingLeaf, MappingLeafFailure>
  readonly resolveRequirement: MappingRequirementResolver
  /** What the request takes; absent while the catalog lacks a model that it names. */
  readonly requestSlots: readonly CatalogSchemaSlot[] | undefined
  readonly transform: Pick<ActionTransform, 'parameters'>
  /** The package of the transform. */
  readonly owner: ProjectPackage
}): TransformValidationError | undefined {
  if (resolved.kind === 'failure') return pathLeafTypeResolutionError(where, resolved.error)
  const leaf = resolved.value
  if (mapping.kind === 'parameter') {
    // A source parameter that is unset or unknown has no type to compare, so no mismatch is
    // reported here.
    const parameter = mapping.sourceParameter && transform.parameters.getByName(mapping.sourceParameter)
    return parameter && findParameterTypeMismatch({ where, parameter, leaf, owner })
  }
  // The remaining kinds get no type check here; for them it is enough that the path resolved.
  if (mapping.kind !== 'static') return undefined
  // Null is accepted unless the field is always required, so a conditional requirement lets it
  // through. An always required field sends null on to the value check below.
  if (mapping.value === null && resolveRequirement(path, leaf).kind !== 'always') return undefined
  // The backend may have learnt values that the catalog does not list.
  const issue = validateStaticValue(mapping.value, { parsedType: leaf.parsedType })
  if (issue !== undefined) return { kind: 'staticValueMismatch', where, issue: issueDetail(issue, issue.path) }
  // The members are looked at only once the value as a whole fits the leaf. Without request slots,
  // or when the name finds no slot, this step is skipped and the mapping passes.
  const slot = requestSlots && CatalogSchemaProperty.resolvePathString(requestSlots, mapping.parameterName)
  const member = slot && innerIssue(mapping, slot)
  return member && { kind: 'staticValueMismatch', where, issue: member }
}

/**
 * Holds no data of a single mapping, so one context serves every call.
 */
const authoredValues = createStaticValueValidationContext('authored')

/** The first fault inside an object, or inside those of a list. */
function innerIssue(
  { parameterName, value }: Extract<OutputParameterMapping, { readonly kind: 'static' }>,
  slot: CatalogSchemaSlot,
): StaticValueIssueDetail | undefined {
  // Further errors in the same value are dropped, in keeping with one error for a mapping.
  const [error] = authoredValues.findSlotIssues({ parameterName, value, slot, owner: 'binding' }).errors
  return error && StaticValueIssue.slotDetail(error, parameterName)
}

/**
 * An index below the first step gives no error here. Other failures are passed on with their own
 * kind and only gain the place, so a new kind of leaf failure must also be a valid validation
 * error.
 */
const pathLeafTypeResolutionError = (
  where: MappingPlace,
  failure: MappingLeafFailure,
): TransformValidationError | undefined => (failure.kind === 'indexBelowFirstStep' ? undefined : { ...failure, where })

function findParameterTypeMismatch({
  where,
  parameter,
  leaf,
  owner: { pkg, project },
}: {
  readonly where: MappingPlace
  readonly parameter: { readonly name: TransformParameterName; readonly type: ParameterType }
  readonly leaf: MappingLeaf
  readonly owner: ProjectPackage
}): TransformValidationError | undefined {
  // A warning still produces an error object, but with the lower severity. For a field that lists
  // A, B and C, an enum of A and D gives 'warning' with `enumValueSet` true, while a text for an
  // int64 field gives 'error' with it false.
  const { assignability, reason } = gradeTransformCatalogAssignment(parameter.type, leaf)
  if (assignability === 'compatible') return undefined
  return {
    kind: 'parameterTypeMismatch',
    where,
    sourceParameter: parameter.name,
    severity: assignability === 'warning' ? 'warning' : 'error',
    actualType: propertyTypeExpression(parameter.type, { pkg, project }),
    expectedType: leaf.parsedType.typeString,
    enumValueSet: reason === 'enumValueSet',
  }
}
