import { type StaticArgumentIssue, StaticValueIssue } from '#core/catalog/values/static-value-issue.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type {
  ActionLiteralSource,
  OwnPropertySource,
  PropertySource,
  StaticSource,
  TransformArgument,
  TransformRefSource,
} from '#core/model/bindings/transform-invocation.ts'
import type { VisibleTransform, VisibleTransformLookup } from '#core/model/project/visible-transforms.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { ActionTransformId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import { type ActionCategory, type ParameterType, PropertyType } from '#core/values/types/property-type.ts'

type TransformReference = { readonly transformPackageId: PackageId; readonly transformId: ActionTransformId }

/** An argument as far as the walk looks at it, whatever calls the transform. */
export type ArgumentNode = {
  readonly parameterName: TransformParameterName
  readonly source:
    | StaticSource
    | ActionLiteralSource
    | { readonly kind: 'propertyRef'; readonly propertyId: PropertyId }
    | TransformRefNode
    | { readonly kind: 'unchecked' }
}

type TransformRefNode = TransformReference & {
  readonly kind: 'transformRef'
  readonly arguments: readonly ArgumentNode[]
}

const UNCHECKED = { kind: 'unchecked' } as const

/** An argument of a call by a domain type, which reads properties of its own rows. */
export function domainTypeArgumentNode({ parameterName, source }: TransformArgument<OwnPropertySource>): ArgumentNode {
  switch (source.kind) {
    case 'domainProperty':
      return { parameterName, source: { kind: 'propertyRef', propertyId: source.propertyId } }
    case 'actionTransformRef':
      return { parameterName, source: referenceNode(source, domainTypeArgumentNode) }
    case 'placeholder':
      return { parameterName, source: UNCHECKED }
    case 'static':
    case 'actionLiteral':
      return { parameterName, source }
    default:
      return assertNever(source)
  }
}

/** An argument of a call by a resource. What it reads is judged together with the resource. */
export const bindingArgumentNode = (argument: TransformArgument): ArgumentNode =>
  resourceArgumentNode(argument, () => undefined)

/** The same with the properties that it reads from the resource's own rows, as far as `propertyOf` tells them. */
export function resourceArgumentNode(
  { parameterName, source }: TransformArgument,
  propertyOf: (source: BindingSource) => PropertyId | undefined,
): ArgumentNode {
  switch (source.kind) {
    case 'actionTransformRef':
      return { parameterName, source: referenceNode(source, (argument) => resourceArgumentNode(argument, propertyOf)) }
    case 'domainProperty': {
      const propertyId = propertyOf(source.source)
      return { parameterName, source: propertyId === undefined ? UNCHECKED : { kind: 'propertyRef', propertyId } }
    }
    case 'placeholder':
      return { parameterName, source: UNCHECKED }
    case 'static':
    case 'actionLiteral':
      return { parameterName, source }
    default:
      return assertNever(source)
  }
}

/** A call for which no transform is chosen yet is a fault of its owner's structure. */
function referenceNode<Property extends PropertySource>(
  { invocation }: TransformRefSource<Property>,
  toNode: (argument: TransformArgument<Property>) => ArgumentNode,
): ArgumentNode['source'] {
  const { target } = invocation
  if (target.kind === 'unselected') return UNCHECKED
  const { transformPackageId, transformId } = target
  return { kind: 'transformRef', transformPackageId, transformId, arguments: invocation.arguments.map(toNode) }
}

/** Where an argument stands in a call and in the calls inside it. */
export type ArgumentPosition = {
  readonly anchor: {
    /** The argument of the outermost call. */
    readonly parameterName: TransformParameterName
    /** The names below it; absent at the top. */
    readonly nestedArgumentPath?: readonly TransformParameterName[]
  }
  /** Positions in the lists of arguments, outermost first. */
  readonly argumentIndexPath: readonly number[]
  /** The event concerns the arguments of the call at that place together. */
  readonly isArgumentSet: boolean
}

/** What is wrong with the arguments of a call together. */
type ArgumentSetIssue = 'duplicateArgument' | 'argumentWithoutParameter' | 'requiredArgumentMissing'

/** What the walk meets at an argument. */
export type ArgumentValidationEvent = ArgumentPosition & { readonly parameterName: TransformParameterName } & (
    | { readonly kind: 'argumentSetIssue'; readonly issue: ArgumentSetIssue }
    | { readonly kind: 'literalIssue'; readonly issue: StaticArgumentIssue }
    | { readonly kind: 'referenceMissing' | 'referenceCircular'; readonly reference: TransformReference }
    | {
        readonly kind: 'referenceCategoryMismatch'
        readonly reference: TransformReference
        readonly actualCategory: ActionCategory
        /** Absent when the parameter takes no action. */
        readonly expectedCategory?: ActionCategory
      }
    | {
        readonly kind: 'propertyArgument'
        readonly propertyId: PropertyId
        /** Absent when the transform has no such parameter. */
        readonly parameterType?: ParameterType
        /** The package of the transform that takes the argument. */
        readonly consumerPackageId: PackageId
        readonly transformId: ActionTransformId
        /** The call cannot do without the value, at any level. */
        readonly requiredThroughout: boolean
      }
  )

export type ArgumentWalk = {
  /** Finds transforms as the calling package sees them. */
  readonly transformLookup: VisibleTransformLookup
  readonly resolveActionLiteralCategory: (name: UnverifiedKvxActionName) => ActionCategory | undefined
  /** Whether arguments for parameters that a transform lacks are looked into. */
  readonly inspectsUndeclaredParameters: boolean
}

/** The walk at one call. */
type Call = {
  readonly target: VisibleTransform
  readonly names: readonly TransformParameterName[]
  readonly indexes: readonly number[]
  readonly isRequired: boolean
  /** Identity keys of the transforms that the calls around it run, and its own. */
  readonly references: readonly string[]
}

/** Everything that the arguments of a call, and those of calls inside them, give to judge; in their order. */
export const collectTransformArgumentValidationEvents = (
  target: VisibleTransform,
  nodes: readonly ArgumentNode[],
  walk: ArgumentWalk,
): readonly ArgumentValidationEvent[] =>
  visitArguments(nodes, { target, names: [], indexes: [], isRequired: true, references: [target.identityKey] }, walk)

function visitArguments(
  nodes: readonly ArgumentNode[],
  call: Call,
  walk: ArgumentWalk,
): readonly ArgumentValidationEvent[] {
  const { parameters } = call.target.transform
  const events = nodes.flatMap(({ parameterName, source }, index) => {
    const parameter = parameters.getByName(parameterName)
    if (parameter === undefined && !walk.inspectsUndeclaredParameters) return []
    const position = positionOf(call, parameterName, index)
    return visitSource(source, {
      position: { ...position, parameterName },
      ...(parameter === undefined ? {} : { parameterType: parameter.type }),
      call: {
        ...call,
        names: [...call.names, parameterName],
        indexes: position.argumentIndexPath,
        isRequired: call.isRequired && parameter?.required === true,
      },
      walk,
    })
  })
  return [...argumentSetIssues(nodes, call), ...events]
}

function argumentSetIssues(nodes: readonly ArgumentNode[], call: Call): readonly ArgumentValidationEvent[] {
  const { parameters } = call.target.transform
  const given = Map.groupBy(nodes, ({ parameterName }) => parameterName)
  const issueOf = (issue: ArgumentSetIssue) => (parameterName: TransformParameterName) => ({
    kind: 'argumentSetIssue' as const,
    parameterName,
    ...positionOf(call, parameterName),
    issue,
  })
  const names = [...given.keys()]
  return [
    ...names.filter((name) => (given.get(name)?.length ?? 0) > 1).map(issueOf('duplicateArgument')),
    ...names.filter((name) => !parameters.hasName(name)).map(issueOf('argumentWithoutParameter')),
    ...parameters.missingRequiredNames(new Set(names)).map(issueOf('requiredArgumentMissing')),
  ]
}

/** Without an index the position is that of the call's arguments together. */
function positionOf({ names, indexes }: Call, parameterName: TransformParameterName, index?: number): ArgumentPosition {
  const [outermost = parameterName, ...nested] = [...names, parameterName]
  return {
    anchor: { parameterName: outermost, ...(nested.length === 0 ? {} : { nestedArgumentPath: nested }) },
    argumentIndexPath: index === undefined ? indexes : [...indexes, index],
    isArgumentSet: index === undefined,
  }
}

type VisitedArgument = {
  readonly position: ArgumentPosition & { readonly parameterName: TransformParameterName }
  readonly parameterType?: ParameterType
  /** The call that takes the argument, at the argument's place. */
  readonly call: Call
  readonly walk: ArgumentWalk
}

function visitSource(source: ArgumentNode['source'], argument: VisitedArgument): readonly ArgumentValidationEvent[] {
  const { position, parameterType, call, walk } = argument
  switch (source.kind) {
    case 'unchecked':
      return []
    case 'static':
    case 'actionLiteral': {
      const { resolveActionLiteralCategory } = walk
      const { value } = source
      const issue =
        parameterType && StaticValueIssue.findArgument({ value, parameterType, resolveActionLiteralCategory })
      return issue === undefined ? [] : [{ kind: 'literalIssue', ...position, issue }]
    }
    case 'propertyRef':
      return [
        {
          kind: 'propertyArgument',
          ...position,
          propertyId: source.propertyId,
          ...(parameterType === undefined ? {} : { parameterType }),
          consumerPackageId: call.target.package.id,
          transformId: call.target.transform.id,
          requiredThroughout: call.isRequired,
        },
      ]
    case 'transformRef':
      return visitReference(source, argument)
    default:
      return assertNever(source)
  }
}

/** A transform of the wrong category has its arguments looked at all the same; one that calls itself has not. */
function visitReference(
  { transformPackageId, transformId, arguments: nodes }: TransformRefNode,
  { position, parameterType, call, walk }: VisitedArgument,
): readonly ArgumentValidationEvent[] {
  const resolution = walk.transformLookup.resolveCrossPackageRef(transformPackageId, transformId)
  const reference = { transformPackageId, transformId }
  if (resolution.kind === 'failure') return [{ kind: 'referenceMissing', ...position, reference }]

  const { target } = resolution
  const actualCategory = target.transform.category
  const expectedCategory = parameterType && actionCategoryOf(parameterType)
  const events: ArgumentValidationEvent[] = []
  if (parameterType !== undefined && expectedCategory !== actualCategory) {
    const expected = expectedCategory === undefined ? {} : { expectedCategory }
    events.push({ kind: 'referenceCategoryMismatch', ...position, reference, actualCategory, ...expected })
  }
  if (call.references.includes(target.identityKey)) {
    return [...events, { kind: 'referenceCircular', ...position, reference }]
  }
  const references = [...call.references, target.identityKey]
  return [...events, ...visitArguments(nodes, { ...call, target, references }, walk)]
}

/** A list of actions takes what a transform gives as well as a single action does. */
const actionCategoryOf = (type: ParameterType): ActionCategory | undefined =>
  PropertyType.actionCategory(type.kind === 'list' ? type.elementType : type)

/** A call inside the arguments of a resource's call. */
export type NestedInvocation = {
  readonly target: VisibleTransform
  readonly args: readonly TransformArgument[]
  /** The argument of the outermost call that holds it. */
  readonly anchorName: TransformParameterName
  /** The names from there to the argument that makes the call. */
  readonly nestedPrefix: readonly TransformParameterName[]
  readonly argumentIndexPath: readonly number[]
}

/** Every call inside the arguments, each before those inside it. Those that cannot be made are left out. */
export function visitNestedInvocations(
  target: VisibleTransform,
  args: readonly TransformArgument[],
  transformLookup: VisibleTransformLookup,
): readonly NestedInvocation[] {
  const visit = (
    outer: Pick<Call, 'target' | 'names' | 'indexes' | 'references'>,
    outerArguments: readonly TransformArgument[],
  ): readonly NestedInvocation[] =>
    outerArguments.flatMap(({ parameterName, source }, index) => {
      if (source.kind !== 'actionTransformRef' || source.invocation.target.kind === 'unselected') return []
      if (!outer.target.transform.parameters.hasName(parameterName)) return []
      const { transformPackageId, transformId } = source.invocation.target
      const resolution = transformLookup.resolveCrossPackageRef(transformPackageId, transformId)
      if (resolution.kind === 'failure' || outer.references.includes(resolution.target.identityKey)) return []
      const names = [...outer.names, parameterName]
      const indexes = [...outer.indexes, index]
      const [anchorName = parameterName, ...nestedPrefix] = names
      const references = [...outer.references, resolution.target.identityKey]
      const nested = source.invocation.arguments
      return [
        { target: resolution.target, args: nested, anchorName, nestedPrefix, argumentIndexPath: indexes },
        ...visit({ target: resolution.target, names, indexes, references }, nested),
      ]
    })
  return visit({ target, names: [], indexes: [], references: [target.identityKey] }, args)
}
