/*
 * Models a call of an action transform as a tree: a target with arguments, each of which may hold
 * a further call. Restoring builds the tree from unknown JSON and passes a restorer for properties
 * down all levels, so that resources and domain types share one path but accept different property
 * sources. Comparing, renaming and mapping recurse through `actionTransformRef`. Renames and maps
 * signal "no change" by returning the very object they were given, and each level relies on that
 * from the level below to keep its own identity.
 */
import { mapIfChanged } from '#core/values/collections/collection.ts'
import { matchOccurrences } from '#core/values/collections/occurrence-matching.ts'
import { type DomainRefusal, RestoreError } from '#core/values/errors/restore-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { NestedTreeTraversal } from '#core/values/json/nested-traversal.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import { ActionTransformId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { BindingSource } from './binding-source.ts'

/** A transform of the calling package or of one of its dependencies. */
export type SelectedTransformTarget = {
  readonly kind: 'selected'
  readonly transformPackageId: PackageId
  readonly transformId: ActionTransformId
}

/** No transform may be chosen yet. */
export type TransformTarget = SelectedTransformTarget | { readonly kind: 'unselected' }

/** How the program of a resource hands a property to a transform. */
export type ResourcePropertySource = { readonly kind: 'domainProperty'; readonly source: BindingSource }

/** How a domain type, or the element that a decoder fills, names a property of its own row. */
export type OwnPropertySource = { readonly kind: 'domainProperty'; readonly propertyId: PropertyId }

/** The owner of an invocation fixes which of the two its arguments use. */
export type PropertySource = ResourcePropertySource | OwnPropertySource

export type StaticSource = { readonly kind: 'static'; readonly value: StaticValue }

/** A fixed action: its name, or an object with `action` and `request`. Whether it is one is checked elsewhere. */
export type ActionLiteralSource = { readonly kind: 'actionLiteral'; readonly value: StaticValue }

/** Text that stands for a value which exists only while the game runs. */
type PlaceholderSource = { readonly kind: 'placeholder'; readonly value: string }

/** The action that another transform gives. */
export type TransformRefSource<Property extends PropertySource = ResourcePropertySource> = {
  readonly kind: 'actionTransformRef'
  /**
   * The nested call takes the same `Property` as the outer one, so a tree typed for own properties
   * can't hold a binding source further down.
   */
  readonly invocation: TransformInvocation<Property>
}

export type TransformArgumentSource<Property extends PropertySource = ResourcePropertySource> =
  Property | StaticSource | ActionLiteralSource | PlaceholderSource | TransformRefSource<Property>

export type TransformArgument<Property extends PropertySource = ResourcePropertySource> = {
  readonly parameterName: TransformParameterName
  readonly source: TransformArgumentSource<Property>
}

/** The arguments in which a call stands, the outermost first. */
export type ArgumentsAround = readonly TransformParameterName[]

/** A call of an action transform. */
export type TransformInvocation<Property extends PropertySource = ResourcePropertySource> = {
  readonly target: TransformTarget
  readonly arguments: readonly TransformArgument<Property>[]
}

/**
 * One shared object, which restoring returns as well as `unselected()`.
 */
const UNSELECTED = { kind: 'unselected' } as const
/**
 * The fields that go with each kind. `satisfies` makes the compiler ask for an entry when a kind
 * is added, yet keeps the entries apart, so that `restoreSelected` can take one of them.
 */
const TARGET_FIELDS = {
  selected: ['transformPackageId', 'transformId'],
  unselected: [],
} satisfies Readonly<Record<TransformTarget['kind'], readonly string[]>>

export const TransformTarget = {
  unselected: (): TransformTarget => UNSELECTED,

  selected: (transformPackageId: PackageId, transformId: ActionTransformId): SelectedTransformTarget => ({
    kind: 'selected',
    transformPackageId,
    transformId,
  }),

  isSelected: (target: TransformTarget): target is SelectedTransformTarget => target.kind === 'selected',

  // Two unselected targets are equal. When just one is selected the kinds differ, and so do the
  // targets.
  equals: (a: TransformTarget, b: TransformTarget): boolean =>
    a.kind === 'selected' && b.kind === 'selected'
      ? a.transformPackageId === b.transformPackageId && a.transformId === b.transformId
      : a.kind === b.kind,

  // `Target` keeps the narrower type, so a selected target is still known as selected after the
  // rename. A target in another package comes back as the same object.
  renamePackageId: <Target extends TransformTarget>(target: Target, oldId: PackageId, newId: PackageId): Target =>
    target.kind === 'selected' && target.transformPackageId === oldId
      ? { ...target, transformPackageId: newId }
      : target,

  restore(json: unknown): Result<TransformTarget, RestoreError> {
    const refusal = RestoreError.unlessTaggedObject(json, 'transform target', TARGET_FIELDS, 'selected or unselected')
    if (refusal) return refusal
    // The check above has refused other kinds, so what isn't selected here is unselected.
    return RestoreError.fieldsOf(json).kind === 'selected' ? restoreSelected(json) : Result.success(UNSELECTED)
  },

  /** For decoders, which recognise actions by their transform. */
  restoreSelected(json: unknown): Result<SelectedTransformTarget, RestoreError> {
    // Passing this one entry is what refuses an unselected target, which `restore` would accept.
    const { selected } = TARGET_FIELDS
    const refusal = RestoreError.unlessTaggedObject(json, 'selected transform target', { selected }, 'selected')
    return refusal ?? restoreSelected(json)
  },
}

type InvocationEqualityOptions = {
  /** By "name" the order of the arguments does not matter. */
  readonly pairArgumentsBy: 'name' | 'position'
}

/** Stored calls differ when their text does. */
const STORED: InvocationEqualityOptions = { pairArgumentsBy: 'position' }

export const TransformInvocation = {
  equals<Property extends PropertySource>(
    a: TransformInvocation<Property>,
    b: TransformInvocation<Property>,
    options: InvocationEqualityOptions = STORED,
  ): boolean {
    // Identity settles shared parts without a walk. The options go down with the arguments, so
    // nested calls are paired in the same way as the outer ones.
    return (
      a === b ||
      (TransformTarget.equals(a.target, b.target) &&
        TransformInvocation.sameArguments(a.arguments, b.arguments, options))
    )
  },

  sameArguments<Property extends PropertySource>(
    a: readonly TransformArgument<Property>[],
    b: readonly TransformArgument<Property>[],
    options: InvocationEqualityOptions = STORED,
  ): boolean {
    if (a === b) return true
    // With equal counts it is enough to look from one side: if each argument of `a` has a partner
    // of its own, none in `b` is left over.
    if (a.length !== b.length) return false
    const same = (left: TransformArgument<Property>, right: TransformArgument<Property>) =>
      TransformInvocation.sameArgument(left, right, options)
    if (options.pairArgumentsBy === 'position') {
      return a.every((argument, index) => {
        const other = b[index]
        return other !== undefined && same(argument, other)
      })
    }
    // For each argument of `a`, the positions in `b` that it equals. Names may repeat, so a
    // look-up by name would not do. For `x=1, x=2` against `x=2, x=1` this gives [[1], [0]], and
    // both find a partner. For `x=1, x=1` against `x=1, x=2` it gives [[0], [0]]: both want
    // position 0, one goes without, and the lists differ.
    const candidates = a.map((argument) => b.flatMap((other, index) => (same(argument, other) ? [index] : [])))
    return matchOccurrences(candidates).every((index) => index !== undefined)
  },

  sameArgument: <Property extends PropertySource>(
    a: TransformArgument<Property>,
    b: TransformArgument<Property>,
    options: InvocationEqualityOptions = STORED,
  ): boolean =>
    a === b || (a.parameterName === b.parameterName && TransformInvocation.equalsSource(a.source, b.source, options)),

  equalsSource<Property extends PropertySource>(
    a: TransformArgumentSource<Property>,
    b: TransformArgumentSource<Property>,
    options: InvocationEqualityOptions = STORED,
  ): boolean {
    if (a === b) return true
    // Properties and nested calls have no `value`, so they must be dealt with before the
    // comparison at the end, which reads it.
    if (a.kind === 'domainProperty') return b.kind === 'domainProperty' && samePropertySource(a, b)
    if (a.kind === 'actionTransformRef') {
      return b.kind === 'actionTransformRef' && TransformInvocation.equals(a.invocation, b.invocation, options)
    }
    // The kinds must agree as well as the values: the same text as `static` and as `actionLiteral`
    // is not equal. `'value' in b` narrows the type of `b` so that its value can be read.
    return a.kind === b.kind && 'value' in b && StaticValue.equals(a.value, b.value)
  },

  renamePackageId<Property extends PropertySource>(
    invocation: TransformInvocation<Property>,
    oldId: PackageId,
    newId: PackageId,
  ): TransformInvocation<Property> {
    const target = TransformTarget.renamePackageId(invocation.target, oldId, newId)
    // Nested calls are reached through `renameInSource`, which calls back into this method for
    // each `actionTransformRef`.
    const args = mapIfChanged(invocation.arguments, (argument) => {
      const source = renameInSource(argument.source, oldId, newId)
      return source === argument.source ? argument : { ...argument, source }
    })
    // If a nested target alone names the old package, the calls and arguments on the way down to
    // it are new objects, while the arguments beside them stay shared. If nothing names it, the
    // input itself comes back.
    return target === invocation.target && args === invocation.arguments ? invocation : { target, arguments: args }
  },

  /** The invocation of a resource's program. */
  restore: (json: unknown): Result<TransformInvocation, RestoreError> =>
    TransformCall.restoreInvocation(json, restoreResourcePropertySource),

  /** The invocation of a domain type, whose arguments name properties of its own rows. */
  restoreOfDomainType: (json: unknown): Result<TransformInvocation<OwnPropertySource>, RestoreError> =>
    TransformCall.restoreInvocation(json, restoreOwnPropertySource),
}

type Restorer<T> = (json: unknown) => Result<T, RestoreError>

/** What all calls have in common, whatever their arguments may read. */
export const TransformCall = {
  /** The invocation, then those in its arguments. */
  callsDepthFirst: <Property extends PropertySource>(
    invocation: TransformInvocation<Property>,
  ): readonly TransformInvocation<Property>[] => [
    invocation,
    ...invocation.arguments.flatMap(({ source }) =>
      source.kind === 'actionTransformRef' ? TransformCall.callsDepthFirst(source.invocation) : [],
    ),
  ],

  /** Every argument, each followed by those of the invocation that it holds. */
  argumentsDepthFirst: <Property extends PropertySource>(
    invocation: TransformInvocation<Property>,
  ): readonly TransformArgument<Property>[] =>
    invocation.arguments.flatMap((argument) =>
      argument.source.kind === 'actionTransformRef'
        ? [argument, ...TransformCall.argumentsDepthFirst(argument.source.invocation)]
        : [argument],
    ),

  /** The invocation with another call in the place of itself and of each that it holds, innermost first. */
  mapCalls<Property extends PropertySource>(
    invocation: TransformInvocation<Property>,
    map: (call: TransformInvocation<Property>, around: ArgumentsAround) => TransformInvocation<Property>,
    around: ArgumentsAround = [],
  ): TransformInvocation<Property> {
    // The calls inside are replaced before the one that holds them, so `map` sees arguments that
    // are already mapped. The path grows by one name for each level: the outermost call gets `[]`,
    // one in its `reward` argument gets `['reward']`, and one in the `item` argument of that gets
    // `['reward', 'item']`.
    const args = mapIfChanged(invocation.arguments, (argument) => {
      const { source, parameterName } = argument
      if (source.kind !== 'actionTransformRef') return argument
      const nested = TransformCall.mapCalls(source.invocation, map, [...around, parameterName])
      // An unchanged nested call must keep its argument too, or `mapIfChanged` would take the list
      // as changed.
      return nested === source.invocation ? argument : { ...argument, source: { ...source, invocation: nested } }
    })
    // `map` runs for each call, even if its arguments stayed the same. The tree keeps its identity
    // only if `map` returns the call that it was given.
    return map(args === invocation.arguments ? invocation : { ...invocation, arguments: args }, around)
  },

  /** The invocation with other properties in its arguments, also in those of the calls that it holds. */
  mapProperties<Property extends PropertySource>(
    invocation: TransformInvocation<Property>,
    map: (property: Property) => Property,
  ): TransformInvocation<Property> {
    const args = mapIfChanged(invocation.arguments, (argument) => {
      const { source } = argument
      if (source.kind === 'domainProperty') {
        // `map` has to return the same source to say that nothing changed. An equal copy counts as
        // a change and rebuilds the calls up to the outermost.
        const mapped = map(source)
        return mapped === source ? argument : { ...argument, source: mapped }
      }
      // Static values, action literals and placeholders hold no property, so `map` never sees
      // them.
      if (source.kind !== 'actionTransformRef') return argument
      const nested = TransformCall.mapProperties(source.invocation, map)
      return nested === source.invocation ? argument : { ...argument, source: { ...source, invocation: nested } }
    })
    return args === invocation.arguments ? invocation : { ...invocation, arguments: args }
  },

  restoreStaticSource: (json: unknown): Result<StaticSource, RestoreError> =>
    Result.map(restoreValue(json, 'static source'), (value) => ({ kind: 'static', value })),

  restoreActionLiteralSource: (json: unknown): Result<ActionLiteralSource, RestoreError> =>
    Result.map(restoreValue(json, 'action literal source'), (value) => ({ kind: 'actionLiteral', value })),

  // `??` goes on to the text only when the shape gave no refusal.
  restorePlaceholderSource: (json: unknown): Result<PlaceholderSource, RestoreError> =>
    RestoreError.unlessClosedObject(json, 'placeholder source', ['kind', 'value']) ??
    Result.map(RestoreError.textAt(['value'], RestoreError.fieldsOf(json).value), (value) => ({
      kind: 'placeholder',
      value,
    })),

  /** Nested invocations take the same sources as the outer one. Their depth is bounded: packages come from elsewhere. */
  restoreInvocation<Property extends PropertySource>(
    json: unknown,
    restoreProperty: Restorer<Property>,
    traversal = new NestedTreeTraversal(),
  ): Result<TransformInvocation<Property>, RestoreError> {
    const refusal = RestoreError.unlessClosedObject(json, 'transform invocation', ['target', 'arguments'])
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    // Past the depth limit the second function makes the refusal instead of the third being run.
    // Its path is empty because the levels above add the place: each puts `arguments`, the index,
    // `source` and `invocation` in front.
    return traversal.visit(
      fields,
      ({ kind }) => RestoreError.invalidValue([], kind),
      (inner) => {
        // `inner` must be handed on. Without it a nested call would take the default, a new
        // traversal, and the depth would be counted from the start at each level.
        const restoreNested = (nested: unknown) => TransformCall.restoreInvocation(nested, restoreProperty, inner)
        const restoreSource = (source: unknown) => restoreArgumentSource(source, restoreProperty, restoreNested)
        return Result.combine({
          target: () => RestoreError.at(['target'], TransformTarget.restore(fields.target)),
          arguments: () =>
            RestoreError.traverseArray(['arguments'], fields.arguments, (item) => restoreArgument(item, restoreSource)),
        })
      },
    )
  },
}

/**
 * Checks the shape and the name of an argument and leaves the source to the given function. That
 * function sees the source alone, so its refusal gets `source` put before its path here.
 */
export function restoreArgument<Source>(
  json: unknown,
  restoreSource: (json: unknown) => Result<Source, DomainRefusal>,
): Result<{ readonly parameterName: TransformParameterName; readonly source: Source }, RestoreError> {
  const refusal = RestoreError.unlessClosedObject(json, 'transform argument', ['parameterName', 'source'])
  if (refusal) return refusal
  const fields = RestoreError.fieldsOf(json)
  return Result.combine({
    parameterName: () => RestoreError.parseAt(['parameterName'], fields.parameterName, TransformParameterName),
    source: () => RestoreError.at(['source'], restoreSource(fields.source)),
  })
}

function restoreArgumentSource<Property extends PropertySource>(
  json: unknown,
  restoreProperty: Restorer<Property>,
  restoreInvocation: Restorer<TransformInvocation<Property>>,
): Result<TransformArgumentSource<Property>, RestoreError> {
  // Just an object is asked for at first, since the permitted fields depend on the kind. Each
  // branch then checks its own fields.
  const refusal = RestoreError.unlessObject(json, 'transform argument source')
  if (refusal) return refusal
  const { kind, invocation } = RestoreError.fieldsOf(json)
  switch (kind) {
    case 'domainProperty':
      return restoreProperty(json)
    case 'static':
      return TransformCall.restoreStaticSource(json)
    case 'actionLiteral':
      return TransformCall.restoreActionLiteralSource(json)
    case 'placeholder':
      return TransformCall.restorePlaceholderSource(json)
    case 'actionTransformRef':
      // `restoreInvocation` sees only the nested call, so a further key beside it has to be
      // refused here.
      return (
        RestoreError.unlessOnlyFields(json, ['kind', 'invocation']) ??
        Result.map(RestoreError.at(['invocation'], restoreInvocation(invocation)), (nested) => ({
          kind,
          invocation: nested,
        }))
      )
    default:
      // A source without a `kind` ends here too, as `undefined` fits no case.
      return Result.failure(RestoreError.invalidField(['kind'], 'transform argument source', kind))
  }
}

/** For places that take only a property of the own row or a fixed value. */
export function restorePropertyValueSource(json: unknown): Result<OwnPropertySource | StaticSource, RestoreError> {
  const refusal = RestoreError.unlessObject(json, 'property or static source')
  if (refusal) return refusal
  const { kind } = RestoreError.fieldsOf(json)
  // Own properties alone are taken: a `domainProperty` that holds a `source` in place of a
  // `propertyId` is refused.
  if (kind === 'domainProperty') return restoreOwnPropertySource(json)
  if (kind === 'static') return TransformCall.restoreStaticSource(json)
  // Kinds that an argument accepts, such as `placeholder` or `actionTransformRef`, are refused
  // here.
  return Result.failure(RestoreError.invalidField(['kind'], 'domainProperty or static source', kind))
}

/**
 * Both forms have the kind `domainProperty`, so the field that they carry tells them apart. One
 * form never equals the other.
 */
function samePropertySource(a: PropertySource, b: PropertySource): boolean {
  if ('source' in a) return 'source' in b && BindingSource.equals(a.source, b.source)
  return 'propertyId' in b && a.propertyId === b.propertyId
}

function renameInSource<Property extends PropertySource>(
  source: TransformArgumentSource<Property>,
  oldId: PackageId,
  newId: PackageId,
): TransformArgumentSource<Property> {
  switch (source.kind) {
    case 'domainProperty':
      return renameInPropertySource(source, oldId, newId)
    case 'actionTransformRef': {
      const invocation = TransformInvocation.renamePackageId(source.invocation, oldId, newId)
      return invocation === source.invocation ? source : { ...source, invocation }
    }
    // Values are not searched for the package: when `base` is renamed, a static value `base` stays
    // as it is.
    case 'static':
    case 'actionLiteral':
    case 'placeholder':
      return source
    default:
      // Makes the compiler point here when a kind of source is added without a case.
      return assertNever(source)
  }
}

function renameInPropertySource<Property extends PropertySource>(
  property: Property,
  oldId: PackageId,
  newId: PackageId,
): Property {
  // An own property is an id with no package beside it, so only a binding source is renamed.
  if (!('source' in property)) return property
  const source = BindingSource.renamePackageId(property.source, oldId, newId)
  return source === property.source ? property : { ...property, source }
}

/**
 * Parses the two ids and nothing else. Callers must have checked the kind and the set of fields
 * before, as both methods of `TransformTarget` do.
 */
function restoreSelected(json: unknown): Result<SelectedTransformTarget, RestoreError> {
  const fields = RestoreError.fieldsOf(json)
  return Result.map(
    Result.combine({
      packageId: () => RestoreError.parseAt(['transformPackageId'], fields.transformPackageId, PackageId),
      id: () => RestoreError.parseAt(['transformId'], fields.transformId, ActionTransformId),
    }),
    ({ packageId, id }) => TransformTarget.selected(packageId, id),
  )
}

/**
 * Closed to `kind` and `source`, so the form of domain types is refused: `propertyId` counts as a
 * further key.
 */
const restoreResourcePropertySource = (json: unknown): Result<ResourcePropertySource, RestoreError> =>
  RestoreError.unlessClosedObject(json, 'domain property source', ['kind', 'source']) ??
  Result.map(RestoreError.at(['source'], BindingSource.restore(RestoreError.fieldsOf(json).source)), (source) => ({
    kind: 'domainProperty',
    source,
  }))

/**
 * The counterpart for domain types: here `source` is the further key, and `propertyId` must parse.
 */
const restoreOwnPropertySource = (json: unknown): Result<OwnPropertySource, RestoreError> =>
  RestoreError.unlessClosedObject(json, 'domain property source', ['kind', 'propertyId']) ??
  Result.map(
    RestoreError.parseAt(['propertyId'], RestoreError.fieldsOf(json).propertyId, PropertyId),
    (propertyId) => ({ kind: 'domainProperty', propertyId }),
  )

/**
 * Checks that there is no key besides `kind` and `value`, but does not compare the kind. The
 * caller must have chosen by it already, since the result gets the kind of the method that was
 * called.
 */
function restoreValue(json: unknown, expected: string): Result<StaticValue, RestoreError> {
  const refusal = RestoreError.unlessClosedObject(json, expected, ['kind', 'value'])
  if (refusal) return refusal
  const { value } = RestoreError.fieldsOf(json)
  // The result holds what `normalize` gives, not the raw value, and a refusal by it is placed at
  // `value`.
  return RestoreError.invalidValueAt(['value'], value, StaticValue.normalize(value))
}
