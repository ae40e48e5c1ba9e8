/*
 * Keeps the resources of a package by id and puts each edit through the rules of that kind of
 * resource. An abstract base does the shared work: it checks the parent where an edit can change
 * it, then passes a rules object to the inherited editing methods. Two concrete classes supply
 * those rules and a `regenerate` that maps an empty result to one shared instance. Master data
 * also answers questions along the parent chain and about array elements, the latter from an index
 * that is built on first use and kept in the instance.
 */
import {
  ancestorsOf,
  ParentRef,
  type PlacedResource,
  type ResourceId,
  selfAndAncestors,
} from '#core/model/references/parent-ref.ts'
import { Collection, EditableCollection } from '#core/values/collections/collection.ts'
import { CoreError, type DuplicateError, type NotFoundError } from '#core/values/errors/core-error.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type {
  DomainTypeId,
  MasterDataResourceId,
  PackageId,
  UserDataResourceId,
} from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { MasterDataResource } from './master-data-resource.ts'
import type { ResourceParentCycle } from './resource-error.ts'
import {
  type ActionListAuthoredTwice,
  actionListAuthoringConflicts,
  compareArrayElementPosition,
} from './resource-hierarchy.ts'
import { UserDataResource } from './user-data-resource.ts'

/**
 * Only a `get` is asked for, so the parent check works on whatever can find resources by id.
 */
type ResourceLookup<Id extends ResourceId, Resource> = { readonly get: (id: Id) => Resource | undefined }

/** A parent must exist and must not lead back to the resource. What is wrong further up is not its own fault. */
export function checkResourceParent<Id extends ResourceId, Resource extends PlacedResource<Id>>(
  collection: ResourceLookup<Id, Resource>,
  resource: Resource,
): Result<undefined, NotFoundError | ResourceParentCycle> {
  const parentId = ParentRef.parentId(resource.parent)
  // Without a parent id there is nothing that could be absent or lead back.
  if (parentId === undefined) return Result.success()
  const { end } = ancestorsOf(collection, resource)
  // A circle counts only when it closes at this resource. If a hangs under b, and b and c are each
  // other's parents, the walk from a ends in a circle too, but not at a, so a passes.
  if (end.kind === 'cycle' && end.parentId === resource.id) {
    return Result.failure({ kind: 'resourceParentCycle', resourceId: resource.id, parentId })
  }
  // The id that was not found must be the direct parent. If the parent exists and only its own
  // parent is gone, the two ids differ and the resource passes.
  if (end.kind === 'missingParent' && end.parentId === parentId) {
    return Result.failure(CoreError.notFound('Resource (parent)', parentId))
  }
  return Result.success()
}

/** What a collection does with its resources. */
type ResourceRules<Id extends ResourceId, Resource> = {
  readonly keyOf: (resource: Resource) => Id
  readonly duplicateError: (resource: Resource) => DuplicateError
  readonly missingError: (id: Id) => NotFoundError
  /**
   * The result must keep the ids distinct, because `#mapped` takes a collision for a broken
   * invariant and gives the caller no failure to handle.
   */
  readonly renamePackageId: (resource: Resource, oldId: PackageId, newId: PackageId) => Resource
  readonly withClearedLocalTypeRefs: (resource: Resource, typeId: DomainTypeId) => Resource
}

type EditRefusal = DuplicateError | NotFoundError | ResourceParentCycle

/**
 * `Self` is the concrete subclass, so that the edits inherited from here give back that subclass
 * and not the base type.
 */
abstract class ResourceCollection<
  Id extends ResourceId,
  Resource extends PlacedResource<Id>,
  Self extends ResourceCollection<Id, Resource, Self>,
> extends EditableCollection<Id, Resource, Self> {
  /**
   * Handed on with each add, replace and mapping; the base class itself takes no rules in its
   * constructor.
   */
  readonly #rules: ResourceRules<Id, Resource>

  protected constructor(byId: ReadonlyMap<Id, Resource>, rules: ResourceRules<Id, Resource>) {
    super(byId)
    this.#rules = rules
  }

  addNew(resource: Resource): Result<Self, EditRefusal> {
    // The parent is checked first, so a resource with both a faulty parent and an id in use is
    // refused for its parent.
    return Result.flatMap(checkResourceParent(this, resource), () => this.addUnique(resource, this.#rules))
  }

  /** A faulty parent that the resource had before does not stop other edits. */
  replace(this: Self, resource: Resource): Result<Self, EditRefusal> {
    const stored = this.get(resource.id)
    const parentId = ParentRef.parentId(resource.parent)
    // Only the parent ids are compared. An element that moves to another index under the same
    // parent skips the check, and so does a resource that stays without a parent. If nothing is
    // stored under the id, the check runs in any case.
    const keepsParent = stored !== undefined && ParentRef.parentId(stored.parent) === parentId
    const parent = keepsParent ? Result.success() : checkResourceParent(this, resource)
    return Result.flatMap(parent, () => this.replaceUnique(resource, this.#rules))
  }

  /** Ids that are not there are ignored. */
  removeAll(this: Self, ids: Iterable<Id>): Self {
    return this.withRemovedKeys(ids)
  }

  renamePackageId(this: Self, oldId: PackageId, newId: PackageId): Self {
    return this.#mapped((resource) => this.#rules.renamePackageId(resource, oldId, newId))
  }

  /** Without what the resources read and write of a deleted type of their package. */
  withClearedLocalTypeRefs(this: Self, typeId: DomainTypeId): Self {
    return this.#mapped((resource) => this.#rules.withClearedLocalTypeRefs(resource, typeId))
  }

  /**
   * Both mappings keep the ids apart, so callers get a plain collection. A mapper that made two
   * ids equal would fail here.
   */
  #mapped(this: Self, mapper: (resource: Resource) => Resource): Self {
    return Result.unwrapInvariant(
      this.mapUniqueEntries(mapper, this.#rules),
      'resource mapping retains distinct resource IDs',
    )
  }
}

/**
 * Must stand above the class: its static empty instance is created while the class is evaluated,
 * and the constructor reads this constant at that moment.
 */
const MASTER_DATA_RULES: ResourceRules<MasterDataResourceId, MasterDataResource> = {
  keyOf: ({ id }) => id,
  duplicateError: ({ id }) => CoreError.duplicate('MasterDataResourceId', id),
  missingError: (id) => CoreError.notFound('MasterDataResource', id),
  renamePackageId: MasterDataResource.renamePackageId,
  withClearedLocalTypeRefs: MasterDataResource.withClearedLocalTypeRefs,
}

/** The master data resources of one package. */
export class MasterDataResourceCollection extends ResourceCollection<
  MasterDataResourceId,
  MasterDataResource,
  MasterDataResourceCollection
> {
  /**
   * Built with the constructor directly, since `regenerate` would read this very field before it
   * is set.
   */
  static readonly #empty = new MasterDataResourceCollection(new Map())

  /**
   * Elements by parent and array property, filled by the first lookup. Nothing resets it, so the
   * entries of an instance must stay as they were when it was built.
   */
  #arrayElements: ReadonlyMap<string, readonly MasterDataResource[]> | undefined

  private constructor(byId: ReadonlyMap<MasterDataResourceId, MasterDataResource>) {
    super(byId, MASTER_DATA_RULES)
  }

  static empty(): MasterDataResourceCollection {
    return MasterDataResourceCollection.#empty
  }

  static from(resources: Iterable<MasterDataResource>): Result<MasterDataResourceCollection, DuplicateError> {
    // Goes through `regenerate`, so that an input without resources gives the shared empty
    // instance.
    const build = (byId: ReadonlyMap<MasterDataResourceId, MasterDataResource>) =>
      MasterDataResourceCollection.#empty.regenerate(byId)
    return Collection.buildUnique({ items: resources, ...MASTER_DATA_RULES, build })
  }

  protected override regenerate(
    byId: ReadonlyMap<MasterDataResourceId, MasterDataResource>,
  ): MasterDataResourceCollection {
    // An edit that removes the last resource ends at the shared instance as well.
    return byId.size === 0 ? MasterDataResourceCollection.#empty : new MasterDataResourceCollection(byId)
  }

  /** The elements of an array property of the parent's model, in the order in which the backend gets them. */
  getArrayElementChildren(
    parentId: MasterDataResourceId,
    arrayProperty: KvxPropertyName,
  ): readonly MasterDataResource[] {
    // Sorting comes before grouping because `Map.groupBy` keeps the order of its input, so each
    // group is sorted already: indexes 10, 0, 9 come out as 0, 9, 10. Resources that are no
    // elements are grouped under their parent kind, which has no slash and so cannot meet an array
    // key.
    this.#arrayElements ??= Map.groupBy(this.toArray().toSorted(compareArrayElementPosition), ({ parent }) =>
      parent.kind === 'arrayElement' ? arrayKey(parent.parentId, parent.arrayProperty) : parent.kind,
    )
    return this.#arrayElements.get(arrayKey(parentId, arrayProperty)) ?? []
  }

  /** The nearest resource that has a mount of its own, the resource itself included. */
  effectiveMountOwner(resource: MasterDataResource): MasterDataResource | undefined {
    return selfAndAncestors(this, resource).find(({ ownMountPath }) => ownMountPath !== undefined)
  }

  /**
   * Undefined when neither the resource nor an ancestor has a mount of its own.
   */
  resolveEffectiveMountPath(resource: MasterDataResource): MountPath | undefined {
    return this.effectiveMountOwner(resource)?.ownMountPath
  }

  collectActionListAuthoringConflicts(): readonly ActionListAuthoredTwice[] {
    return actionListAuthoringConflicts(this)
  }
}

/**
 * Used for filling the index and for reading it, so both sides must build the key here. It may
 * stand below the class because it is called only when a method runs.
 */
const arrayKey = (parentId: MasterDataResourceId, arrayProperty: KvxPropertyName): string =>
  `${parentId}/${arrayProperty}`

/**
 * As with master data, this must be set before the class below creates its static empty instance.
 */
const USER_DATA_RULES: ResourceRules<UserDataResourceId, UserDataResource> = {
  keyOf: ({ id }) => id,
  duplicateError: ({ id }) => CoreError.duplicate('UserDataResourceId', id),
  missingError: (id) => CoreError.notFound('User data resource', id),
  renamePackageId: UserDataResource.renamePackageId,
  withClearedLocalTypeRefs: UserDataResource.withClearedLocalTypeRefs,
}

/** The user data resources of one package. */
export class UserDataResourceCollection extends ResourceCollection<
  UserDataResourceId,
  UserDataResource,
  UserDataResourceCollection
> {
  /**
   * Bypasses `regenerate` for the same reason as its master data counterpart: the field cannot be
   * read before it is set.
   */
  static readonly #empty = new UserDataResourceCollection(new Map())

  private constructor(byId: ReadonlyMap<UserDataResourceId, UserDataResource>) {
    super(byId, USER_DATA_RULES)
  }

  static empty(): UserDataResourceCollection {
    return UserDataResourceCollection.#empty
  }

  static from(resources: Iterable<UserDataResource>): Result<UserDataResourceCollection, DuplicateError> {
    const build = (byId: ReadonlyMap<UserDataResourceId, UserDataResource>) =>
      UserDataResourceCollection.#empty.regenerate(byId)
    return Collection.buildUnique({ items: resources, ...USER_DATA_RULES, build })
  }

  protected override regenerate(byId: ReadonlyMap<UserDataResourceId, UserDataResource>): UserDataResourceCollection {
    // Keeps one instance for all empty results, whether they come from `from` or from an edit.
    return byId.size === 0 ? UserDataResourceCollection.#empty : new UserDataResourceCollection(byId)
  }
}
