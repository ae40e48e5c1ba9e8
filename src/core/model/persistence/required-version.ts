import { type VarnRequirement, varnRequirement } from '#core/model/package-sources/version-requirement.ts'
import type { ComparisonOperator } from '#core/values/conditions/requirement-condition.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'

/** The release that was the first to read a feature, or null when every release does. */
type FirstRelease = `${number}.${number}.${number}` | null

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
export type PackageFeatures = {
  readonly [Family in keyof typeof FIRST_RELEASES]: Iterable<keyof (typeof FIRST_RELEASES)[Family] & string>
}

type ReleaseTable = Readonly<Record<keyof PackageFeatures, Readonly<Record<string, FirstRelease>>>>

/** The earliest application that reads all of the features; nothing when every one does. */
export function requiredVersionOfFeatures(
  features: PackageFeatures,
  firstReleases: ReleaseTable = FIRST_RELEASES,
): VarnRequirement | undefined {
  const families: readonly [Readonly<Record<string, FirstRelease>>, Iterable<string>][] = [
    [firstReleases.propertyTypes, features.propertyTypes],
    [firstReleases.primitiveTypes, features.primitiveTypes],
    [firstReleases.uiItems, features.uiItems],
    [firstReleases.uiValueSources, features.uiValueSources],
    [firstReleases.uiTemplates, features.uiTemplates],
    [firstReleases.uiConditions, features.uiConditions],
    [firstReleases.comparisonOperators, features.comparisonOperators],
  ]
  return families
    .flatMap(([releases, kinds]) => Array.from(new Set(kinds), (kind) => releases[kind] ?? null))
    .map((minimum) => (minimum === null ? undefined : { minimum }))
    .reduce(varnRequirement.stricter, undefined)
}
