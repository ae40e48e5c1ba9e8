/*
 * Splits off the children that exist only under a condition and decides, through a visibility
 * context given by the caller, what becomes of them. Conditional lists are either shown or, if
 * they hold actions, reported with the condition they wait for. Conditional single objects are
 * replaced by the lists inside them, each tagged with the object it needs. Children without a
 * condition are passed over here and remain the caller's to add.
 */
import { TransactionActionCategory } from '#core/catalog/actions/action-category.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { resolveCatalogModelEntry } from '#core/catalog/catalog-queries.ts'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import type { RequirementCondition } from '#core/values/conditions/requirement-condition.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import type { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { type ChildEntries, type ChildModelEntry, childEntriesOf } from './child-entries.ts'

/** A key that the parent has only under a condition, which may be met. */
export type ConditionalArrayEntry = ChildModelEntry & {
  readonly kind: 'conditionalArray'
  readonly condition: RequirementCondition
  /**
   * True when the entry is shown for information only, as when no resource is given.
   */
  readonly addDisabled: boolean
}

/** A list inside a single object that the parent has only under a condition: adding to it creates the object too. */
export type ConditionalIntermediateEntry = ChildModelEntry & {
  readonly kind: 'conditionalIntermediate'
  /**
   * The parent's key that holds the object, whereas `sourceArrayProperty` is the key of the list
   * inside it.
   */
  readonly intermediatePropertyName: KvxPropertyName
  readonly intermediateServiceName: KvxServiceName
  readonly intermediateModelName: KvxModelName
  /**
   * The condition of the parent's key; it replaces one that the list itself carries.
   */
  readonly condition: RequirementCondition
  readonly addDisabled: boolean
}

/** What the conditions come to for the resource that is being edited. */
export type VisibilityContext = {
  conditionVisibility(condition: RequirementCondition): { readonly visible: boolean; readonly addDisabled: boolean }
}

/** Conditions, by property, under which lists of actions apply that do not apply now. */
export type InactiveActionLists = ReadonlyMap<KvxPropertyName, RequirementCondition>

/**
 * One shared instance, so that results without inactive lists are identical and not merely equal.
 * It must not be changed.
 */
const NO_INACTIVE_LISTS: InactiveActionLists = new Map()

export function resolveConditionalArrays(
  entries: readonly ChildModelEntry[],
  context: VisibilityContext,
): { readonly shown: readonly ConditionalArrayEntry[]; readonly inactiveActionLists: InactiveActionLists } {
  const shown: ConditionalArrayEntry[] = []
  const inactive = new Map<KvxPropertyName, RequirementCondition>()
  for (const entry of entries) {
    const { condition, service, modelName, sourceArrayProperty } = entry
    if (condition === undefined) continue
    const { visible, addDisabled } = context.conditionVisibility(condition)
    // A hidden list of anything but actions ends up in neither result.
    if (visible) shown.push({ ...entry, kind: 'conditionalArray', condition, addDisabled })
    else if (TransactionActionCategory.forTransactionModel(service, modelName))
      inactive.set(sourceArrayProperty, condition)
  }
  return { shown, inactiveActionLists: inactive.size === 0 ? NO_INACTIVE_LISTS : inactive }
}

/** The lists inside the objects that the entries stand for. */
export function resolveConditionalEntries(
  catalog: Catalog,
  entries: ChildEntries,
  context: VisibilityContext,
): Result<readonly ConditionalIntermediateEntry[], NotFoundError> {
  // Without the entries there is nothing to look into, so their failure is the answer.
  if (entries.kind === 'failure') return entries
  const found = Result.traverse(entries.value, ({ condition, service, modelName, sourceArrayProperty }) => {
    const visibility = condition && context.conditionVisibility(condition)
    // Skips the lookup for hidden objects, so a model missing below one of them cannot make the
    // result fail.
    if (condition === undefined || !visibility?.visible) return Result.success([])
    return Result.map(arrayEntriesForModel({ catalog, service, modelName }), (arrays) =>
      arrays.map(
        (array): ConditionalIntermediateEntry => ({
          ...array,
          kind: 'conditionalIntermediate',
          intermediatePropertyName: sourceArrayProperty,
          intermediateServiceName: service,
          intermediateModelName: modelName,
          condition,
          addDisabled: visibility.addDisabled,
        }),
      ),
    )
  })
  // Each entry gave a list of its own, empty for the skipped ones; flattening keeps the order of
  // the entries.
  return Result.map(found, (lists) => lists.flat())
}

/**
 * Goes one level down only: the lists directly inside the model, not the single objects beside
 * them or anything deeper.
 */
export const arrayEntriesForModel = (lookup: CatalogModelLocation & { readonly catalog: Catalog }): ChildEntries =>
  Result.flatMap(resolveCatalogModelEntry(lookup), ({ model }) => childEntriesOf(lookup.catalog, model, 'array'))
