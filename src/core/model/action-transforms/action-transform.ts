/*
 * Turns stored JSON into a checked transform, writes it back in the same form, and keeps the
 * transforms of a package in a collection whose edits return a collection or an error instead of
 * changing it in place. Restoring and `toSnapshotDto` mirror each other, so a field added to the
 * type needs a place in both. A rename that finds nothing to change returns the same object, for a
 * transform as for the collection, so callers can detect a change with `===`.
 */
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { Collection, EditableCollection, mapIfChanged } from '#core/values/collections/collection.ts'
import { CoreError, type DuplicateError, type NotFoundError } from '#core/values/errors/core-error.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { Stored, storedRecord } from '#core/values/errors/stored-record.ts'
import { ActionTransformId, type PackageId } from '#core/values/names/identifiers.ts'
import { ActionTransformName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { ActionTransformOutput } from './transform-output.ts'
import { ActionTransformParameter, ActionTransformParameterCollection } from './transform-parameter.ts'

/**
 * `satisfies` has the compiler check these against `ActionCategory` while `as const` keeps the
 * exact words for the type of `category`. The text passed to `Stored.oneOf` repeats them, so the
 * two have to change together.
 */
const CATEGORIES = ['verify', 'consume', 'acquire'] as const satisfies readonly ActionCategory[]

/** A reusable request program: parameters, and the actions that it sends with their arguments. */
export type ActionTransform = {
  readonly id: ActionTransformId
  readonly name: ActionTransformName
  /** What it produces. */
  readonly category: (typeof CATEGORIES)[number]
  readonly parameters: ActionTransformParameterCollection
  readonly outputs: readonly ActionTransformOutput[]
  /** Resources of other packages that the outputs may name, each once. */
  readonly importedResourceRefs: readonly ResourceRef[]
}

/** The content of a transform's file. */
export type ActionTransformSnapshot = Omit<ActionTransform, 'parameters' | 'importedResourceRefs'> & {
  readonly parameters: readonly ActionTransformParameter[]
  /** Never empty. */
  readonly importedResourceRefs?: readonly ResourceRef[]
}

export const ActionTransform = {
  // Touches references in outputs and imports, not the transform's own id or name, which
  // `ActionTransformCollection.renamePackageId` relies on.
  renamePackageId(transform: ActionTransform, oldId: PackageId, newId: PackageId): ActionTransform {
    const outputs = mapIfChanged(transform.outputs, (output) =>
      ActionTransformOutput.renamePackageId(output, oldId, newId),
    )
    const importedResourceRefs = mapIfChanged(transform.importedResourceRefs, (ref) =>
      ResourceRef.renamePackageId(ref, oldId, newId),
    )
    // Works because `mapIfChanged` returns its input array when no element changed; an element
    // rename that always copied would make this false each time.
    const isSame = outputs === transform.outputs && importedResourceRefs === transform.importedResourceRefs
    return isSame ? transform : { ...transform, outputs, importedResourceRefs }
  },

  toSnapshotDto: ({
    id,
    name,
    category,
    parameters,
    outputs,
    importedResourceRefs,
  }: ActionTransform): ActionTransformSnapshot => ({
    id,
    name,
    category,
    parameters: parameters.toArray(),
    outputs,
    ...(importedResourceRefs.length === 0 ? {} : { importedResourceRefs }),
  }),
}

export const restoreActionTransform = storedRecord('action transform', () => ({
  id: Stored.parsed(ActionTransformId),
  name: Stored.parsed(ActionTransformName),
  category: Stored.oneOf(CATEGORIES, 'verify, consume or acquire'),
  parameters: (path, parameters) =>
    Result.map(
      RestoreError.traverseArray(path, parameters, ActionTransformParameter.restore),
      ActionTransformParameterCollection.of,
    ),
  outputs: Stored.list(ActionTransformOutput.restore),
  // A missing list counts as empty. For a repeated key the Map keeps the first position but the
  // last value: A, B, A' ends as A', B.
  importedResourceRefs: (path, refs) =>
    Result.map(RestoreError.traverseArray(path, RestoreError.listOrNone(refs), ResourceRef.restore), (restored) => [
      ...new Map(restored.map((ref) => [ResourceRef.toKey(ref), ref])).values(),
    ]),
}))

/**
 * Shared by building, adding, replacing and renaming, so that all of them refuse the same
 * duplicates.
 */
const RULES = {
  keyOf: ({ id }: ActionTransform): ActionTransformId => id,
  duplicateError: ({ id }: ActionTransform): DuplicateError => CoreError.duplicate('ActionTransformId', id),
  missingError: (id: ActionTransformId): NotFoundError => CoreError.notFound('ActionTransform', id),
  secondaryKeys: [
    {
      extract: ({ name }: ActionTransform): unknown => name,
      onCollision: ({ name }: ActionTransform): DuplicateError => CoreError.duplicate('ActionTransformName', name),
    },
  ],
}

/** The transforms of one package, no two of one name. */
export class ActionTransformCollection extends EditableCollection<
  ActionTransformId,
  ActionTransform,
  ActionTransformCollection
> {
  /**
   * Made by the constructor and not through `regenerate`, which would read this field before it is
   * set.
   */
  static readonly #empty = new ActionTransformCollection(new Map())

  static empty(): ActionTransformCollection {
    return ActionTransformCollection.#empty
  }

  static from(transforms: Iterable<ActionTransform>): Result<ActionTransformCollection, DuplicateError> {
    // `regenerate` is an instance method, so the empty collection serves as the instance to call
    // it on; an empty map gives back that same instance.
    const build = (byKey: ReadonlyMap<ActionTransformId, ActionTransform>) =>
      ActionTransformCollection.#empty.regenerate(byKey)
    return Collection.buildUnique({ items: transforms, ...RULES, build })
  }

  protected override regenerate(byKey: ReadonlyMap<ActionTransformId, ActionTransform>): ActionTransformCollection {
    return byKey.size === 0 ? ActionTransformCollection.empty() : new ActionTransformCollection(byKey)
  }

  addNew(transform: ActionTransform): Result<ActionTransformCollection, DuplicateError> {
    return this.addUnique(transform, RULES)
  }

  /**
   * The id has to be present already, and the name may change as long as no other transform has
   * it.
   */
  replace(transform: ActionTransform): Result<ActionTransformCollection, DuplicateError | NotFoundError> {
    return this.replaceUnique<DuplicateError | NotFoundError>(transform, RULES)
  }

  remove(id: ActionTransformId): Result<ActionTransformCollection, NotFoundError> {
    return this.removeExisting(id, RULES.missingError)
  }

  renamePackageId(oldId: PackageId, newId: PackageId): ActionTransformCollection {
    const renamed = this.mapUniqueEntries(
      (transform) => ActionTransform.renamePackageId(transform, oldId, newId),
      RULES,
    )
    // Transforms can clash by id or name, and the rename changes neither, so a failure here would
    // mean a broken rule in the code and not bad input.
    return Result.unwrapInvariant(renamed, 'a new package id leaves the ids and names of transforms as they are')
  }
}
