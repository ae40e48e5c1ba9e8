import { type FindingNames, packagesInvolved } from '#core/messages/findings/finding-names.ts'
import { type Remedy, type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import { shownValue } from '#core/messages/shown-value.ts'
import type { DisputedValue } from '#core/rows/checks/cell-causes.ts'
import type { RowCompositionConflict } from '#core/rows/composition/overlay-evaluation.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

type Siblings = { readonly packageIds: readonly PackageId[] }

const packagesOf = ({ packageIds }: Siblings, names: FindingNames) =>
  packagesInvolved(
    packageIds.map((packageId) => ({ packageId })),
    names,
  )

const remedyOf = ({ packageIds }: Siblings, names: FindingNames): Remedy =>
  packageIds.every(names.isAdded) ? 'useOtherVersions' : 'keepOneEditable'

const ROW_CONFLICTS: WordingTable<'findings:rowConflict', RowCompositionConflict, 'kind'> = {
  siblingAuthored: [remedyOf, packagesOf],
  siblingOverlay: [
    remedyOf,
    (conflict, names) => ({
      ...packagesOf(conflict, names),
      context: conflict.propertyId === 'suppression' ? conflict.propertyId : undefined,
    }),
  ],
  overlayOnShadowedRow: [
    'changeRowItself',
    ({ overlayPackageId, authorPackageId }, names) => ({
      overlay: names.package({ packageId: overlayPackageId }),
      author: names.package({ packageId: authorPackageId }),
    }),
  ],
}

/** The packages, each with its value as long as that is short. */
export const givenValues = ({ propertyName, values }: DisputedValue, names: FindingNames): readonly string[] =>
  values.map(({ packageId, value }) => {
    const name = names.package({ packageId })
    if (typeof value === 'object' || value === undefined) return name
    return names.t('common:label.noted', { name, note: shownValue(value, [propertyName]) })
  })

/** Packages write one row in ways that do not go together. */
export const formatRowCompositionConflict = wordedBy(
  'findings:rowConflict',
  ROW_CONFLICTS,
  ({ kind }: RowCompositionConflict) => kind,
)
