/*
 * Models the calls by which an overlay fills action properties and keeps them in a collection
 * keyed by target property. Stored data is restored one transform at a time and then checked for
 * two transforms of one property, with failures returned as results that carry a path. Equality
 * ignores order, and renaming a package id rewrites the calls but not the keys.
 */
import {
  type OwnPropertySource,
  TransformCall,
  TransformInvocation,
} from '#core/model/bindings/transform-invocation.ts'
import { Collection, EditableCollection } from '#core/values/collections/collection.ts'
import { CoreError, type DuplicateError } from '#core/values/errors/core-error.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { type PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/**
 * The type of the modes is derived from this list and restore checks against it, so a new mode
 * belongs here. The wording of the error in restore is a separate text that has to be changed
 * along with it.
 */
const MODES = ['replace', 'append'] as const

/** Whether the transform's actions take the place of the property's own or follow them. */
export type ActionPropertyTransformMode = (typeof MODES)[number]

/** An overlay fills an action property of each row by a call whose arguments read that row. */
export type ActionPropertyTransform = {
  readonly targetPropertyId: PropertyId
  readonly invocation: TransformInvocation<OwnPropertySource>
  readonly mode: ActionPropertyTransformMode
}

export const ActionPropertyTransform = {
  /** The invocation is given in its stored form. */
  create: (
    targetPropertyId: PropertyId,
    invocation: unknown,
    mode: ActionPropertyTransformMode,
  ): Result<ActionPropertyTransform, RestoreError> =>
    Result.map(
      RestoreError.at(['invocation'], TransformInvocation.restoreOfDomainType(invocation)),
      (restored): ActionPropertyTransform => ({ targetPropertyId, invocation: restored, mode }),
    ),

  // The cheap comparisons come first, so the calls with their arguments are compared only if
  // property and mode agree.
  same: (a: ActionPropertyTransform, b: ActionPropertyTransform): boolean =>
    a === b ||
    (a.targetPropertyId === b.targetPropertyId &&
      a.mode === b.mode &&
      TransformInvocation.equals(a.invocation, b.invocation)),

  renamePackageId(transform: ActionPropertyTransform, oldId: PackageId, newId: PackageId): ActionPropertyTransform {
    const invocation = TransformInvocation.renamePackageId(transform.invocation, oldId, newId)
    // If the call comes back as the same object, so does the transform, and a caller can see by
    // identity that nothing has changed.
    return invocation === transform.invocation ? transform : { ...transform, invocation }
  },

  restore(json: unknown): Result<ActionPropertyTransform, RestoreError> {
    // The shape is checked before any field is read, since fieldsOf takes the value to be an
    // object.
    const refusal = RestoreError.unlessClosedObject(json, 'action property transform', [
      'targetPropertyId',
      'invocation',
      'mode',
    ])
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    // The first failure ends the restoring, in the order target property, mode, invocation. If
    // both the mode and the invocation are bad, only the mode is reported.
    const target = RestoreError.parseAt(['targetPropertyId'], fields.targetPropertyId, PropertyId)
    if (target.kind === 'failure') return target
    const mode = RestoreError.oneOfAt(['mode'], fields.mode, MODES, 'replace or append')
    if (mode.kind === 'failure') return mode
    // The invocation is still in its stored form here. It is create that restores it and puts
    // 'invocation' in front of the path of its errors.
    return ActionPropertyTransform.create(target.value, fields.invocation, mode.value)
  },
}

/**
 * Shared by from and renamePackageId, so that both find keys and report duplicates in the same
 * way.
 */
const RULES = {
  keyOf: (transform: ActionPropertyTransform): PropertyId => transform.targetPropertyId,
  duplicateError: (transform: ActionPropertyTransform): DuplicateError =>
    CoreError.duplicate('TargetPropertyId', transform.targetPropertyId),
}

/** The transforms of one overlay, one for each property at most. */
export class ActionPropertyTransformCollection extends EditableCollection<
  PropertyId,
  ActionPropertyTransform,
  ActionPropertyTransformCollection
> {
  /**
   * Building from nothing and regenerating to nothing both lead to this object, so empty
   * collections can be compared by identity. Any further way to construct a collection has to keep
   * to that.
   */
  static readonly #empty = new ActionPropertyTransformCollection(new Map())

  static empty(): ActionPropertyTransformCollection {
    return ActionPropertyTransformCollection.#empty
  }

  static from(
    transforms: Iterable<ActionPropertyTransform>,
  ): Result<ActionPropertyTransformCollection, DuplicateError> {
    const build = (byKey: ReadonlyMap<PropertyId, ActionPropertyTransform>) =>
      byKey.size === 0 ? ActionPropertyTransformCollection.empty() : new ActionPropertyTransformCollection(byKey)
    return Collection.buildUnique({ items: transforms, ...RULES, build })
  }

  static restore(json: unknown): Result<ActionPropertyTransformCollection, RestoreError> {
    // Errors get the index of their transform in the path, so a bad mode in the first one is
    // reported at 0, 'mode'.
    const transforms = RestoreError.traverseArray([], json, ActionPropertyTransform.restore)
    if (transforms.kind === 'failure') return transforms
    // Duplicates show only when all transforms are restored. Such an error concerns the array as a
    // whole and therefore gets an empty path.
    return RestoreError.at([], ActionPropertyTransformCollection.from(transforms.value))
  }

  protected override regenerate(
    byKey: ReadonlyMap<PropertyId, ActionPropertyTransform>,
  ): ActionPropertyTransformCollection {
    return byKey.size === 0 ? ActionPropertyTransformCollection.empty() : new ActionPropertyTransformCollection(byKey)
  }

  /** The order of the transforms does not matter. */
  equals(other: ActionPropertyTransformCollection): boolean {
    // Checking one direction is enough, because keys are unique and the sizes agree. If the other
    // collection holds both a and b and has size 2, there is no room in it for a third.
    return this === other || (this.size === other.size && this.every((transform) => other.holds(transform)))
  }

  /**
   * The property finds the candidate, and then mode and call must agree too, so a transform of the
   * same property with another mode is not held.
   */
  holds(transform: ActionPropertyTransform): boolean {
    const own = this.get(transform.targetPropertyId)
    return own !== undefined && ActionPropertyTransform.same(own, transform)
  }

  /** Every call, each followed by those in its arguments. */
  invocations(): readonly TransformInvocation<OwnPropertySource>[] {
    return this.toArray().flatMap(({ invocation }) => TransformCall.callsDepthFirst(invocation))
  }

  renamePackageId(oldId: PackageId, newId: PackageId): ActionPropertyTransformCollection {
    const renamed = this.mapUniqueEntries(
      (transform) => ActionPropertyTransform.renamePackageId(transform, oldId, newId),
      RULES,
    )
    // The keys are target properties, which the renaming leaves alone, so no two transforms can
    // collide. A failure would be an error in the program and is not passed on to the caller.
    return Result.unwrapInvariant(renamed, 'a new package id leaves the target properties as they are')
  }
}
