/*
 * Builds a package from plain lists and, where entries clash, tells which ones. Each list goes
 * through its collection's own from, which refuses duplicates with an error that holds just an
 * entity and a value. That error is looked up in a table by entity, and the function found there
 * searches the original lists again for the entries concerned. A failed collection is replaced by
 * an empty one so that the rest still get checked, and the package is made only when no problem
 * was gathered.
 */
import { type ActionTransform, ActionTransformCollection } from '#core/model/action-transforms/action-transform.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import { DomainTypeCollection } from '#core/model/domain-types/domain-type-collection.ts'
import { AuthoredInstanceCollection, OverlayInstanceCollection } from '#core/model/instances/instance-collections.ts'
import type { AuthoredDomainInstance, OverlayDomainInstance } from '#core/model/instances/instance-records.ts'
import type { CodeTemplateCollection } from '#core/model/package-sources/code-template.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { MasterDataResourceCollection, UserDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { UiComponentCollection, type UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import type { DuplicateEntity, DuplicateError } from '#core/values/errors/core-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { Package, type PackageFields } from './package.ts'

/**
 * The fields that don't come from the lists. They are passed on to Package.of unchecked, next to
 * the finished collections.
 */
export type PackageHead = Pick<PackageFields, 'id' | 'name' | 'version' | 'source' | 'dependencies' | 'display'>

/** What a package holds, as it was read file by file. */
export type PackageContents = {
  readonly domainTypes: readonly DomainType[]
  readonly masterDataResources: readonly MasterDataResource[]
  readonly userDataResources: readonly UserDataResource[]
  readonly authoredInstances: readonly AuthoredDomainInstance[]
  readonly overlayInstances: readonly OverlayDomainInstance[]
  readonly actionTransforms: readonly ActionTransform[]
  readonly uiComponents: readonly UiComponentDefinition[]
  /**
   * Already a collection, so it is handed through as it is and adds no problem here.
   */
  readonly codeTemplates: CodeTemplateCollection
}

/** Several entries of one collection claim what only one of them may have. */
type Duplicates<Name extends keyof PackageContents, Kind extends string, Claim extends string> = {
  /**
   * The collection name also picks the type of the entries, and Claim becomes a key of its own:
   * with 'rowKey' the problem has a field rowKey that holds the value claimed twice.
   */
  readonly collection: Name
  readonly kind: Kind
  /** All that were listed with it. */
  readonly entries: PackageContents[Name]
} & { readonly [Key in Claim]: string }

/**
 * The kind tells the members apart. The collection is not enough, because domain types and action
 * transforms can each clash by name or by id.
 */
export type PackageContentProblem =
  | Duplicates<'domainTypes', 'duplicateDomainTypeName', 'name'>
  | Duplicates<'domainTypes', 'duplicateDomainTypeId', 'id'>
  | Duplicates<'masterDataResources', 'duplicateMasterDataResourceId', 'id'>
  | Duplicates<'userDataResources', 'duplicateUserDataResourceId', 'id'>
  | Duplicates<'authoredInstances', 'duplicateAuthoredInstanceRowKey', 'rowKey'>
  | Duplicates<'overlayInstances', 'duplicateOverlayInstanceSourceId', 'sourceInstanceId'>
  | Duplicates<'actionTransforms', 'duplicateActionTransformName', 'name'>
  | Duplicates<'actionTransforms', 'duplicateActionTransformId', 'id'>
  | Duplicates<'uiComponents', 'duplicateUiComponentDefinitionId', 'id'>

/**
 * What a collection must offer to be built here: from, which reports a duplicate as a failure, and
 * empty, which stands in after one.
 */
type CollectionType<Item, Items> = {
  readonly from: (items: Iterable<Item>) => Result<Items, DuplicateError>
  readonly empty: () => Items
}

/** Reports the problems of all collections together, so that they can be mended in one go. */
export function buildPackageFromContents(
  head: PackageHead,
  contents: PackageContents,
): Result<Package, readonly PackageContentProblem[]> {
  // Filled as a side effect of collected, so it may be read only after all collections have been
  // built.
  const problems: PackageContentProblem[] = []
  const collected = <Item, Items>(type: CollectionType<Item, Items>, items: readonly Item[]): Items => {
    // A collection gives one error at most, even if several values are doubled. With the ids a, a,
    // b, b, one problem is reported, and the other shows up only after the first is mended.
    const built = type.from(items)
    if (built.kind === 'success') return built.value
    problems.push(problemOf(built.error, contents))
    // The empty collection merely lets the remaining lists be checked. It never reaches a package,
    // since the problem just added forces the failure below.
    return type.empty()
  }
  // Properties are evaluated from top to bottom, so their order here is also the order of the
  // reported problems.
  const collections = {
    domainTypes: collected(DomainTypeCollection, contents.domainTypes),
    masterDataResources: collected(MasterDataResourceCollection, contents.masterDataResources),
    userDataResources: collected(UserDataResourceCollection, contents.userDataResources),
    authoredInstances: collected(AuthoredInstanceCollection, contents.authoredInstances),
    overlayInstances: collected(OverlayInstanceCollection, contents.overlayInstances),
    actionTransforms: collected(ActionTransformCollection, contents.actionTransforms),
    uiComponents: collected(UiComponentCollection, contents.uiComponents),
    codeTemplates: contents.codeTemplates,
  }
  return problems.length > 0 ? Result.failure(problems) : Result.success(Package.of({ ...head, ...collections }))
}

/**
 * The error doesn't carry the entries, so the lists are needed as well. An entity without a row in
 * the table breaks an invariant and is not a problem of the contents. The table is declared
 * further down, which works because this runs only once the module has been loaded.
 */
const problemOf = ({ entity, value }: DuplicateError, contents: PackageContents): PackageContentProblem =>
  PROBLEM_OF_ENTITY[entity]?.(value, contents) ??
  invariantViolation(`Invariant violation: no collection of a package refuses a duplicate ${entity}`)

/**
 * The value is the name, id or key from the error, as a plain string to compare entries with.
 */
type ProblemOfValue = (value: string, contents: PackageContents) => PackageContentProblem

/** By the entity that the collection's error names. */
const PROBLEM_OF_ENTITY: Readonly<Partial<Record<DuplicateEntity, ProblemOfValue>>> = {
  // Entries keep the order of the list, and the one listed first is among them, not just the later
  // ones that were refused.
  DomainTypeName: (name, { domainTypes }) => ({
    collection: 'domainTypes',
    kind: 'duplicateDomainTypeName',
    name,
    entries: domainTypes.filter((type) => type.name === name),
  }),
  DomainTypeId: (id, { domainTypes }) => ({
    collection: 'domainTypes',
    kind: 'duplicateDomainTypeId',
    id,
    entries: withId(domainTypes, id),
  }),
  MasterDataResourceId: (id, { masterDataResources }) => ({
    collection: 'masterDataResources',
    kind: 'duplicateMasterDataResourceId',
    id,
    entries: withId(masterDataResources, id),
  }),
  UserDataResourceId: (id, { userDataResources }) => ({
    collection: 'userDataResources',
    kind: 'duplicateUserDataResourceId',
    id,
    entries: withId(userDataResources, id),
  }),
  AuthoredInstanceRowKey: (rowKey, { authoredInstances }) => ({
    collection: 'authoredInstances',
    kind: 'duplicateAuthoredInstanceRowKey',
    rowKey,
    entries: authoredInstances.filter((row) => row.rowKey === rowKey),
  }),
  // The error gives only the row id, which rows of different types may share, so the matches are
  // grouped by type. For axe listed under Item, Shop and Item again, the groups have two, one
  // entries, and the two of Item are taken. If several types repeat the id, the type listed first
  // wins.
  OverlayInstanceSourceId: (sourceInstanceId, { overlayInstances }) => ({
    collection: 'overlayInstances',
    kind: 'duplicateOverlayInstanceSourceId',
    sourceInstanceId,
    entries: overlaysOfOneRow(overlayInstances.filter((overlay) => overlay.sourceInstanceId === sourceInstanceId)),
  }),
  // Whether a clash of transforms is told by name or by id depends on which entity the
  // collection's error names.
  ActionTransformName: (name, { actionTransforms }) => ({
    collection: 'actionTransforms',
    kind: 'duplicateActionTransformName',
    name,
    entries: actionTransforms.filter((transform) => transform.name === name),
  }),
  ActionTransformId: (id, { actionTransforms }) => ({
    collection: 'actionTransforms',
    kind: 'duplicateActionTransformId',
    id,
    entries: withId(actionTransforms, id),
  }),
  UiComponentDefinitionId: (id, { uiComponents }) => ({
    collection: 'uiComponents',
    kind: 'duplicateUiComponentDefinitionId',
    id,
    entries: withId(uiComponents, id),
  }),
}

/**
 * Compares ids exactly and returns all entries that have the id, in list order.
 */
const withId = <Entry extends { readonly id: string }>(entries: readonly Entry[], id: string): readonly Entry[] =>
  entries.filter((entry) => entry.id === id)

/** Rows of different types may share an id. */
const overlaysOfOneRow = (overlays: readonly OverlayDomainInstance[]): readonly OverlayDomainInstance[] =>
  [...Map.groupBy(overlays, ({ type }) => PackageTypeKey.toKeyString(type)).values()].find(
    ({ length }) => length > 1,
  ) ?? []
