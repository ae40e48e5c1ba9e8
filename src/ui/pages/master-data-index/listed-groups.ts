import type { MasterDataIndexEntry } from '#core/editing/master-index/index-entries.ts'
import type { MasterDataIndexGroup } from '#core/editing/master-index/index-groups.ts'
import type { Language } from '#core/messages/language.ts'
import { labelBeside } from '#core/messages/localized-entry.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { filterOptions } from '#ui/kit/fields/option-filter.ts'

export type NameOf = (packageId: PackageId) => string

/** The same row as long as its package has the table. */
export const masterDataIndexRowKey = ({ packageId, rowType, declaration }: MasterDataIndexEntry): string =>
  declaration === undefined
    ? `rows/${packageId}/${PackageTypeKey.toKeyString(rowType)}`
    : `declaration/${PackageTypeKey.toKeyString(declaration.type)}`

/** Of the type; its id where nobody knows it any more. */
export const tableName = ({ name, rowType }: MasterDataIndexEntry): string => name ?? rowType.domainTypeId

/** What people call the type, where that says more than its name. */
export const tableLabel = (entry: MasterDataIndexEntry, language: Language): string | undefined =>
  labelBeside(tableName(entry), entry.localizedDisplay ?? {}, language)

/** What is searched in a line: the type, and the packages that it stands for. */
export function searchedGroups(
  groups: readonly MasterDataIndexGroup[],
  search: string,
  nameOf: NameOf,
  language: Language,
): readonly MasterDataIndexGroup[] {
  if (search.trim() === '') return groups
  return groups.flatMap((group) => {
    const options = group.entries.map((entry) => ({
      entry,
      value: '',
      label: [tableName(entry), tableLabel(entry, language)].join(' '),
      description: `${nameOf(group.packageId)} ${nameOf(entry.packageId)}`,
    }))
    const entries = filterOptions(options, search).map(({ entry }) => entry)
    return entries.length === 0 ? [] : [{ ...group, entries }]
  })
}
