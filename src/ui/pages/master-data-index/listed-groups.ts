import type { MasterDataIndexEntry } from '#core/editing/master-index/index-entries.ts'
import type { MasterDataIndexGroup } from '#core/editing/master-index/index-groups.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { filterOptions } from '#ui/kit/fields/option-filter.ts'

export type NameOf = (packageId: PackageId) => string

/** The same row as long as its package has the table. */
export const masterDataIndexRowKey = ({ packageId, rowType, declaration }: MasterDataIndexEntry): string =>
  declaration === undefined
    ? `rows/${packageId}/${PackageTypeKey.toKeyString(rowType)}`
    : `declaration/${PackageTypeKey.toKeyString(declaration.type)}`

/** What is searched in a line: the type, and the packages that it stands for. */
export function searchedGroups(
  groups: readonly MasterDataIndexGroup[],
  search: string,
  nameOf: NameOf,
): readonly MasterDataIndexGroup[] {
  if (search.trim() === '') return groups
  return groups.flatMap((group) => {
    const options = group.entries.map((entry) => ({
      entry,
      value: '',
      label: entry.name ?? entry.rowType.domainTypeId,
      description: `${nameOf(group.packageId)} ${nameOf(entry.packageId)}`,
    }))
    const entries = filterOptions(options, search).map(({ entry }) => entry)
    return entries.length === 0 ? [] : [{ ...group, entries }]
  })
}
