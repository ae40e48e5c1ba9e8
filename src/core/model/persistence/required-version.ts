/*
 * Works out the earliest application release that can read a package. `packageFeaturesOf` walks
 * the domain types, action transforms and UI components and gathers the kinds they use, grouped
 * into families. `requiredVersionOfFeatures` looks each kind up in a release table and keeps the
 * strictest requirement. Every entry of `FIRST_RELEASES` is null, so with that table the result is
 * undefined; a requirement arises once a used kind is given a release.
 */
import {
  type DomainPropertyType,
  type DomainTypeProperty,
  elementSchemaOf,
  type InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import { type VarnRequirement, varnRequirement } from '#core/model/package-sources/version-requirement.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import { isUiConditionDrivenItem, uiComponentItemSources } from '#core/model/ui-components/component-item.ts'
import { type UiCondition, uiConditionFacts } from '#core/model/ui-components/condition.ts'
import type { ComparisonOperator } from '#core/values/conditions/requirement-condition.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import type { InlineElementType, PropertyType } from '#core/values/types/property-type.ts'

/** The release that was the first to read a feature, or null when every release does. */
type FirstRelease = `${number}.${number}.${number}` | null

/**
 * `inlineElement` is added because the element type of a list is collected too, and it is not
 * among the kinds of `PropertyType`.
 */
type PropertyTypeKind = PropertyType['kind'] | 'inlineElement'

/** An older application would misread what it does not know, so each new kind gets the release that brings it. */
const FIRST_RELEASES = {
  propertyTypes: {
    primitive: null,
    enum: null,
    ref: null,
    inline: null,
    verifyAction: null,
    consumeAction: null,
    acquireAction: null,
    localizedString: null,
    list: null,
    inlineElement: null,
  } satisfies Readonly<Record<PropertyTypeKind, FirstRelease>>,
  primitiveTypes: {
    string: null,
    int32: null,
    int64: null,
    float32: null,
    float64: null,
    bool: null,
    timestamp: null,
  } satisfies Readonly<Record<PrimitiveType, FirstRelease>>,
  uiItems: {
    label: null,
    value: null,
    image: null,
    gauge: null,
    buttonAction: null,
    activeToggle: null,
    interactable: null,
    templateLabel: null,
    countdown: null,
  },
  uiValueSources: { unset: null, property: null, literal: null, foreignRow: null, tableBand: null },
  uiTemplates: { text: null, localized: null },
  uiConditions: { truthy: null, comparison: null, and: null, or: null, not: null, rowElement: null },
  comparisonOperators: { eq: null, neq: null, gt: null, gte: null, lt: null, lte: null } satisfies Readonly<
    Record<ComparisonOperator, FirstRelease>
  >,
}

/** The kinds that a package uses, repeated or not. */
type PackageFeatures = {
  /**
   * Derived from the table, so a kind that `packageFeaturesOf` may yield but the table lacks is a
   * compile error.
   */
  readonly [Family in keyof typeof FIRST_RELEASES]: Iterable<keyof (typeof FIRST_RELEASES)[Family] & string>
}

/**
 * Looser than the real table: kinds are plain strings, so a caller can pass a table that lists
 * only some of them.
 */
type ReleaseTable = Readonly<Record<keyof PackageFeatures, Readonly<Record<string, FirstRelease>>>>

/** The earliest application that reads all of the features; nothing when every one does. */
export function requiredVersionOfFeatures(
  features: PackageFeatures,
  firstReleases: ReleaseTable = FIRST_RELEASES,
): VarnRequirement | undefined {
  // The families are paired by hand. A family added to the table must be added here as well, since
  // the types do not demand it and its releases would otherwise be ignored.
  const families: readonly [Readonly<Record<string, FirstRelease>>, Iterable<string>][] = [
    [firstReleases.propertyTypes, features.propertyTypes],
    [firstReleases.primitiveTypes, features.primitiveTypes],
    [firstReleases.uiItems, features.uiItems],
    [firstReleases.uiValueSources, features.uiValueSources],
    [firstReleases.uiTemplates, features.uiTemplates],
    [firstReleases.uiConditions, features.uiConditions],
    [firstReleases.comparisonOperators, features.comparisonOperators],
  ]
  // Each kind is looked up once, and one that the table lacks counts as null. With `gauge` at
  // 2026.12.1, `eq` at 2026.9.1 and `label` at null, the reduction keeps 2026.12.1.
  return families
    .flatMap(([releases, kinds]) => Array.from(new Set(kinds), (kind) => releases[kind] ?? null))
    .map((minimum) => (minimum === null ? undefined : { minimum }))
    .reduce(varnRequirement.stricter, undefined)
}

/**
 * Limits the walk to the parts that hold versioned features. A new feature elsewhere in a package
 * needs its part added here.
 */
type StoredFeatures = Pick<PackageStructure, 'domainTypes' | 'actionTransforms' | 'uiComponents'>

/** The earliest application that reads all of the package. */
export const requiredAppVersionOf = (pkg: StoredFeatures): VarnRequirement | undefined =>
  requiredVersionOfFeatures(packageFeaturesOf(pkg))

export function packageFeaturesOf({ domainTypes, actionTransforms, uiComponents }: StoredFeatures): PackageFeatures {
  const transforms = actionTransforms.toArray()
  // Only declared properties and transform parameters are walked; both go through `typesIn`, so
  // lists are opened up in either place.
  const types = [
    ...domainTypes.toArray().flatMap(({ declared }) => propertyTypesOf(declared)),
    ...transforms.flatMap(({ parameters }) => parameters.toArray()).flatMap(({ type }) => typesIn(type)),
  ]
  const items = uiComponents.toArray().flatMap((definition) => [...definition.items.values()])
  // Items without a condition are filtered out first, so the steps below can rely on one being
  // present.
  const conditions = items.filter(isUiConditionDrivenItem).map(({ condition }) => condition)
  // Computed once because both the value sources and the comparison operators draw on these facts.
  const facts = conditions.map(uiConditionFacts)
  // The lists may repeat a kind; duplicates are dropped later, when the releases are looked up.
  return {
    propertyTypes: types.map(({ kind }) => kind),
    primitiveTypes: types.flatMap((type) => (type.kind === 'primitive' ? [type.primitiveType] : [])),
    uiItems: items.map(({ kind }) => kind),
    uiValueSources: [
      ...items.flatMap(uiComponentItemSources).map(({ source }) => source),
      ...facts.flatMap(({ sources, rowElements }) => [...sources, ...rowElements.map(({ list }) => list)]),
    ].map(({ kind }) => kind),
    uiTemplates: items.flatMap((item) => {
      // Other items contribute nothing. A template that is a plain string counts as `text`, any
      // other form as `localized`.
      if (item.kind !== 'templateLabel') return []
      return typeof item.template === 'string' ? ['text'] : ['localized']
    }),
    uiConditions: conditions.flatMap(conditionsIn).map(({ kind }) => kind),
    comparisonOperators: [
      ...facts.flatMap(({ comparisons }) => comparisons),
      ...transforms
        .flatMap(({ outputs }) => outputs)
        .flatMap((output) => (output.kind === 'direct' ? output.conditions : [])),
    ].map(({ operator }) => operator),
  }
}

type NestedType = DomainPropertyType | InlineElementType<InlineElementSchema>

/**
 * Calls `typesIn`, which calls back here for the properties of list elements, so nested lists are
 * followed to any depth.
 */
const propertyTypesOf = (properties: Iterable<DomainTypeProperty>): readonly NestedType[] =>
  Array.from(properties).flatMap(({ type }) => typesIn(type))

/** The type, that of its elements, and those of their properties. */
function typesIn(type: DomainPropertyType): readonly NestedType[] {
  if (type.kind !== 'list') return [type]
  // A list of inline elements with a `float32[]` property gives the outer list, the inline
  // element, the inner list and the primitive, in that order. A list whose elements have no schema
  // adds just itself and its element type.
  return [type, type.elementType, ...propertyTypesOf(elementSchemaOf(type)?.declared ?? [])]
}

/**
 * Returns the condition itself before those nested in it, so that `not` around a comparison
 * reports both kinds.
 */
function conditionsIn(condition: UiCondition): readonly UiCondition[] {
  switch (condition.kind) {
    case 'and':
    case 'or':
      return [condition, ...condition.children.flatMap(conditionsIn)]
    case 'not':
      return [condition, ...conditionsIn(condition.child)]
    // The remaining kinds are treated as leaves. A new kind that wraps other conditions needs its
    // own case, or the conditions inside it go uncounted.
    default:
      return [condition]
  }
}
