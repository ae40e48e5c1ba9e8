/*
 * Turns the result of a deletion analysis into the sections that a dialog shows. Each entry of
 * `deletionSections` takes one kind of impact plus the naming functions in `SectionNames`, and
 * returns plain data without calling hooks. Parts with nothing to report become empty arrays that
 * are spread away, so they leave no heading behind. Effects on whole packages run through
 * `brokenSection` or `usageSection`, which choose the wording and leave the common layout to
 * `packageSection`.
 */
import { NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { ClearedBinding } from '#core/model/packages/cleared-bindings.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { DependencyDeletionImpact } from '#core/validation/deletion/dependency-deletion.ts'
import type { ConcernedThings, PackageDeletionImpact } from '#core/validation/deletion/package-impact.ts'
import type { PropertyDeletionImpact, PropertyDeletionUsage } from '#core/validation/deletion/property-deletion.ts'
import type { ResourceDeletionImpact } from '#core/validation/deletion/resource-deletion.ts'
import type { ActionTransformDeletionImpact } from '#core/validation/deletion/transform-deletion.ts'
import type { DomainTypeDeletionImpact } from '#core/validation/deletion/type-deletion.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type ImpactBlock, type ImpactItem, type ImpactSection, itemsBlock } from '#ui/kit/dialogs/impact-blocks.tsx'

/** What the sections call the things of the project. */
export type SectionNames = {
  readonly t: Translate
  readonly packageName: (ref: PackageRef) => string
  readonly itemOf: (subject: ProblemSubject) => ImpactItem
  readonly errorItem: (finding: Finding) => ImpactItem
  readonly fieldName: (binding: ClearedBinding) => string
}

type SectionsOf<Impact> = (impact: Impact, names: SectionNames) => readonly ImpactSection[]

/** What a dialog tells of an impact; nothing of what the deletion does not concern. */
export const deletionSections = {
  domainType: (impact: DomainTypeDeletionImpact, names: SectionNames) => {
    const { deletedRows, deletedChanges, deletedActions, clearedBindings, packages } = impact
    // Bindings are listed per resource, not one by one, and the title counts resources too: three
    // cleared bindings on one resource and one on another give a count of 2 and two items. The key
    // string does the grouping because a `Map` compares objects by identity, so equal subjects
    // held in separate objects would fall into separate groups.
    const resources = Map.groupBy(clearedBindings, ({ resource }) => ProblemSubject.toKeyString(resource))
    return [
      ...consequence('deletedRows', deletedRows.length, names, [
        itemsBlock(deletedRows, ({ rowKey, id }) => ({ key: rowKey, label: id })),
      ]),
      ...consequence('deletedChanges', deletedChanges.length, names, [
        itemsBlock(deletedChanges, ({ sourceInstanceId: id }) => ({ key: id, label: id })),
      ]),
      ...consequence('deletedActions', deletedActions.length, names, [
        itemsBlock(deletedActions, ({ id, name }) => ({ key: id, label: name })),
      ]),
      ...consequence('clearedBindings', resources.size, names, [
        itemsBlock([...resources.values()], (cleared) => clearedItem(cleared, names)),
      ]),
      ...packages.map((impact) => brokenSection(impact, names)),
    ]
  },

  // The two usages share a layout but differ in what they say of stored values: in `inPackage`
  // they are reported as deleted, in `dependents` as kept. An undefined `sortResetTypeName` or
  // `inPackage` adds no section.
  property: ({ inPackage, dependents, sortResetTypeName: name }: PropertyDeletionImpact, names: SectionNames) => [
    ...(name === undefined ? [] : [informational('sortReset', names.t('dialogs:deletion.sortReset', { name }))]),
    ...(inPackage === undefined ? [] : [usageSection(inPackage, 'valuesDeleted', names)]),
    ...dependents.map((usage) => usageSection(usage, 'valuesKept', names)),
  ],

  /** `target` is named by the dialog itself. */
  resource:
    (target: ProblemSubject): SectionsOf<ResourceDeletionImpact> =>
    ({ deletedMasterDataResourceIds, deletedUserDataResourceIds, packages }, names) => {
      // `deletedResources` builds new subject objects, so the target is taken out by key string;
      // comparing with `!==` would leave it in. If one master data resource goes together with two
      // user data resources and the master is the target, `others` holds two. If the target goes
      // alone, `others` is empty and `consequence` yields no section.
      const others = deletedResources(target.packageId, {
        deletedMasterDataResourceIds,
        deletedUserDataResourceIds,
      }).filter((subject) => ProblemSubject.toKeyString(subject) !== ProblemSubject.toKeyString(target))
      return [
        ...consequence('deletedResources', others.length, names, [itemsBlock(others, names.itemOf)]),
        ...packages.map((impact) => brokenSection(impact, names)),
      ]
    },

  // The impact has two shapes. A deletable transform reports the packages it would break; one
  // still in use gives a single blocking section that lists its users, and no package sections.
  actionTransform: (impact: ActionTransformDeletionImpact, names: SectionNames): readonly ImpactSection[] => {
    if (impact.kind === 'deletable') return impact.packages.map((broken) => brokenSection(broken, names))
    return [
      {
        key: 'usedBy',
        kind: 'blocking',
        title: names.t('dialogs:deletion.transformUsed', { count: impact.usedBy.length }),
        hint: names.t('dialogs:deletion.transformUsedHint'),
        blocks: [itemsBlock(impact.usedBy, names.itemOf)],
      },
    ]
  },

  dependency: ({ removedPackages, packages }: DependencyDeletionImpact, names: SectionNames) => {
    // Built by hand instead of through `consequence`, since it needs a hint, a different group of
    // messages and bullets in place of linked items. The section is made even for an empty list,
    // but is left out of the result below.
    const removal: ImpactSection = {
      key: 'removedPackages',
      kind: 'consequence',
      title: names.t('dialogs:deleteDependency.removedPackages', { count: removedPackages.length }),
      hint: names.t('dialogs:deleteDependency.removedPackagesHint'),
      blocks: [{ kind: 'bullets', texts: removedPackages.map(names.packageName) }],
    }
    return [
      ...(removedPackages.length === 0 ? [] : [removal]),
      ...packages.map((impact) => brokenSection(impact, names)),
    ]
  },
}

/** Everything that a deletion takes out of a package, the resource itself included. */
export const deletedResources = (
  packageId: PackageId,
  {
    deletedMasterDataResourceIds,
    deletedUserDataResourceIds,
  }: Pick<ResourceDeletionImpact, 'deletedMasterDataResourceIds' | 'deletedUserDataResourceIds'>,
): readonly ProblemSubject[] => [
  ...deletedMasterDataResourceIds.map((resourceId) => ({ kind: 'masterDataResource', packageId, resourceId }) as const),
  ...deletedUserDataResourceIds.map((resourceId) => ({ kind: 'userDataResource', packageId, resourceId }) as const),
]

/**
 * `key` serves both as the key of the section and as the last part of its message key, so a new
 * key here needs a message of the same name under `dialogs:deletion`. A count of 0 gives an empty
 * array, which callers spread without a check.
 */
const consequence = (
  key: 'deletedRows' | 'deletedChanges' | 'deletedActions' | 'deletedResources' | 'clearedBindings',
  count: number,
  { t }: SectionNames,
  blocks: readonly ImpactBlock[] = [],
): readonly ImpactSection[] =>
  count === 0 ? [] : [{ key, kind: 'consequence', title: t(`dialogs:deletion.${key}`, { count }), blocks }]

/**
 * The limit handed to `formatCapped` for the field names in the brackets behind one resource.
 */
const NAMED_FIELDS = 5

/** A resource with the fields that lose their bindings. */
function clearedItem(cleared: readonly ClearedBinding[], { t, itemOf, fieldName }: SectionNames): ImpactItem {
  // Several bindings can lead to the same field name; the set keeps each name once, in the order
  // of first appearance. Names a, b, a become a, b before the cap applies.
  const fields = new Set(cleared.map(fieldName))
  const names = NameList.formatCapped(t, [...fields], NAMED_FIELDS)
  const [first] = cleared
  // `Map.groupBy` creates no empty groups, so this holds for the groups made in `domainType`. The
  // check also narrows `first` for the line below, where the suffix with the field names replaces
  // the one that `itemOf` may have set.
  if (first === undefined) return invariantViolation('Invariant violation: a resource is listed for its bindings')
  return { ...itemOf(first.resource), suffix: t('dialogs:deletion.inBrackets', { text: names }) }
}

/**
 * The title carries the whole message, hence the empty blocks.
 */
const informational = (key: string, title: string): ImpactSection => ({ key, kind: 'informational', title, blocks: [] })

const brokenSection = (impact: PackageDeletionImpact, names: SectionNames): ImpactSection => {
  const { t, packageName } = names
  return packageSection(impact, names, {
    title: t('dialogs:deletion.inPackage', { name: packageName(impact) }),
    // `by` is part of the message key, so each group that the analysis can return needs its own
    // message under `broken`; `usageSection` needs the same under `uses`.
    headingOf: (by) => t(`dialogs:deletion.broken.${by}`),
    rows: t('dialogs:deletion.rowsWithoutType', { count: impact.rowCount }),
  })
}

const usageSection = (
  usage: PropertyDeletionUsage,
  rowsKey: 'valuesDeleted' | 'valuesKept',
  names: SectionNames,
): ImpactSection => {
  const { t, packageName } = names
  const section = packageSection(usage, names, {
    title: t('dialogs:deletion.usedInPackage', { name: packageName(usage) }),
    headingOf: (by) => t(`dialogs:deletion.uses.${by}`),
    rows: t(`dialogs:deletion.${rowsKey}`, { count: usage.rowCount }),
  })
  const { spreadRows } = usage
  // Rows in `spreadRows` are worded as findings through `errorItem` and come last, behind the
  // errors of the package. Without such rows the common section is returned unchanged.
  if (spreadRows.length === 0) return section
  return { ...section, blocks: [...section.blocks, itemsBlock(spreadRows, names.errorItem)] }
}

type SectionTexts<By> = {
  readonly title: string
  readonly headingOf: (by: By) => string
  readonly rows: string
}

/**
 * Common layout for one package. The texts arrive finished, except that the heading is asked for
 * once per group, as the groups are known here.
 */
function packageSection<By extends string>(
  { packageId, things, rowCount, errors }: ConcernedThings<By>,
  { t, itemOf, errorItem }: SectionNames,
  { title, headingOf, rows }: SectionTexts<By>,
): ImpactSection {
  const text = (line: string): ImpactBlock => ({ kind: 'text', text: line })
  // Blocks come in a fixed order: a heading and a list for each group, then the line on rows, then
  // the errors under their own heading. Two groups, a row count of 3 and no errors give five
  // blocks. The package id is the section key, so a list of sections should hold a package once.
  return {
    key: packageId,
    kind: 'consequence',
    title,
    testId: `deletion-impact-${packageId}`,
    blocks: [
      ...Array.from(things).flatMap(([by, subjects]) => [text(headingOf(by)), itemsBlock(subjects, itemOf)]),
      ...(rowCount === 0 ? [] : [text(rows)]),
      ...(errors.length === 0 ? [] : [text(t('dialogs:deletion.errors')), itemsBlock(errors, errorItem)]),
    ],
  }
}
