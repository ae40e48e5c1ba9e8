/*
 * Works out which resources may stand below a resource of a given model. The model is looked up
 * once, its list keys and single-object keys are read separately, and the evaluated requirements
 * then decide which conditional ones are shown. The outcome is offered in two ways: `entries`
 * quietly leaves out what could not be resolved, while `strict()` turns the same gap into a
 * failure. The sets of owned action keys are computed apart from this, straight from the master
 * data format, and so do not depend on the requirements.
 */
import { TransactionActionCategory } from '#core/catalog/actions/action-category.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { resolveCatalogModelEntry } from '#core/catalog/catalog-queries.ts'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import type { LevelEvaluation } from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { bySourceArrayProperty, type ChildModelEntry, childEntriesOf, type SlotSelector } from './child-entries.ts'
import {
  arrayEntriesForModel,
  type ConditionalArrayEntry,
  type ConditionalIntermediateEntry,
  type InactiveActionLists,
  resolveConditionalArrays,
  resolveConditionalEntries,
  type VisibilityContext,
} from './conditional-children.ts'
import { MasterDataElementTree } from './master-data-element-tree.ts'

/** An entry as it is offered; one without a kind always applies. */
export type OfferedChildEntry =
  (ChildModelEntry & { readonly kind?: undefined }) | ConditionalArrayEntry | ConditionalIntermediateEntry

/** A key of the model that holds child resources. */
export type ArraySection = {
  readonly arrayProperty: KvxPropertyName
  /**
   * Several entries when the key takes more than one model.
   */
  readonly entries: readonly OfferedChildEntry[]
}

type StrictChildResolution = {
  readonly arraySections: readonly ArraySection[]
  /**
   * Kept apart from the sections because their keys belong to the object in between, not to this
   * model.
   */
  readonly conditionalEntries: readonly ConditionalIntermediateEntry[]
}

/** The resources that may stand below a master data resource. `Failure` is a model that the catalog lacks. */
type ChildResolution<Failure = NotFoundError> = {
  readonly arrayEntries: Result<readonly ChildModelEntry[], Failure>
  /** Keys that hold one object, which is a resource of its own. */
  readonly singularEntries: Result<readonly ChildModelEntry[], Failure>
  /**
   * The lists inside single objects whose condition is not known to be unmet.
   */
  readonly conditionalEntries: Result<readonly ConditionalIntermediateEntry[], Failure>
  /** Everything that applies, by key, as far as the catalog has it. */
  readonly entries: readonly OfferedChildEntry[]
  readonly inactiveActionLists: InactiveActionLists
  /** Fails where `entries` leaves out what the catalog lacks. */
  strict(): Result<StrictChildResolution, Failure>
  /** Properties whose actions are resources below the model's. */
  readonly ownedActionProperties: ReadonlySet<KvxPropertyName>
  /**
   * Read from the format alone, so a list stays in here while its condition is not met.
   */
  readonly ownedActionLists: ReadonlySet<KvxPropertyName>
  readonly ownedSingularActionProperties: ReadonlySet<KvxPropertyName>
}

export const CatalogChildResolution = {
  arrayEntriesForModel,

  /** Without requirements every conditional child is shown, but none can be added. */
  resolveForModel({
    requirements,
    ...lookup
  }: CatalogModelLocation & { readonly catalog: Catalog; readonly requirements?: LevelEvaluation }): ChildResolution {
    const { catalog } = lookup
    // A failed lookup passes through every `Result` derived from it, so a missing model makes all
    // of them fail with the same error.
    const model = Result.map(resolveCatalogModelEntry(lookup), (entry) => entry.model)
    const arrayEntries = Result.flatMap(model, (parent) => childEntriesOf(catalog, parent, 'array'))
    const singularEntries = Result.flatMap(model, (parent) => childEntriesOf(catalog, parent, 'singular'))

    const visibility = visibilityUnder(requirements)
    const conditionalEntries = resolveConditionalEntries(catalog, singularEntries, visibility)
    const arrays = entriesOf(arrayEntries)
    const { shown, inactiveActionLists } = resolveConditionalArrays(arrays, visibility)
    // A conditional list returns through `shown`. A conditional single object does not return
    // itself; the lists inside it stand for it in `conditionalEntries`.
    const unconditional = [...arrays, ...entriesOf(singularEntries)].filter(({ condition }) => condition === undefined)
    // The spread makes a new array, so the sort in place leaves the arrays inside the results
    // untouched.
    const direct: readonly OfferedChildEntry[] = [...unconditional, ...shown].sort(bySourceArrayProperty)

    const ownedActionLists = actionKeysOf(lookup, 'array')
    const ownedSingularActionProperties = actionKeysOf(lookup, 'singular')
    return {
      arrayEntries,
      singularEntries,
      conditionalEntries,
      entries: [...direct, ...entriesOf(conditionalEntries)].sort(bySourceArrayProperty),
      inactiveActionLists,
      // The list and singular results are combined only for their failures. `direct` was built
      // with failures read as empty lists, so it is complete only once both have succeeded.
      strict: () =>
        Result.map(
          Result.combine({
            arrays: () => arrayEntries,
            singular: () => singularEntries,
            conditionalEntries: () => conditionalEntries,
          }),
          (found) => ({ arraySections: sectionsOf(direct), conditionalEntries: found.conditionalEntries }),
        ),
      ownedActionProperties: new Set([...ownedActionLists, ...ownedSingularActionProperties]),
      ownedActionLists,
      ownedSingularActionProperties,
    }
  },
}

/**
 * Reads a failure as no entries, so that a failure among the lists does not hide the single
 * objects, and the other way round.
 */
const entriesOf = <Entry>(result: Result<readonly Entry[], unknown>): readonly Entry[] =>
  Result.valueOrUndefined(result) ?? []

/**
 * Without requirements the optional call gives `undefined`, whose negation makes every condition
 * visible, while `addDisabled` becomes true. With requirements an entry is hidden only if its
 * condition is found not to be met.
 */
const visibilityUnder = (requirements: LevelEvaluation | undefined): VisibilityContext => ({
  conditionVisibility: (condition) => ({
    visible: !requirements?.isConditionNotMet(Requirement.conditional(condition, false)),
    addDisabled: requirements === undefined,
  }),
})

/**
 * Groups keep the order in which their keys first appear, so sorted entries give sorted sections.
 * Entries `a Wheel`, `parts Wheel` and `parts Axle` become two sections, the second with two
 * entries.
 */
const sectionsOf = (entries: readonly OfferedChildEntry[]): ArraySection[] =>
  Array.from(
    Map.groupBy(entries, ({ sourceArrayProperty }) => sourceArrayProperty),
    ([arrayProperty, sectionEntries]) => ({ arrayProperty, entries: sectionEntries }),
  )

/**
 * Collects the keys of one sort, lists or single objects, that take at least one action model. A
 * model that no format holds gives an empty set, even if its properties name actions.
 */
function actionKeysOf(
  { catalog, ...model }: CatalogModelLocation & { readonly catalog: Catalog },
  selector: SlotSelector,
): ReadonlySet<KvxPropertyName> {
  const slots = MasterDataElementTree.childSlots(MasterDataElementTree.forCatalog(catalog), model) ?? []
  const holdsActions = ({ service, modelName }: CatalogModelLocation) =>
    TransactionActionCategory.forTransactionModel(service, modelName) !== undefined
  // One action model among several is enough. A key that holds plain values has no models and
  // never qualifies.
  return new Set(
    slots
      .filter(({ singular, models }) => singular === (selector === 'singular') && models.some(holdsActions))
      .map(({ jsonKey }) => jsonKey),
  )
}
