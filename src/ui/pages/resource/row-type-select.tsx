import {
  keyOfMountPath,
  type LocalMountOption,
  type MountPathOptions,
  resolveMountPathOptions,
} from '#core/editing/bindings/mount-options.ts'
import { type Language, languageOf } from '#core/messages/language.ts'
import { labelBeside } from '#core/messages/localized-entry.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { mountedBindableProperties } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'

type RowTypeSelectProps = {
  /** Of the chosen option, see `decideMountOption`. */
  value: string
  /** What the closed button says; without it the label of the option. */
  valueLabel?: string
  /** What it means to choose none; otherwise the resource makes a single entry. */
  noneLabel?: string
  onChoose: (key: string) => void
  onClose?: () => void
  /** See `SearchableSelect`. */
  portaled?: boolean
  defaultOpen?: boolean
  id?: string
  'aria-label'?: string
}

/** The types, and lists inside their rows, from which a resource can make its entries. */
export function RowTypeSelect({ value, valueLabel, noneLabel, onChoose, ...select }: RowTypeSelectProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const none = noneLabel ?? t('pages:masterDataResourceEditor.rowType.none')
  const { project, pkg } = usePackagePage()
  const packageName = usePackageDisplayNameLookup()
  const options = () => [
    { value: keyOfMountPath(undefined), label: none },
    ...rowTypeOptions(resolveMountPathOptions(project, pkg), t, language, (id) => packageName(id) ?? id),
  ]
  return (
    <SearchableSelect
      {...select}
      value={value}
      valueLabel={valueLabel ?? options().find((option) => option.value === value)?.label}
      onValueChange={onChoose}
      options={options}
      // Others may have deleted the chosen type.
      placeholder={t('pages:masterDataResourceEditor.rowType.choose')}
      searchPlaceholder={t('pages:masterDataResourceEditor.rowType.search')}
      emptyText={t('pages:masterDataResourceEditor.rowType.notFound')}
      testId="row-type"
    />
  )
}

/** What master data reads without a type of its own: the rows of the resource above, or none. */
export function rowsAboveText(above: MasterDataResource | undefined, bound: ProjectPackage, t: Translate): string {
  const mountPath = above && bound.resolveEffectiveMountPath(above)
  const site = mountPath && bound.resolveMountPathToSite(mountPath)
  return site === undefined
    ? t('pages:masterDataResourceEditor.rowType.none')
    : t('pages:masterDataResourceEditor.rowType.inherited', { type: mountedBindableProperties(site).sourceTypeName })
}

function rowTypeOptions(
  { localTypes, inlineElements, dependencyTypes }: MountPathOptions,
  t: Translate,
  language: Language,
  packageName: (id: PackageId) => string,
): readonly SearchableOption[] {
  const labelled = ({ typeName, localizedDisplay }: LocalMountOption) => {
    const description = labelBeside(typeName, localizedDisplay, language)
    return description === undefined ? {} : { description }
  }
  return [
    ...localTypes.map((option) => ({
      value: option.key,
      label: option.typeName,
      ...labelled(option),
      group: t('pages:masterDataResourceEditor.rowType.ownTypes'),
    })),
    ...inlineElements.map((option) => ({
      value: option.key,
      label: [option.typeName, ...option.propertyNames].join('.'),
      ...labelled(option),
      group: t('pages:masterDataResourceEditor.rowType.lists'),
    })),
    ...dependencyTypes.map(({ key, typeName, localizedDisplay, packageId, kind }) => ({
      value: key,
      label: typeName,
      description: [
        labelBeside(typeName, localizedDisplay, language),
        t(`pages:masterDataResourceEditor.rowType.${kind}`, { package: packageName(packageId) }),
      ]
        .filter(Boolean)
        .join(' · '),
      group: t('pages:masterDataResourceEditor.rowType.otherPackages'),
      isDisabled: kind !== 'extend',
    })),
  ]
}
