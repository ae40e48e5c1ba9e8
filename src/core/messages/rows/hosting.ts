import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { type FindingText, type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { InstanceTypeDefinition } from '#core/model/project/types/closure-lookups.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** Why a package does not know the type of its rows. */
export type RowTypeFailure = Exclude<InstanceTypeDefinition['kind'], 'selected'>

const ROW_TYPES: WordingTable<'findings:rowType', { readonly kind: RowTypeFailure }, 'kind'> = {
  canonicalOwnerMissing: ['addMissingPackage'],
  definitionMissing: ['restoreTypeOrDeleteRows'],
  definitionMismatch: ['checkDependencies'],
  definitionAmbiguous: ['checkDependencies'],
}

export const wordRowType = wordedBy(
  'findings:rowType',
  ROW_TYPES,
  ({ kind }: { readonly kind: RowTypeFailure }) => kind,
)

/** Why the rows of a type cannot be opened. */
export type EditorBlockReason =
  | { readonly kind: 'packageMissing' }
  | { readonly kind: 'typeMissing' }
  /** All its values belong to players, or come from action transforms. */
  | { readonly kind: 'rowsUnused' }
  | { readonly kind: 'typeUnresolved'; readonly failure: RowTypeFailure }

const EDITOR_BLOCKS: WordingTable<'findings:rowEditor', EditorBlockReason, 'kind'> = {
  packageMissing: ['addMissingPackage'],
  typeMissing: ['chooseOtherType'],
  rowsUnused: ['chooseOtherType'],
  typeUnresolved: ({ failure }, names) => wordRowType({ kind: failure }, names),
}

export const formatEditorBlockReason = wordedBy(
  'findings:rowEditor',
  EDITOR_BLOCKS,
  ({ kind }: EditorBlockReason) => kind,
)

/** Why no package of one's own can change rows of another one. */
export type HostUnavailable =
  | { readonly kind: 'unresolvedImport' | 'ambiguous' | 'sourceMismatch' | 'noOwnPackage' }
  | {
      readonly kind:
        | 'packageNotEditable'
        | 'packageNotFound'
        | 'rowPackageMissing'
        | 'dependencyDependsOnHost'
        /** By the package whose rows are to be changed. */
        | 'ownPackagesNeeded'
      readonly packageId: PackageId
    }

const HOSTS: WordingTable<'findings:host', HostUnavailable, 'kind'> = {
  unresolvedImport: ['checkDependencies'],
  ambiguous: ['checkDependencies'],
  sourceMismatch: ['checkDependencies'],
  noOwnPackage: ['createPackage'],
  ownPackagesNeeded: ['createPackage', ({ packageId }, names) => ({ package: names.package({ packageId }) })],
  packageNotEditable: ['chooseOtherPackage', ({ packageId }, names) => ({ package: names.package({ packageId }) })],
  packageNotFound: ['chooseOtherPackage', ({ packageId }, names) => ({ package: names.package({ packageId }) })],
  rowPackageMissing: [
    'findings:host.packageNotFound',
    'addPackage',
    ({ packageId }, names) => ({ package: names.package({ packageId }) }),
  ],
  dependencyDependsOnHost: [
    'chooseOtherPackage',
    ({ packageId }, names) => ({ package: names.package({ packageId }) }),
  ],
}

export const formatHostUnavailable = wordedBy('findings:host', HOSTS, ({ kind }: HostUnavailable) => kind)

/** Why nobody can edit the rows of a table. */
export type TableIssue = EditorBlockReason | HostUnavailable

export const formatInstanceResolutionIssue = (issue: TableIssue, names: FindingNames): FindingText =>
  isEditorBlock(issue) ? formatEditorBlockReason(issue, names) : formatHostUnavailable(issue, names)

const isEditorBlock = (issue: TableIssue): issue is EditorBlockReason => Object.hasOwn(EDITOR_BLOCKS, issue.kind)
