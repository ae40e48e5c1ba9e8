/*
 * Finds what is wrong with the transforms that one overlay declaration lays over action
 * properties. The exported function derives names, readable properties and declaring packages from
 * the type resolution and hands them on as one context. Each transform is then checked from the
 * outside in: the target property, the called transform, its category and its arguments. Replacing
 * transforms are compared with the overlays of other packages in a separate step, whose conflicts
 * follow the other findings. An unreadable source cuts all this short with one issue for each
 * transform.
 */
import { unselectedCalls } from '#core/model/bindings/checks/program-structure.ts'
import type { ActionPropertyTransform } from '#core/model/domain-types/actions/action-property-transform.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { Package, PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { bindPackage } from '#core/model/project/project-package.ts'
import type { TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import type { VisibleTransformLookup } from '#core/model/project/visible-transforms.ts'
import { argumentEventError } from '#core/transforms/transform-checks/arguments/argument-errors.ts'
import {
  type ArgumentPosition,
  type ArgumentValidationEvent,
  type ArgumentWalk,
  collectTransformArgumentValidationEvents,
  domainTypeArgumentNode,
} from '#core/transforms/transform-checks/arguments/argument-walk.ts'
import {
  ActionTransformArgumentMatcher,
  ProjectRefTargetCompatibility,
} from '#core/transforms/transform-checks/arguments/ref-compatibility.ts'
import type { TransformArgumentError } from '#core/transforms/transform-checks/transform-validation-error.ts'
import type { ActionTransformId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName, TransformParameterName } from '#core/values/names/names.ts'
import { type ActionCategory, PropertyType } from '#core/values/types/property-type.ts'
import { collectOverlayTransformConflicts } from './resource-transforms.ts'

type TransformReference = { readonly transformPackageId: PackageId; readonly transformId: ActionTransformId }

/**
 * Faults of a call by itself. They do not say which property is affected;
 * `validateActionPropertyTransforms` adds that to each of them.
 */
type CallIssue =
  /** No transform is chosen yet, in the call itself or in an argument. */
  | { readonly kind: 'transformUnselected'; readonly argumentPath?: readonly TransformParameterName[] }
  | (TransformReference & {
      readonly kind: 'transformNotFound'
      readonly reason: 'packageNotInDependencyClosure' | 'transformNotFoundInPackage'
    })
  | (TransformReference & {
      readonly kind: 'transformCategoryMismatch'
      readonly actualCategory: ActionCategory
      readonly expectedCategory: ActionCategory
    })
  | (Pick<ArgumentPosition, 'anchor'> & {
      readonly kind: 'argumentPropertyNotFound'
      readonly propertyId: PropertyId
      readonly propertyName?: PropertyName
    })
  | (Pick<ArgumentPosition, 'anchor'> & { readonly kind: 'argumentTypeMismatch' })
  /** Any other fault of an argument. */
  | { readonly kind: 'argumentInvalid'; readonly error: TransformArgumentError }

/** What is wrong with a transform that an overlay lays over an action property. */
export type ActionPropertyTransformDiagnostic = {
  readonly targetPropertyId: PropertyId
  /** Absent for a property that nobody declares any more. */
  readonly targetPropertyName?: PropertyName
} & (
  | CallIssue
  | { readonly kind: 'sourceUnreadable' | 'targetNotActionType' }
  | { readonly kind: 'orphanedTarget' }
  | { readonly kind: 'replaceConflict'; readonly hostPackages: readonly PackageRef[] }
)

type Properties = ReadonlyMap<PropertyId, DomainTypeProperty>

/**
 * The two property maps must not be swapped. Targets are looked up in what the overlay inherits,
 * arguments in the resolved type, so a property that just the resolved type has can be read but is
 * no valid target.
 */
type ActionPropertyTransformContext = {
  /** What the overlay inherits. */
  readonly sourceProperties: Properties
  /** What the arguments can read. */
  readonly argumentProperties: Properties
  /**
   * Covers the source and the resolved type together, so a name can be known for a property that
   * one of the two maps above lacks.
   */
  readonly nameById: ReadonlyMap<PropertyId, PropertyName>
  readonly transformLookup: VisibleTransformLookup
  readonly resolveActionLiteralCategory: ArgumentWalk['resolveActionLiteralCategory']
  readonly refContext: {
    readonly scoped: ProjectRefTargetCompatibility
    readonly declaringPackageByPropertyId: ReadonlyMap<PropertyId, PackageId>
  }
}

/**
 * One transform can yield several issues. A target that is gone or holds no action ends its check
 * before the call is looked at, since without a category there is nothing to hold the called
 * transform against.
 */
const validateActionPropertyTransforms = ({
  transforms,
  ...context
}: ActionPropertyTransformContext & {
  readonly transforms: Iterable<ActionPropertyTransform>
}): readonly ActionPropertyTransformDiagnostic[] =>
  Array.from(transforms).flatMap((transform): readonly ActionPropertyTransformDiagnostic[] => {
    const target = targetOf(transform, context.nameById)
    const property = context.sourceProperties.get(transform.targetPropertyId)
    if (property === undefined) return [{ ...target, kind: 'orphanedTarget' }]
    const { type } = property
    // A list counts by its elements, one level deep: `acquireAction` and `acquireAction[]` both
    // ask for a transform of the category `acquire`.
    const category = PropertyType.actionCategory(type.kind === 'list' ? type.elementType : type)
    if (category === undefined) return [{ ...target, kind: 'targetNotActionType' }]
    return validateTransformReference(transform.invocation, category, context).map((issue) => ({ ...target, ...issue }))
  })

/**
 * Leaves the name out, instead of setting it to undefined, when `nameById` does not have the
 * property.
 */
const targetOf = (
  { targetPropertyId }: ActionPropertyTransform,
  nameById: ReadonlyMap<PropertyId, PropertyName>,
): Pick<ActionPropertyTransformDiagnostic, 'targetPropertyId' | 'targetPropertyName'> => {
  const targetPropertyName = nameById.get(targetPropertyId)
  return { targetPropertyId, ...(targetPropertyName === undefined ? {} : { targetPropertyName }) }
}

function validateTransformReference(
  invocation: ActionPropertyTransform['invocation'],
  expectedCategory: ActionCategory,
  context: ActionPropertyTransformContext,
): readonly CallIssue[] {
  const { target, arguments: args } = invocation
  // Covers the call itself and the calls nested in its arguments. The `code` of a finding becomes
  // the `kind` of the issue, and its other fields, such as the path of the argument, are carried
  // over.
  const unselected = unselectedCalls(invocation).map(({ code: kind, ...place }): CallIssue => ({ kind, ...place }))
  // Without a target the declared parameters are unknown, so the arguments cannot be checked any
  // further.
  if (target.kind === 'unselected') return unselected
  const { transformPackageId, transformId } = target
  const resolution = context.transformLookup.resolveCrossPackageRef(transformPackageId, transformId)
  if (resolution.kind === 'failure') {
    // The lookup gave no parameters to check arguments against, so this issue is returned alone,
    // with the reason taken over from the lookup.
    return [{ kind: 'transformNotFound', transformPackageId, transformId, reason: resolution.reason }]
  }
  const { category: actualCategory } = resolution.target.transform
  const mismatch: CallIssue = {
    kind: 'transformCategoryMismatch',
    transformPackageId,
    transformId,
    actualCategory,
    expectedCategory,
  }
  // Arguments for parameters that the transform does not declare are walked as well, so that a
  // missing property can be found in them too.
  const events = collectTransformArgumentValidationEvents(resolution.target, args.map(domainTypeArgumentNode), {
    ...context,
    inspectsUndeclaredParameters: true,
  })
  // Events without a fault give undefined, which `?? []` turns into nothing in the flattened list.
  const issues = events.flatMap((event) => argumentEventDiagnostic(event, context) ?? [])
  // A wrong category does not hide the faults of the arguments; both are reported, the category
  // first.
  return [...unselected, ...(actualCategory === expectedCategory ? [] : [mismatch]), ...issues]
}

/**
 * Arguments that read a property are judged here, because that takes the properties of the
 * overlay. The other events go to the shared `argumentEventError`, where undefined means that
 * there is nothing to report.
 */
function argumentEventDiagnostic(
  event: ArgumentValidationEvent,
  context: ActionPropertyTransformContext,
): CallIssue | undefined {
  if (event.kind === 'propertyArgument') return propertyArgumentDiagnostic(event, context)
  const error = argumentEventError(event)
  return error && { kind: 'argumentInvalid', error }
}

function propertyArgumentDiagnostic(
  event: Extract<ArgumentValidationEvent, { readonly kind: 'propertyArgument' }>,
  {
    argumentProperties,
    nameById,
    refContext: { scoped, declaringPackageByPropertyId },
  }: Pick<ActionPropertyTransformContext, 'argumentProperties' | 'nameById' | 'refContext'>,
): CallIssue | undefined {
  const { anchor, propertyId, parameterType, consumerPackageId } = event
  const property = argumentProperties.get(propertyId)
  if (property === undefined) {
    // The name may still be known from the source even though the resolved type no longer has the
    // property.
    const propertyName = nameById.get(propertyId)
    return {
      kind: 'argumentPropertyNotFound',
      anchor,
      propertyId,
      ...(propertyName === undefined ? {} : { propertyName }),
    }
  }
  // With no parameter type there is nothing to compare. The test for a missing property has to
  // come earlier, so that it applies in this case too.
  if (parameterType === undefined) return undefined
  // The property's type is matched from the view of the package that declares the property, the
  // parameter from that of the consumer. A property declared in `base` and read by an overlay in
  // `event` is thus matched with `base` as its package. The consumer steps in when no declaring
  // package is recorded.
  const declaringPackageId = declaringPackageByPropertyId.get(propertyId) ?? consumerPackageId
  const matcher = new ActionTransformArgumentMatcher(scoped, consumerPackageId)
  return matcher.property(property.type, parameterType, declaringPackageId)
    ? undefined
    : { kind: 'argumentTypeMismatch', anchor }
}

/** Everything that is wrong with the transforms of one declaration. */
export function collectOverlayActionTransformIssues({
  project,
  pkg,
  resolution,
  resolveActionLiteralCategory,
}: {
  readonly project: Project
  readonly pkg: Package
  /** Of the type in its package. */
  readonly resolution: TypeResolution
  readonly resolveActionLiteralCategory: ArgumentWalk['resolveActionLiteralCategory']
}): readonly ActionPropertyTransformDiagnostic[] {
  // A local declaration has nothing to check here. The return also narrows `resolution` to the
  // kinds that carry transforms and a source.
  if (resolution.kind === 'local') return []
  const { actionPropertyTransforms: transforms } = resolution.domainType
  if (transforms.size === 0) return []
  const { source, resolved, declaration } = resolution
  // Later entries win in a `Map`, so the order of the lists matters. A property called `item` in
  // the source and `prize` in the resolved type is reported as `prize`, while one that just the
  // source has keeps its old name.
  const nameById = new Map(
    [...(source?.resolved.effectiveProperties.ordered ?? []), ...resolved.effectiveProperties.ordered].map(
      ({ id, name }) => [id, name],
    ),
  )
  // Stops before the checks, which would otherwise compare the targets with properties that cannot
  // be read and report them as orphaned.
  if (source === undefined || resolution.canonicalType === undefined) {
    return transforms.toArray().map((transform) => ({ ...targetOf(transform, nameById), kind: 'sourceUnreadable' }))
  }
  // Properties without a declaring type get no entry, which leads to the fallback in
  // `propertyArgumentDiagnostic`. `as const` keeps the pairs as tuples, as the `Map` constructor
  // requires.
  const declaringPackageByPropertyId = new Map(
    resolved.effectiveProperties.ordered.flatMap(({ id }) => {
      const declaring = resolved.properties.getDeclaringType(id)
      return declaring === undefined ? [] : [[id, declaring.packageId] as const]
    }),
  )
  const diagnostics = validateActionPropertyTransforms({
    transforms,
    sourceProperties: source.resolved.effectiveProperties.byId,
    argumentProperties: resolved.effectiveProperties.byId,
    nameById,
    transformLookup: bindPackage(project, pkg).visibleTransformLookup(),
    resolveActionLiteralCategory,
    refContext: { scoped: new ProjectRefTargetCompatibility(project), declaringPackageByPropertyId },
  })
  // Appending transforms can run side by side, so just the replacing ones can get in each other's
  // way.
  const replaced = transforms.toArray().filter(({ mode }) => mode === 'replace')
  const conflicts = replaced.flatMap((transform): readonly ActionPropertyTransformDiagnostic[] => {
    // Asked for one property at a time, so that the packages found belong to this transform and
    // its issue.
    const found = collectOverlayTransformConflicts({ declaration, propertyIds: [transform.targetPropertyId], project })
    // Several conflicts can name the same package. Hosts `a`, `b` in one and `b`, `c` in another
    // give `a`, `b`, `c`, in the order in which they were first found.
    const hostPackageIds = [...new Set(found.flatMap((conflict) => conflict.hostPackageIds))]
    if (hostPackageIds.length === 0) return []
    const hostPackages = hostPackageIds.map((id) => project.packageRef(id))
    return [{ ...targetOf(transform, nameById), kind: 'replaceConflict', hostPackages }]
  })
  // A transform can appear in both lists, once for its call and once for its conflict, because
  // neither check depends on the outcome of the other.
  return [...diagnostics, ...conflicts]
}
