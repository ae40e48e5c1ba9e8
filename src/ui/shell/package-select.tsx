import type { PackageId } from '#core/values/names/identifiers.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup } from './hooks/package-display-names.ts'

type PackageSelectProps = {
  value?: PackageId
  packageIds: readonly PackageId[]
  onChoose: (packageId: PackageId) => void
  'aria-label'?: string
  testId: string
}

/** One of the packages of the open project. */
export function PackageSelect({ value, packageIds, onChoose, ...select }: PackageSelectProps) {
  const t = useTranslate()
  const nameOf = usePackageDisplayNameLookup()
  return (
    <SearchableSelect
      {...select}
      value={value}
      valueLabel={value && (nameOf(value) ?? value)}
      onValueChange={(id) => {
        const chosen = packageIds.find((packageId) => packageId === id)
        if (chosen !== undefined) onChoose(chosen)
      }}
      options={() => packageIds.map((id) => ({ value: id, label: nameOf(id) ?? id }))}
      placeholder={t('common:packageSelect.choose')}
      searchPlaceholder={t('common:packageSelect.search')}
      emptyText={t('common:packageSelect.noneFound')}
    />
  )
}
