/*
 * Gathers the faults in the arguments of a transform call and of the calls nested inside them, and
 * grades them one by one. Two checks feed the result: a general one that needs only the
 * resolution, and one for arguments that read a property of the source resource. The second finds
 * the parameter, resolves the property, and compares both types, each read in the package that
 * declares it. Faults travel with their place and index path, so the grading step at the end only
 * adds to them.
 */
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { TransformArgument } from '#core/model/bindings/transform-invocation.ts'
import { type PropertyTypeExpression, propertyTypeExpression } from '#core/model/canonical-types/type-labels.ts'
import type { VisibleTransform } from '#core/model/project/visible-transforms.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { inspectBindingSourceProperty } from '#core/rows/binding-analysis/sources/source-inspection.ts'
import {
  gradeTransformValidationIssue,
  type TransformArgumentIssue,
} from '#core/transforms/transform-checks/transform-issues.ts'
import type {
  ArgumentPlace,
  TransformArgumentError,
} from '#core/transforms/transform-checks/transform-validation-error.ts'
import type { TransformValidationContext } from '#core/transforms/transform-checks/validation-context.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'
import { captureTransformArgumentErrors, type LocatedArgumentError } from './argument-errors.ts'
import { type NestedInvocation, visitNestedInvocations } from './argument-walk.ts'
import { ActionTransformArgumentMatcher } from './ref-compatibility.ts'

/** For calls that a resource of the package makes. */
export type InvocationValidationContext = TransformValidationContext & {
  /** Its rows are read by the arguments. */
  readonly sourceResource: MasterDataResource
  /** Stands for the resources of the package while they are edited. */
  readonly masterDataResources?: MasterDataResourceCollection
}

/** Everything that is wrong with the arguments of a call and of the calls inside them. */
export function collectArgumentIssues(
  target: VisibleTransform,
  args: readonly TransformArgument[],
  context: InvocationValidationContext,
): readonly TransformArgumentIssue[] {
  // The general check gets no source resource, so reads of its properties are checked apart. That
  // property check looks only at the direct arguments it is given and doesn't descend, which is
  // why the nested calls are walked here and passed in one at a time.
  const errors = [
    ...captureTransformArgumentErrors(target, args, context.resolution),
    ...collectPropertyArgumentIssues(target, args, context),
    ...visitNestedInvocations(target, args, context.resolution).flatMap((nested) =>
      collectPropertyArgumentIssues(nested.target, nested.args, context, nested),
    ),
  ]
  // The grade is spread last, so a field it shares with the located error would take the grade's
  // value.
  return errors.map((located) => {
    const phase = 'argumentValidation'
    const grade = gradeTransformValidationIssue({ phase, error: located.error, inDelegationTarget: false })
    return { phase, ...located, ...grade }
  })
}

/** Faults of the properties that a call reads; `outer` tells where a call inside an argument stands. */
const collectPropertyArgumentIssues = (
  { transform, package: consumer }: VisibleTransform,
  args: readonly TransformArgument[],
  context: InvocationValidationContext,
  outer?: Pick<NestedInvocation, 'anchorName' | 'nestedPrefix' | 'argumentIndexPath'>,
): readonly LocatedArgumentError[] =>
  args.flatMap(({ parameterName, source }, index) => {
    // Without a parameter of that name there is no type to compare with, so such an argument
    // yields nothing here.
    const parameter = transform.parameters.getByName(parameterName)
    if (source.kind !== 'domainProperty' || parameter === undefined) return []
    // A nested fault is anchored at the outer call's parameter. With `anchorName` 'a',
    // `nestedPrefix` ['b'] and an argument 'c', the place is parameter 'a' with `nestedPath` ['b',
    // 'c'].
    const where: ArgumentPlace =
      outer === undefined
        ? { kind: 'parameter', parameter: parameterName }
        : { kind: 'parameter', parameter: outer.anchorName, nestedPath: [...outer.nestedPrefix, parameterName] }
    const error = propertyArgumentError(source.source, { where, parameterType: parameter.type, consumer }, context)
    if (error === undefined) return []
    // The index counts skipped arguments too, so it is the real position in `args`: the third
    // argument of a call at [1] gets [1, 2].
    const argumentIndexPath = [...(outer?.argumentIndexPath ?? []), index]
    return [{ error, argumentIndexPath, isArgumentSet: false, argumentName: parameterName }]
  })

type ExpectedArgument = {
  readonly where: ArgumentPlace
  /**
   * Taken from the matcher's signature, so the two can't drift apart.
   */
  readonly parameterType: Parameters<ActionTransformArgumentMatcher['property']>[1]
  /** The package of the transform. */
  readonly consumer: VisibleTransform['package']
}

/**
 * Returns the first fault found, or undefined when the argument fits. Whether the source can be
 * read is settled before its type is looked at.
 */
function propertyArgumentError(
  source: BindingSource,
  { where, parameterType, consumer }: ExpectedArgument,
  { bound, scoped, sourceResource: resource, masterDataResources }: InvocationValidationContext,
): TransformArgumentError | undefined {
  // Asked before the inspection, so that a source leading through a dependency resource gets its
  // own error kind whatever the inspection would say.
  const resourceRefKey = BindingSource.firstDependencyResourceKey(source)
  if (resourceRefKey !== undefined) {
    return { kind: 'argumentSourceThroughDependencyResource', where, resourceRefKey }
  }
  const drafts = masterDataResources === undefined ? {} : { masterDataResources }
  const read = inspectBindingSourceProperty({ source, resource, bound, ...drafts })
  if (read.kind === 'failure') return { kind: 'argumentSourceUnresolvable', where, issue: read.error.issue }
  // The property may be declared in another package than the transform, and the references in its
  // type have to be read in the words of that package.
  const { property, declaringPackageId } = read.value
  const matcher = new ActionTransformArgumentMatcher(scoped, consumer.id)
  // Only an 'incompatible' binding, or a property type that isn't ordinary, counts as a mismatch;
  // a weaker doubt passes without an error.
  if (matcher.property(property.type, parameterType, declaringPackageId)) return undefined
  // Falls back to the bound package when the project doesn't know the id, so that the mismatch can
  // still be described.
  const labelOf = (type: PropertyType, packageId: PackageId): PropertyTypeExpression =>
    propertyTypeExpression(type, { pkg: bound.project.getPackage(packageId) ?? bound.pkg, project: bound.project })
  return {
    kind: 'argumentTypeMismatch',
    where,
    actualType: labelOf(property.type, declaringPackageId),
    expectedType: labelOf(parameterType, consumer.id),
  }
}
