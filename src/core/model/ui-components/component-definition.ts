/*
 * Keeps the UI component definitions of a package and the ordered items inside them. Stored JSON
 * is restored into maps keyed by id, and duplicate ids are refused at both levels. Weaker faults,
 * such as a bad or repeated class name, do not stop restoring; collectStructuralErrors gathers
 * them on request. The collection passes storing, checking and renaming on to the functions of the
 * single definition, and its edits return a new collection or an error.
 */
import { Collection, EditableCollection, mapIfChanged } from '#core/values/collections/collection.ts'
import { CoreError, type DuplicateError, type NotFoundError } from '#core/values/errors/core-error.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { Stored, storedRecord } from '#core/values/errors/stored-record.ts'
import { type PackageId, UiComponentDefinitionId, type UiComponentItemId } from '#core/values/names/identifiers.ts'
import { ComponentClassName, type UnverifiedComponentClassName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { UiComponentItem } from './component-item.ts'
import { restoreUiComponentTarget, UiComponentTarget } from './component-target.ts'
import { itemShapeDefects, type UiItemShapeDefect } from './item-defects.ts'

/** The UI components that a package generates for one of its types, or for a list inside it. */
export type UiComponentDefinition = {
  readonly id: UiComponentDefinitionId
  readonly target: UiComponentTarget
  /** In authored order. */
  readonly items: ReadonlyMap<UiComponentItemId, UiComponentItem>
}

export type UiItemDefect =
  { readonly code: 'uiInvalidComponentClassName'; readonly value: UnverifiedComponentClassName } | UiItemShapeDefect

/**
 * A defect of an item carries the item's id and class name, while a shared class name belongs to
 * several items and carries their number instead.
 */
type UiComponentStructuralError =
  | (UiItemDefect & {
      readonly itemId: UiComponentItemId
      readonly componentClassName: UnverifiedComponentClassName
    })
  | {
      readonly code: 'duplicateUiComponentClassNameInDefinition'
      readonly componentClassName: UnverifiedComponentClassName
      readonly occupantCount: number
    }

export const UiComponentDefinition = {
  /** Nothing for an item that the definition lacks. */
  itemDefects(definition: UiComponentDefinition, itemId: UiComponentItemId): readonly UiItemDefect[] {
    const item = definition.items.get(itemId)
    // Defects of the class name come before those of the shape, and the tests rely on that order.
    return item === undefined ? [] : [...classNameDefects(item), ...itemShapeDefects(item)]
  },

  collectStructuralErrors(definition: UiComponentDefinition): readonly UiComponentStructuralError[] {
    const items = [...definition.items.values()]
    // Groups by the exact text, valid or not, in order of first appearance. The items Name, Name
    // and Value give groups of 2 and 1, so one error is reported for "Name" with the count 2.
    const byClassName = Map.groupBy(items, ({ componentClassName }) => componentClassName)
    return [
      ...items.flatMap(({ id: itemId, componentClassName }) =>
        UiComponentDefinition.itemDefects(definition, itemId).map((defect) => ({
          ...defect,
          itemId,
          componentClassName,
        })),
      ),
      ...Array.from(byClassName).flatMap(([componentClassName, { length: occupantCount }]) =>
        occupantCount < 2
          ? []
          : [{ code: 'duplicateUiComponentClassNameInDefinition', componentClassName, occupantCount } as const],
      ),
    ]
  },

  renamePackageId(definition: UiComponentDefinition, oldId: PackageId, newId: PackageId): UiComponentDefinition {
    // Spread once and kept, because the identity check below compares with this very array; a
    // second spread would never be equal to it.
    const before = [...definition.items.values()]
    const items = mapIfChanged(before, (item) => UiComponentItem.renamePackageId(item, oldId, newId))
    // Without a change the definition itself is returned, so callers can see by identity that
    // nothing happened. Otherwise the map is rebuilt from the array, which keeps the authored
    // order.
    return items === before ? definition : { ...definition, items: new Map(items.map((item) => [item.id, item])) }
  },

  toSnapshotDto: ({ id, target, items }: UiComponentDefinition) => ({
    id,
    target: UiComponentTarget.toSnapshotDto(target),
    items: Array.from(items.values(), UiComponentItem.toSnapshotDto),
  }),

  restore: storedRecord('UI component definition', () => ({
    id: Stored.parsed(UiComponentDefinitionId),
    target: Stored.inner(restoreUiComponentTarget),
    items: (_, items) => restoreItems(items),
  })),
}

/**
 * Renamed to "value" because the error reports the class name under that key. The reason why it
 * was refused is not passed on.
 */
const classNameDefects = ({ componentClassName: value }: UiComponentItem): readonly UiItemDefect[] =>
  ComponentClassName.create(value).kind === 'success' ? [] : [{ code: 'uiInvalidComponentClassName', value }]

/**
 * Reads all items first and looks for repeated ids afterwards, so an unreadable item is reported
 * before a duplicate. The check is needed because a map would silently let the later item
 * overwrite the earlier.
 */
function restoreItems(json: unknown): Result<UiComponentDefinition['items'], RestoreError> {
  const restored = RestoreError.traverseArray(['items'], json, UiComponentItem.restore)
  if (restored.kind === 'failure') return restored
  const items = new Map<UiComponentItemId, UiComponentItem>()
  for (const [index, item] of restored.value.entries()) {
    if (items.has(item.id)) {
      // The map does not know positions, so the first one is searched for. For ids a, b, a the
      // loop stops at index 2 and finds 0 here.
      const firstIndex = restored.value.findIndex(({ id }) => id === item.id)
      return Result.failure(RestoreError.duplicateKey(['items'], item.id, firstIndex, index))
    }
    items.set(item.id, item)
  }
  return Result.success(items)
}

/**
 * Shared by the functions that build and edit the collection, so a key and its errors are the same
 * whichever way a definition comes in.
 */
const RULES = {
  keyOf: (definition: UiComponentDefinition): UiComponentDefinitionId => definition.id,
  duplicateError: (definition: UiComponentDefinition): DuplicateError =>
    CoreError.duplicate('UiComponentDefinitionId', definition.id),
  missingError: (id: UiComponentDefinitionId): NotFoundError => CoreError.notFound('UiComponentDefinition', id),
}

/** The UI components of one package. */
export class UiComponentCollection extends EditableCollection<
  UiComponentDefinitionId,
  UiComponentDefinition,
  UiComponentCollection
> {
  /**
   * Built with the constructor directly, since regenerate would hand back this field before it has
   * a value.
   */
  static readonly #empty = new UiComponentCollection(new Map())

  static empty(): UiComponentCollection {
    return UiComponentCollection.#empty
  }

  static from(definitions: Iterable<UiComponentDefinition>): Result<UiComponentCollection, DuplicateError> {
    // The empty collection serves only as a way to reach the instance method, which reads nothing
    // from it. Going through it keeps the rule for empty results in one place.
    const build = (byKey: ReadonlyMap<UiComponentDefinitionId, UiComponentDefinition>) =>
      UiComponentCollection.#empty.regenerate(byKey)
    return Collection.buildUnique({ items: definitions, ...RULES, build })
  }

  static restore(json: unknown): Result<UiComponentCollection, RestoreError> {
    const definitions = RestoreError.traverseArray([], json, UiComponentDefinition.restore)
    // The path is empty because the list is the root of this JSON. The step also turns a duplicate
    // into a restore error that holds it as its cause.
    return Result.flatMap(definitions, (restored) => RestoreError.at([], UiComponentCollection.from(restored)))
  }

  /**
   * Keeps the rule that a collection without entries is the one shared instance, so emptiness can
   * be tested by identity.
   */
  protected override regenerate(
    byKey: ReadonlyMap<UiComponentDefinitionId, UiComponentDefinition>,
  ): UiComponentCollection {
    return byKey.size === 0 ? UiComponentCollection.#empty : new UiComponentCollection(byKey)
  }

  addNew(definition: UiComponentDefinition): Result<UiComponentCollection, DuplicateError> {
    return this.addUnique(definition, RULES)
  }

  /**
   * The definition to be replaced is found by the id of the new one, so an id cannot be changed
   * this way.
   */
  replace(definition: UiComponentDefinition): Result<UiComponentCollection, NotFoundError> {
    return this.replaceUnique(definition, RULES)
  }

  remove(id: UiComponentDefinitionId): Result<UiComponentCollection, NotFoundError> {
    return this.removeExisting(id, RULES.missingError)
  }

  /**
   * Looks at each definition by itself: a class name used in two definitions is no error here. The
   * errors do not tell which definition they come from.
   */
  collectStructuralErrors(): readonly UiComponentStructuralError[] {
    return this.toArray().flatMap(UiComponentDefinition.collectStructuralErrors)
  }

  renamePackageId(oldId: PackageId, newId: PackageId): Result<UiComponentCollection, DuplicateError> {
    // Renaming leaves the ids of definitions as they are, so it brings in no new clash of keys.
    return this.mapUniqueEntries((definition) => UiComponentDefinition.renamePackageId(definition, oldId, newId), RULES)
  }

  toSnapshotDto() {
    return this.toArray().map(UiComponentDefinition.toSnapshotDto)
  }
}
